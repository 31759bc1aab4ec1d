import type { Buckets } from '../cells/buckets.ts';
import type { OcrRead } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';
import type { SideChecks } from '../rulers/side-labels.ts';
import type { TextRulers } from '../rulers/text-rulers.ts';
import { boxKey, type ReadStats, rememberingReader } from '../text/crop-readers.ts';
import { charactersOf, type NativeReader } from '../text/read.ts';
import type { TitleSpec } from '../text/title.ts';
import type { Look } from './cells/marks.ts';
import type { SwatchMatch } from './cells/swatch-match.ts';
import { emptyKey, type Key } from './key.ts';
import type { LegendAudit, LegendProfile, LegendReads, LegendRows } from './legend/types.ts';
import type { LineLattice } from './lines/detect.ts';
import type { LaneOptions, PhoneSessions } from './options.ts';
import type { LinesReport, RulerProfile, SelectorRow } from './reports.ts';
import type { LaneAnswer } from './result.ts';

/** What an attempt may not try again, and what it took over from the chart's print: the next attempt depends on it. */
export interface Attempt {
  /** No lattice from the line model. */
  withoutLines?: true;
  /** Nor one from printed numbers. */
  withoutRulers?: true;
  /** The lattice came from printed numbers. */
  tookRulers?: true;
  /** … which the line model had led to, in this attempt or the one before. */
  tookSeededRulers?: true;
}

/** A lattice from printed numbers; from bands of print alone it has no more than its geometry. */
export type RulerLattice = GridGeometry &
  Partial<Pick<TextRulers, 'sides' | 'coverageX' | 'coverageY' | 'savedWeak' | 'savedOpposing'>>;

/** The lattice that the attempt settled on, and the share of cells at its edge that read as codes of the key. */
export interface LatticeChoice extends GridGeometry {
  ring: number;
  /** Where it came from; part of the answer. */
  tag: string;
}

/** Reads boxes of the working picture, each once in an attempt. */
export type BoxReader = (boxes: readonly PixelBox[]) => Promise<OcrRead[]>;

/** What was read in the cells of the chosen lattice, row by row. */
export interface CellsRead {
  codes: (string | null)[];
  confs: Float32Array;
  /** Nothing is printed there. */
  blanks: Set<number>;
  /** Who read them. */
  route: 'swmatch' | 'swmatch·择优' | 'vozazo';
  /** The same cells by colour alone, where the legend's colours allow that. */
  byColour: SwatchMatch | null;
  /** How the phone's own colour reader did, where it has one. */
  phoneColours?: { fixed: number; overruled: number; ms: number };
  phoneColoursError?: string;
}

/** One attempt at a chart. Every stage reads what those before it left here; nothing outlives it but `attempt`. */
export interface PhoneRun {
  readonly t0: number;
  readonly options: LaneOptions;
  readonly attempt: Attempt;
  readonly sessions: PhoneSessions;
  readonly vocab: readonly string[];
  readonly picture: PixelImage & { scale?: number };
  /** Texts are read in batches and counted, see `optimizePpRequests`. */
  readonly isOptimised: boolean;
  /** Only when optimised and where the phone reads boxes. */
  readonly readOnce: BoxReader | null;

  /** The line model's lattice, and whether printed numbers confirm it on each side. */
  lines: LineLattice | null;
  checks: SideChecks;
  rulers: RulerLattice | null;
  /** The lattice that the legend is looked for with, and that candidates vary. */
  loc: GridGeometry;

  /** `loc` has the size that the chart's print tells, and lies on its codes: no other lattice will fit better. */
  isSettled: boolean;
  /** The chart's print names as many cells. */
  isCounted: boolean;
  /** The chart's print contradicts the size of `loc`. */
  isSizeDoubted: boolean;
  /** What can surely be read in the cells of `loc`; null where most are illegible, or no model reads them well. */
  beads: Buckets | null;
  /** How the chart marks empty cells, if it does. */
  mark: Look | null;
  title: TitleSpec | null;
  /** `loc`, corrected by what the title says. */
  titled: GridGeometry;
  strip: LegendRows;
  /** What the legend's first reader found, and what holds after the others. */
  audit: LegendAudit | null;
  legend: LegendAudit | null;
  key: Key;

  choice: LatticeChoice | null;
  selector: SelectorRow[];
  linesReport: LinesReport | null;
  cellReads: { cache: Map<string, OcrRead>; hit: number; miss: number };
  /** Only for whoever wants more than lattice and key. */
  cells: CellsRead | null;

  /** What people who look into a reading want to know; some stages use it too. */
  readonly notes: Notes;
  /** Undefined while the attempt goes on; null when it gives the chart up. */
  answer?: LaneAnswer | null;
}

export interface Notes {
  /** Counters of text reads; only when optimised. */
  legendReads: LegendReads | null;
  boxReads: ReadStats | null;
  legendProfile: LegendProfile | null;
  rulerProfile: RulerProfile | null;
  /** One entry for each window in which the legend was read. */
  legendAttempts?: object[];
  /** What the legend's second reader saw; where its texts stand tells which chips were read. */
  selfRead?: { toks: { t: string; x: number; y: number; h: number }[]; [count: string]: unknown };
  /** Codes whose quantity was read where the legend's spacing has a gap. */
  gapVerified?: string[];
  headerProbe?: object;
}

/** Whether this attempt's lattice comes from printed numbers that the line model had led to. */
export const restsOnSeededRulers = ({ attempt }: PhoneRun): boolean =>
  Boolean(attempt.tookSeededRulers && !attempt.withoutLines);

type Start = Pick<PhoneRun, 't0' | 'options' | 'attempt' | 'sessions' | 'picture'>;

/** An attempt before its first stage: every field has the value that it keeps when the stage that sets it is absent. */
export function createPhoneRun(start: Start): PhoneRun {
  const { prepareOnly, optimizePpRequests, nativeReadBoxes } = start.options;
  const isOptimised = Boolean(prepareOnly && optimizePpRequests);
  const boxReads = isOptimised ? noReads() : null;
  const noLattice = { originX: 0, originY: 0, pitchX: 0, pitchY: 0, cols: 0, rows: 0 };
  return {
    ...start,
    vocab: charactersOf(start.sessions.ppDict ?? []),
    isOptimised,
    readOnce: boxReads && nativeReadBoxes ? readerOfBoxes(nativeReadBoxes, boxReads) : null,
    lines: null,
    checks: [],
    rulers: null,
    loc: noLattice,
    isSettled: false,
    isCounted: false,
    isSizeDoubted: false,
    beads: null,
    mark: null,
    title: null,
    titled: noLattice,
    strip: { rows: [] },
    audit: null,
    legend: null,
    key: emptyKey(),
    choice: null,
    selector: [],
    linesReport: null,
    cellReads: { cache: new Map(), hit: 0, miss: 0 },
    cells: null,
    notes: {
      legendReads: isOptimised ? { ...noReads(), nativeChipCrops: 0 } : null,
      boxReads,
      legendProfile: isOptimised ? { attempts: [] } : null,
      rulerProfile: isOptimised ? { sides: [] } : null,
    },
  };
}

const noReads = (): ReadStats => ({ requested: 0, reused: 0, reads: 0 });

/** What a phone takes in one message. */
const BOXES_AT_ONCE = 256;

function readerOfBoxes(read: NativeReader, stats: ReadStats): BoxReader {
  return rememberingReader<PixelBox, OcrRead>(
    boxKey,
    async (boxes) => {
      const reads: OcrRead[] = [];
      for (let start = 0; start < boxes.length; start += BOXES_AT_ONCE) {
        const chunk = boxes.slice(start, start + BOXES_AT_ONCE);
        const part = await read(chunk);
        if (part.length !== chunk.length) throw new Error('Native PP rec result count mismatch');
        reads.push(...part);
      }
      return reads;
    },
    stats,
  );
}

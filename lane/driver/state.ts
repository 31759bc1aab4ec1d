import type { CellCodes } from '../cells/cell-codes.ts';
import type { AsPrinted } from '../cells/learnt-colour-vote.ts';
import type { CellLogits } from '../cells/logits.ts';
import type { PaperBase } from '../cells/paper-base.ts';
import type { Rgb } from '../colour/lab.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { CellPatch, RgbImage, TakenPicture } from '../image/types.ts';
import type { ChipStrip } from '../legend/chips/find-strip.ts';
import { emptyLegend, type LegendState } from '../legend/legend.ts';
import type { RecognitionResult } from '../result.ts';

/** The picture that a run works on. */
export interface RunPicture extends RgbImage {
  /** The file as uploaded; its pixels are those of `rgb` only while `taken` is null and `scale` is 1. */
  readonly file: Uint8Array;
  /** The picture as taken, when this one had to be straightened or turned; every lattice lies on this one. */
  readonly taken: TakenPicture | null;
  /** Where this one begins in the uploaded picture, when it is but some of its rows, and that one's height. */
  readonly partOf?: { top: number; h: number };
}

/** The chart's lattice and what was read in its cells. */
export interface RunGrid {
  loc: GridGeometry;
  /** The chart's print contradicts its size as found, or nothing on a photograph bears that out. */
  isSizeDoubted: boolean;
  /** The lattice was found by the chart's beads, not by its lines. */
  beadRescued: boolean;
  /** Its columns follow the codes' print, not the colours. */
  followsPrint: boolean;
  /** One patch per cell of the lattice. */
  cells: CellPatch[];
  /** The colour of each of them. */
  colours: readonly Rgb[];
  /** The codes as read, over the whole lattice. */
  asRead: CellCodes;
  /** The codes as later stages correct them, row by row over the lattice's columns. */
  codes: CellCodes;
  /** Rows of `codes` that count: what lies below was cut off. */
  rows: number;
  trimmed: number;
  /** Cells with something printed in them. */
  filled: number;
  /** Cells emptied because only noise at the chart's edge was read in them. */
  edgeCleared: number;
  logits: CellLogits | null;
  /** On photographs the same before cells of one colour agreed on what they hold. */
  asPrinted: AsPrinted | null;
  /** Cells emptied because they show nothing but a watermark. */
  watermarkBlanks: number;
  /** The paper of a chart that has one. */
  markedPaper: Pick<PaperBase, 'base'> | null;
  /** A specialist read the cells, and how often the models disagreed. */
  bySpecialist: boolean;
  disagreement: number;
  /** The legend's rows of colour chips under the grid, when it has any. */
  chips: ChipStrip | null;
}

/** What a run that another one started must not do again, or may take over. */
export interface RunMarks {
  /** The lattice was found at half its pitch; now it is given at the full one. */
  pitch2x?: true;
  /** Don't move the lattice's origin by what the cells read like. */
  keepsOrigin?: true;
  /** Look for the lattice by its lines only, not by its beads. */
  byLines?: true;
  /** The rows of the picture in which a person framed the legend, the last one excluded. */
  legendRows?: { y0: number; y1: number };
  /** Lattice and cells as the first run read them. */
  grid?: RunGrid;
}

/** Everything that the stages of one run share. Each part belongs to the code that its types come from. */
export interface RecognitionRun {
  readonly t0: number;
  readonly sessions: ModelSessions;
  readonly marks: RunMarks;
  /** The lattice that a person confirmed or another run found, in pixels of `picture`; null when it is to be found. */
  given: GridGeometry | null;
  picture: RunPicture;
  grid: RunGrid;
  legend: LegendState;
  /** Who defines the chart's key, when it isn't its legend: the tag of the decision. */
  route: string | null;
  /** The share of the grid's beads whose code the legend didn't have when that was decided. */
  undeclared: number;
  /** What each stage said of its work, by the stage's name. */
  reports: Record<string, object>;
  /** Set by a stage that ends the run. */
  answer: RecognitionResult | null;
}

interface Start extends Pick<RecognitionRun, 't0' | 'sessions' | 'marks' | 'picture' | 'given'> {
  keepsOrigins: boolean;
}

/** A run before its first stage: every field has the value that it keeps when the stage that sets it is absent. */
export function createRun({ keepsOrigins, ...start }: Start): RecognitionRun {
  return {
    ...start,
    grid: start.marks.grid ?? emptyGrid(),
    legend: emptyLegend(keepsOrigins),
    route: null,
    undeclared: 0,
    reports: {},
    answer: null,
  };
}

const emptyGrid = (): RunGrid => ({
  loc: { originX: 0, originY: 0, pitchX: 0, pitchY: 0, cols: 0, rows: 0 },
  isSizeDoubted: false,
  beadRescued: false,
  followsPrint: false,
  cells: [],
  colours: [],
  asRead: [],
  codes: [],
  rows: 0,
  trimmed: 0,
  filled: 0,
  edgeCleared: 0,
  logits: null,
  asPrinted: null,
  watermarkBlanks: 0,
  markedPaper: null,
  bySpecialist: false,
  disagreement: 0,
  chips: null,
});

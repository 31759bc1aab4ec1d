import type { CellCodes } from '../cells/cell-codes.ts';
import type { Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import { cornersMoved, latticeMoved } from '../image/straighten.ts';
import type { Legend, LegendSource } from '../legend/legend.ts';
import type { RecognitionRun } from './state.ts';

interface Answered {
  imageW: number;
  imageH: number;
  ms: number;
}

/** What corrections changed, by the names that readers of the answer know, and the stages that report it. */
const CORRECTIONS = {
  constrained: 'cdec',
  legendRemap: 'remap',
  inkFix: 'ink',
  countAlign: 'align',
  colorRecount: 'recount',
  phantom: 'phantom',
  xcv: 'carb',
  colorArb: 'arbitration',
  legendQtyPp: 'text-review',
};

type Corrections = Partial<Record<keyof typeof CORRECTIONS, object>>;

/** A chart as read. Lengths are pixels of the working image; the uploaded picture's are those divided by `scale`. */
export interface ReadChart extends Answered, Corrections {
  ok: true;
  cols: number;
  rows: number;
  originX: number;
  originY: number;
  pitchX: number;
  pitchY: number;
  /** Photographs only: where the leaning lattice has its corners, [x, y], clockwise from the top left. */
  corners?: [number, number][];
  /** Row by row a bead code, or null for an empty cell. */
  grid: CellCodes;
  /** Cells with something printed in them. */
  filled: number;
  /** The paper's colour and the cells emptied on a watermarked chart. */
  wmBlank?: { base: Rgb; blanks: number };
  /** Rows cut off below the grid; false where there is no grid. */
  legendTrimmed: number | false;
  edgeCleared: number;
  /** Quantities by code, as the chart's key declares them or as counted in the grid; null when neither was had. */
  legend: Legend | null;
  /** The colours of the key's blocks, as measured. */
  blockOf?: Record<string, Rgb>;
  /** What the legend's reader tells about it. */
  legendDbg: LegendSource | string | null;
  /** Codes whose quantity was counted, or can't be right. */
  legendUnverified?: string[];
  /** Codes whose quantity was printed and read. */
  legendQtyOcr?: string[];
  /** Who defines the chart's key, when it isn't its legend. */
  route: string | null;
  /** How codes were grouped by colour, when the chart was too coarse to read them one by one. */
  consensus?: object;
  /** Whether a person had better check the result against the picture. */
  lowConfidence: boolean;
  /** The lattice was first found at half its pitch, and the chart read again at the full one. */
  pitch2xFixed?: true;
  scale: number;
}

/** Why a chart can't be read. */
type Reason =
  | { reason: 'locate_failed' }
  | { reason: 'grid_too_large'; maxGrid: number }
  | { reason: 'grid_too_large'; cols: number; rows: number; maxCells: number };

export type Refusal = Answered & { ok: false } & Reason;

export type RecognitionResult = ReadChart | Refusal;

function answered({ host }: EngineContext, { picture, t0 }: RecognitionRun): Answered {
  const { w, h } = picture.taken ?? picture;
  return { imageW: w, imageH: h, ms: Math.round(host.now() - t0) };
}

/** Ends the run without a chart. */
export function refuse(ctx: EngineContext, run: RecognitionRun, why: Reason): void {
  run.answer = { ok: false, ...why, ...answered(ctx, run) };
}

export function assembleResult(ctx: EngineContext, run: RecognitionRun): ReadChart {
  const { picture, grid, legend, route, reports } = run;
  const { taken } = picture;
  const loc = taken ? latticeMoved(grid.loc, taken.at) : grid.loc;
  return {
    ok: true,
    cols: loc.cols,
    rows: grid.rows,
    originX: loc.originX,
    originY: loc.originY,
    pitchX: loc.pitchX,
    pitchY: loc.pitchY,
    ...(taken && { corners: cornersMoved({ ...grid.loc, rows: grid.rows }, taken.at) }),
    grid: grid.codes,
    filled: grid.filled,
    ...(grid.wm && { wmBlank: { base: grid.wm.base, blanks: grid.wmBlanks } }),
    legendTrimmed: grid.trimmed,
    edgeCleared: grid.edgeCleared,
    legend: legend.declared,
    ...(legend.blockOf && { blockOf: legend.blockOf }),
    legendDbg: legend.source,
    ...(legend.unverified.size > 0 && { legendUnverified: [...legend.unverified] }),
    ...(legend.printed.size > 0 && { legendQtyOcr: [...legend.printed] }),
    route,
    lowConfidence: isDoubtful(run),
    ...(reports.consensus && { consensus: reports.consensus }),
    ...correctionsOf(reports),
    scale: picture.scale,
    ...answered(ctx, run),
  };
}

const correctionsOf = (reports: RecognitionRun['reports']): Corrections =>
  Object.fromEntries(
    Object.entries(CORRECTIONS).flatMap(([name, stage]) => (reports[stage] ? [[name, reports[stage]]] : [])),
  );

/** Whether grid and key contradict each other, or one of them is a guess. */
const isDoubtful = ({ legend, reports, route, undeclared }: RecognitionRun): boolean =>
  legend.declared === null ||
  (route === null && undeclared > 0.15) ||
  reports.consensus !== undefined ||
  route === 'legend-sum-guard';

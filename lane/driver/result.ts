import type { CellCodes } from '../cells/read.ts';
import type { Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import { cornersAsTaken, latticeAsTaken } from '../image/straighten.ts';
import type { RecognitionRun } from './state.ts';

interface Answered {
  imageW: number;
  imageH: number;
  ms: number;
}

/** A chart as read. Lengths are pixels of the working image; the uploaded picture's are those divided by `scale`. */
export interface ReadChart extends Answered {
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
  legendTrimmed: number;
  /** Quantities by code as the chart's key declares them; null when no key was read. */
  legend: Record<string, number> | null;
  /** Whether a person had better check the result against the picture. */
  lowConfidence: boolean;
  scale: number;
}

/** Why a chart can't be read. */
type Reason =
  | { reason: 'locate_failed' }
  | { reason: 'grid_too_large'; maxGrid: number }
  | { reason: 'grid_too_large'; cols: number; rows: number; maxCells: number };

export type Refusal = Answered & { ok: false } & Reason;

export type RecognitionResult = ReadChart | Refusal;

const answered = ({ host }: EngineContext, { w, h, t0 }: RecognitionRun): Answered => ({
  imageW: w,
  imageH: h,
  ms: Math.round(host.now() - t0),
});

/** Ends the run without a chart. */
export function refuse(ctx: EngineContext, run: RecognitionRun, why: Reason): void {
  run.answer = { ok: false, ...why, ...answered(ctx, run) };
}

export function assembleResult(ctx: EngineContext, run: RecognitionRun): ReadChart {
  const { t, wm, tilt } = run;
  const loc = tilt ? latticeAsTaken(run.loc, tilt, run) : run.loc;
  return {
    ok: true,
    cols: loc.cols,
    rows: t.rows,
    originX: loc.originX,
    originY: loc.originY,
    pitchX: loc.pitchX,
    pitchY: loc.pitchY,
    ...(tilt && { corners: cornersAsTaken({ ...run.loc, rows: t.rows }, tilt, run) }),
    grid: t.codes,
    filled: t.filled ?? run.filled,
    ...(wm && { wmBlank: { base: wm.base, blanks: run.wmBlanks } }),
    legendTrimmed: t.trimmed,
    legend: null,
    lowConfidence: true,
    scale: run.scale,
    ...answered(ctx, run),
  };
}

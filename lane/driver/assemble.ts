/*
 * Turns a finished run into the answer that callers get, or ends it with a refusal; both share the
 * picture's size and the time taken. The lattice is moved back onto the picture as taken or onto
 * the whole page, and codes become bead names. Optional fields are left out when there is nothing
 * to tell. The doubt flag is worked out last from legend, route, reports and counts, so the run's
 * stages must have finished with them.
 */
import { countCells } from '../cells/cell-codes.ts';
import { beadName } from '../colour/codes.ts';
import type { EngineContext } from '../core/context.ts';
import { weighCounts } from '../corrections/quantities.ts';
import { cornersMoved, latticeMoved } from '../image/straighten.ts';
import { type Answered, CORRECTIONS, type Corrections, type ReadChart, type Reason } from '../result.ts';
import type { RecognitionRun } from './state.ts';

function answered({ host }: EngineContext, { picture, t0 }: RecognitionRun): Answered {
  const { w, h } = picture.taken ?? picture;
  return { imageW: w, imageH: picture.partOf?.h ?? h, ms: Math.round(host.now() - t0) };
}

/** Ends the run without a chart. */
export function refuse(ctx: EngineContext, run: RecognitionRun, why: Reason): void {
  run.answer = { ok: false, ...why, ...answered(ctx, run) };
}

export function assembleResult(ctx: EngineContext, run: RecognitionRun): ReadChart {
  const { picture, grid, legend, route, reports } = run;
  const { taken } = picture;
  // The rows that `openChartRows` cuts from a long page have `taken` null, so there this move and
  // the shift by `partOf.top` below don't meet.
  const loc = taken ? latticeMoved(grid.loc, taken.at) : grid.loc;
  return {
    ok: true,
    cols: loc.cols,
    rows: grid.rows,
    originX: loc.originX,
    originY: loc.originY + (picture.partOf?.top ?? 0),
    pitchX: loc.pitchX,
    pitchY: loc.pitchY,
    ...(taken && { corners: cornersMoved({ ...grid.loc, rows: grid.rows }, taken.at) }),
    grid: grid.codes.map((code) => code && beadName(code)),
    filled: grid.filled,
    ...(grid.markedPaper && { wmBlank: { base: grid.markedPaper.base, blanks: grid.watermarkBlanks } }),
    legendTrimmed: grid.trimmed,
    edgeCleared: grid.edgeCleared,
    legend: legend.declared && byBead(legend.declared),
    ...(legend.blockOf && { blockOf: byBead(legend.blockOf) }),
    legendDbg: legend.source,
    ...(legend.unverified.size > 0 && { legendUnverified: [...legend.unverified].map(beadName) }),
    ...(legend.printed.size > 0 && { legendQtyOcr: [...legend.printed].map(beadName) }),
    route,
    lowConfidence: isDoubtful(run),
    ...(reports.consensus && { consensus: reports.consensus }),
    ...correctionsOf(reports),
    scale: picture.scale,
    ...answered(ctx, run),
  };
}

/**
 * Two codes with the same bead name would collapse into one entry, the later one winning.
 */
const byBead = <Value>(byCode: Record<string, Value>): Record<string, Value> =>
  Object.fromEntries(Object.entries(byCode).map(([code, value]) => [beadName(code), value]));

/**
 * `CORRECTIONS` pairs a field of the answer with the stage whose report fills it; stages without a
 * report leave no field.
 */
const correctionsOf = (reports: RecognitionRun['reports']): Corrections =>
  Object.fromEntries(
    Object.entries(CORRECTIONS).flatMap(([name, stage]) => (reports[stage] ? [[name, reports[stage]]] : [])),
  );

/** Whether grid and key contradict each other, or one of them is a guess. */
const isDoubtful = (run: RecognitionRun): boolean =>
  run.legend.declared === null ||
  (run.route === null && run.undeclared > 0.15) ||
  run.reports.consensus !== undefined ||
  run.route === 'legend-sum-guard' ||
  isMiscounted(run);

/** On charts that were read well, hardly a colour's beads are more or fewer than its printed quantity. */
const MAX_ASTRAY = 0.03;

function isMiscounted({ grid, legend: { declared, printed: codes } }: RecognitionRun): boolean {
  // A printed code that the legend no longer declares, or declares without a quantity, is weighed
  // as 0.
  const quantities = [...codes].map((code) => [code, declared?.[code] ?? 0] as const);
  const { printed, astray } = weighCounts(quantities, countCells(grid.codes));
  // The comparison is strict: of 200 printed beads 6 may be astray, and 7 make the answer
  // doubtful.
  return astray > MAX_ASTRAY * printed;
}

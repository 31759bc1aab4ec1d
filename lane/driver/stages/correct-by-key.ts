import { anchorColours } from '../../cells/correct/anchors.ts';
import { countAlign } from '../../cells/correct/count-align.ts';
import { inkPolarityFix } from '../../cells/correct/ink-polarity.ts';
import { constrainedRedecode } from '../../cells/correct/redecode.ts';
import { legendConstrainedRemap } from '../../cells/correct/remap.ts';
import type { EngineContext } from '../../core/context.ts';
import type { Legend } from '../../legend/legend.ts';
import type { RecognitionRun } from '../state.ts';

/** The key that the chart itself declares; null when there is none, or its quantities are the grid's own. */
function declaredKey({ legend: { declared, source } }: RecognitionRun): Legend | null {
  const isCounted = typeof source === 'object' && source?.gridSynth;
  return isCounted ? null : declared;
}

/** A specialist's scores and readings aren't the base model's, which these corrections are set on. */
const isForSpecialist = ({ setting }: EngineContext, { grid }: RecognitionRun): boolean =>
  grid.routed2 && setting('CDEC_SKIP_ROUTED');

export function redecode(ctx: EngineContext, run: RecognitionRun) {
  const { codes, logits } = run.grid;
  const key = declaredKey(run);
  if (!key || !logits || isForSpecialist(ctx, run)) return null;
  return constrainedRedecode(ctx, codes, logits, key);
}

export function remap(ctx: EngineContext, run: RecognitionRun) {
  const { codes, colours } = run.grid;
  const key = declaredKey(run);
  if (!key || isForSpecialist(ctx, run)) return null;
  return legendConstrainedRemap(ctx, codes, key, anchorColours(codes, colours));
}

export function matchInk(ctx: EngineContext, run: RecognitionRun) {
  const key = declaredKey(run);
  if (!key || run.route || isForSpecialist(ctx, run)) return null;
  return inkPolarityFix(ctx, run.grid.codes, run.grid.cells, key);
}

export function alignCounts(ctx: EngineContext, run: RecognitionRun) {
  const { codes, cells, colours, logits } = run.grid;
  const legend = declaredKey(run);
  if (!legend || run.route || isForSpecialist(ctx, run)) return null;
  const anchors = anchorColours(codes, colours);
  const chart = { codes, cells, logits, legend, anchors, printed: run.legend.printed };
  return countAlign(ctx, chart, run.sessions.cell);
}

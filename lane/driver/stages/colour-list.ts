import type { EngineContext } from '../../core/context.ts';
import { scanLegendStrip } from '../../legend/strip/read-strip.ts';
import { assembleResult } from '../assemble.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun } from '../state.ts';

/** Ends the run for a screenshot that shows a list of colours and nothing else: there is no grid to look for. */
export async function colourList(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { sessions, picture, given, marks, legend } = run;
  if (given || Object.keys(marks).length) return;
  const { stripLegend, legendLine: sessLine } = sessions;
  const list = await scanLegendStrip(ctx, stripLegend, picture, { sessLine });
  const codes = Object.keys(list?.legend ?? {});
  // Cells of a small grid may look like a list's badges, but print no quantities.
  if (!list || list.unread.length > 0.5 * codes.length) return;
  replaceLegend(run, list.legend, list.dbg);
  legend.unverified = new Set(list.unread);
  legend.printed = new Set(codes.filter((code) => !legend.unverified.has(code)));
  run.route = 'strip';
  // Without a grid nothing contradicts the printed quantities.
  run.answer = { ...assembleResult(ctx, run), legendTrimmed: false, lowConfidence: false };
}

import type { EngineContext } from '../../core/context.ts';
import { isTilted, straighten as turn } from '../../image/straighten.ts';
import { measureTilt } from '../../image/tilt.ts';
import type { RecognitionRun } from '../state.ts';

/** Sets a photographed chart upright: cells can only be cut along lines that run level. Screenshots stay untouched. */
export function straighten(_ctx: EngineContext, run: RecognitionRun): void {
  const tilt = measureTilt(run);
  if (!isTilted(tilt, run)) return;
  run.tilt = tilt;
  run.rgb = turn(run, tilt).rgb;
}

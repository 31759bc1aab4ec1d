import { type EngineContext, forNewRun } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { decodeImage } from '../image/decode.ts';
import type { GridGeometry } from '../image/types.ts';
import { assembleResult, type RecognitionResult } from './result.ts';
import { cellRead } from './stages/cell-read.ts';
import { geometry } from './stages/geometry.ts';
import { straighten } from './stages/straighten.ts';
import { createRun, type RecognitionRun } from './state.ts';

type Stage = (ctx: EngineContext, run: RecognitionRun) => void | Promise<void>;

/** A run from the picture to its answer, in this order. */
const STAGES: readonly Stage[] = [straighten, geometry, cellRead];

/**
 * Reads an uploaded chart. With `geomOverride`, a lattice in the uploaded picture's pixels, the grid is taken as given.
 * Rejects when a model that no chart can do without is missing, and when the file is no picture.
 */
export async function recognize(
  engine: EngineContext,
  imgBuf: Uint8Array,
  geomOverride?: GridGeometry | null,
): Promise<RecognitionResult> {
  return (await recognizeOpenly(engine, imgBuf, geomOverride)).answer;
}

/** Like `recognize`, with the run's record beside its answer for whoever has to judge how good that is. */
export async function recognizeOpenly(
  engine: EngineContext,
  imgBuf: Uint8Array,
  geomOverride: GridGeometry | null = null,
): Promise<{ answer: RecognitionResult; run: RecognitionRun }> {
  const ctx = forNewRun(engine);
  const t0 = ctx.host.now();
  ctx.host.progress?.({ stage: 'prep' });
  const sessions = await getSessions(ctx);
  const image = await decodeImage(ctx, imgBuf);
  const run = createRun({ ...image, t0, sessions, geomOverride });
  for (const stage of STAGES) {
    await stage(ctx, run);
    if (run.answer) break;
  }
  return { answer: run.answer ?? assembleResult(ctx, run), run };
}

import type { CellScores } from '../cells/model.ts';
import type { EngineContext } from '../core/context.ts';
import type { FloatTensor, ModelSession } from '../core/sessions.ts';
import { toPlanes } from '../image/planes.ts';
import type { CellPatch } from '../image/types.ts';

/** Not every model of such crops tells whether a number has one digit or two. */
export type LargeCellScores = Omit<CellScores, 'lengths'> & { lengths: Float32Array | null };

/**
 * Scores 64 × 64 crops. They run as one batch as long as memory allows: splitting a batch changes the scores' last
 * bits, and with them near ties between codes.
 */
export async function scoreLargeCells(
  ctx: EngineContext,
  model: ModelSession,
  crops: readonly CellPatch[],
): Promise<LargeCellScores> {
  const oneBatch = crops.length <= ctx.setting('LEG_HI_MAXB');
  const step = oneBatch ? crops.length : ctx.setting('LEG_HI_CHUNK');
  const runs: Record<string, FloatTensor>[] = [];
  for (let at = 0; at < crops.length; at += step) {
    runs.push(await model.run({ img: toPlanes(crops.slice(at, at + step), 64) }));
  }
  const joined = (name: string) => join(runs.map((run) => run[name].data));
  const joinedIfAny = (name: string) => (runs.every((run) => run[name]) ? joined(name) : null);
  return {
    letters: joined('letter'),
    numbers: joined('num'),
    lengths: joinedIfAny('len'),
    blank: joinedIfAny('blank'),
  };
}

function join(parts: Float32Array[]): Float32Array {
  if (parts.length === 1) return parts[0];
  const whole = new Float32Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

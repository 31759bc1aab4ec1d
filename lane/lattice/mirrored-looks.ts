import type { ModelSession } from '../core/sessions.ts';
import type { Lattice, PerAxis } from '../geometry/axis.ts';
import { CHANNELS, cropFeatures, GC, GR, mirrorFeatures } from './features.ts';

/** A mirrored chart is as good a chart, though the model sees it anew. */
const LOOKS: readonly PerAxis<boolean>[] = [
  { X: false, Y: false },
  { X: true, Y: false },
  { X: false, Y: true },
  { X: true, Y: true },
];

/**
 * A mask as the boundary model gives it for a canvas of cells, but each column and row scored by the mean of several looks.
 * A third of the errors of a single one are gone then.
 */
export async function judgeMirrored(
  model: ModelSession,
  { X, Y }: Lattice,
  features: Float32Array,
): Promise<Float32Array> {
  const cells = cropFeatures(features, 0, 0, X.count, Y.count);
  const columns = new Float32Array(X.count);
  const rows = new Float32Array(Y.count);
  for (const isMirrored of LOOKS) {
    const data = mirrorFeatures(cells, X.count, Y.count, isMirrored);
    const { col_logits, row_logits } = await model.run({
      feat: { data, dims: [1, CHANNELS, Y.count, X.count] },
    });
    addShare(columns, col_logits.data, isMirrored.X);
    addShare(rows, row_logits.data, isMirrored.Y);
  }
  const mask = new Float32Array(GC * GR).fill(Number.NEGATIVE_INFINITY);
  for (const [y, row] of rows.entries()) {
    for (const [x, column] of columns.entries()) mask[y * GC + x] = Math.min(column, row);
  }
  return mask;
}

function addShare(scores: Float32Array, seen: Float32Array, isMirrored: boolean): void {
  for (let i = 0; i < scores.length; i++)
    scores[i] += seen[isMirrored ? scores.length - 1 - i : i] / LOOKS.length;
}

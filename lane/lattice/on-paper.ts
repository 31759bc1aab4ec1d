import type { ModelSession } from '../core/sessions.ts';
import type { AxisCells, Lattice } from '../geometry/axis.ts';
import type { PixelImage } from '../image/types.ts';
import { buildFeatures, CHANNELS, GC, GR } from './features.ts';

/** Cells of paper on each side. */
const AROUND = 2;
/** How the boundary model's channels describe white paper, but for its place. */
const PAPER = Object.entries({ 0: 1, 1: 1, 2: 1, 3: 1, 4: 0, 5: 0, 6: 0, 10: 0 });

/**
 * How surely each cell of a picture is its chart's, as if the picture lay on white paper: the boundary model knows no chart
 * that ends where its picture does, and takes the last column or row of one for the paper around it.
 */
export async function judgeOnPaper(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
): Promise<Float32Array> {
  const [left, top] = [roomAround(lattice.X, GC), roomAround(lattice.Y, GR)];
  const wider = { X: widened(lattice.X, left), Y: widened(lattice.Y, top) };
  const features = buildFeatures(image, wider);
  const isBeside = ({ origin, pitch }: AxisCells, cell: number, size: number) => {
    const middle = origin + (cell + 0.5) * pitch;
    return middle < 0 || middle >= size;
  };
  for (let y = 0; y < wider.Y.count; y++) {
    const isAboveOrBelow = isBeside(wider.Y, y, image.h);
    for (let x = 0; x < wider.X.count; x++) {
      if (!isAboveOrBelow && !isBeside(wider.X, x, image.w)) continue;
      for (const [channel, value] of PAPER) features[(Number(channel) * GR + y) * GC + x] = value;
    }
  }
  const { mask } = await model.run({ feat: { data: features, dims: [1, CHANNELS, GR, GC] } });
  return mask.data.subarray(top * GC + left);
}

const roomAround = ({ count }: AxisCells, most: number): number =>
  Math.min(AROUND, Math.floor((most - count) / 2));

const widened = ({ pitch, origin, count }: AxisCells, by: number): AxisCells => ({
  pitch,
  origin: origin - by * pitch,
  count: count + 2 * by,
});

import type { AxisLattice, PerAxis } from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';
import { blurred, mean } from '../../math/numeric.ts';
import { edgesAlong } from './bead-edges.ts';

/** Pitches are looked for from each of these to the next: the edges of cells are told from print by their length. */
const SHORTEST = [10, 13, 17, 22, 29, 39, 52, 70];
const LONGEST = 1.35;
/** Pixels by which a wrong pitch may miss a picture's last line. */
const MISSED = 1.5;
/** So many times as many edges lie on the lattice as anywhere, on each axis and on both together. */
const CLEAR = 2.5;
const CLEAR_BOTH = 7;
/** Within a figure of few beads a lattice's lines meet as many edges as each other, but for so much; some fifths are bold. */
const ALIKE = { 2: 0.4, 3: 0.4, 5: 0.15 };
/** Where lines between a lattice's own are so nearly as clear, its pitch is a multiple. */
const BETWEEN = 0.7;

/** The axes of a chart without lines by the edges of its beads alone, whose cells are square; null when they aren't clear. */
export function findByBeads(image: PixelImage): PerAxis<AxisLattice> | null {
  for (const shortest of SHORTEST) {
    const pitch = clearestPitch(edgesOf(image, shortest), shortest);
    // Now that it is known how long a cell's edges are, none of its print is taken for one.
    const { X, Y } = edgesOf(image, pitch);
    const [x, y] = [combOn(X, pitch), combOn(Y, pitch)];
    const isClear = Math.min(x.clearness, y.clearness) >= CLEAR && x.clearness + y.clearness >= CLEAR_BOTH;
    const found: PerAxis<AxisLattice> = { X: [pitch, x.phase], Y: [pitch, y.phase] };
    const isMultiple = hasLinesBetween(X, found.X) && hasLinesBetween(Y, found.Y);
    if (isClear && !isMultiple && isWhole(X, found.X) && isWhole(Y, found.Y)) return found;
  }
  return null;
}

const edgesOf = (image: PixelImage, pitch: number): PerAxis<Float32Array> => ({
  X: blurred(edgesAlong(image, 'X', pitch), 1),
  Y: blurred(edgesAlong(image, 'Y', pitch), 1),
});

function clearestPitch({ X, Y }: PerAxis<Float32Array>, shortest: number): number {
  const growth = 1 + MISSED / Math.max(X.length, Y.length);
  let best = { pitch: shortest, clearness: 0 };
  for (let pitch = shortest; pitch < LONGEST * shortest; pitch *= growth) {
    const clearness = combOn(X, pitch).clearness + combOn(Y, pitch).clearness;
    if (clearness > best.clearness) best = { pitch, clearness };
  }
  return best.pitch;
}

/** The phase at which the lines of a pitch meet the most edges. */
function combOn(edges: Float32Array, pitch: number): { phase: number; clearness: number } {
  const sums = new Float32Array(Math.ceil(pitch));
  for (let line = 0; line < edges.length; line += pitch) {
    const start = Math.round(line);
    for (let i = 0; i < sums.length; i++) sums[i] += edges[start + i] ?? 0;
  }
  let phase = 0;
  for (let i = 1; i < sums.length; i++) if (sums[i] > sums[phase]) phase = i;
  return { phase, clearness: (sums[phase] * pitch) / (edges.length * mean(edges) || 1) };
}

/** Whether all of a lattice's lines are such: with a half, a third or two fifths of the pitch, some lie within beads. */
const isWhole = (edges: Float32Array, lattice: AxisLattice): boolean =>
  ([2, 3, 5] as const).every((every) => alikeness(edges, lattice, every) >= ALIKE[every]);

const hasLinesBetween = (edges: Float32Array, [pitch, phase]: AxisLattice): boolean =>
  [2, 3, 5].some((parts) => alikeness(edges, [pitch / parts, phase % (pitch / parts)], parts) >= BETWEEN);

/** Of the lines that come again after so many others, how clear the faintest are beside the clearest. */
function alikeness(edges: Float32Array, [pitch, phase]: AxisLattice, every: number): number {
  const sums = new Float64Array(every);
  for (let line = 0; phase + line * pitch < edges.length; line++)
    sums[line % every] += edges[Math.round(phase + line * pitch)] ?? 0;
  return Math.min(...sums) / Math.max(...sums);
}

import { type Axis, type AxisLattice, type Lattice, other, type PerAxis, strides } from '../geometry/axis.ts';
import type { PixelImage } from '../image/types.ts';
import { fold } from '../math/numeric.ts';

/** A line runs through a cell from side to side, between the letters of its code, too. */
const THROUGH = [0.12, 0.88, 0.25, 0.75, 0.38, 0.62, 0.5, 0.31, 0.69];
/** Enough rows or columns to tell by, spread over the picture. */
const ENOUGH = 24;
/** How far from a line the paper beside it is seen, in pitches, and by how many levels of brightness it differs. */
const BESIDE = 0.08;
const FAINTEST = 5;
/** A phase that is off by less of a cell is fitted later on. */
const NEAR = 0.15;
/** Lines stand out in this share of all cells at least, and so many times as often as anything else does. */
const SHARE = 0.1;
const CLEAR = 3;

/**
 * Moves a lattice onto its lines. What charts draw inside their cells, such as a band in the bead's colour, may repeat as
 * clearly as those, but only lines are thin, and run on between empty cells.
 */
export const movedOntoLines = (image: PixelImage, lattice: Lattice): PerAxis<AxisLattice> => ({
  X: ontoLines(image, lattice, 'X'),
  Y: ontoLines(image, lattice, 'Y'),
});

function ontoLines(image: PixelImage, lattice: Lattice, axis: Axis): AxisLattice {
  const { pitch, origin, count } = lattice[axis];
  // Nothing lies between lines so close.
  if (pitch < 1) return [pitch, origin];
  const across = lattice[other(axis)];
  const every = Math.ceil(across.count / ENOUGH);
  const seen = new Float32Array(Math.round(pitch));
  let cells = 0;
  for (let cell = 0; cell < across.count; cell += every) {
    cells += count;
    const places = THROUGH.map((share) => Math.round(across.origin + (cell + share) * across.pitch));
    for (const place of thinLines(image, axis, places, Math.max(2, Math.round(BESIDE * pitch))))
      seen[Math.floor((fold(place - origin, pitch) / pitch) * seen.length)]++;
  }
  const reach = Math.ceil(NEAR * seen.length);
  const around = (place: number) =>
    Array.from({ length: 2 * reach + 1 }, (_, i) => seen.at((place + i - reach) % seen.length) ?? 0).reduce(
      (sum, value) => sum + value,
    );
  const best = seen.indexOf(Math.max(...seen));
  const awayFrom = (place: number) => Math.min(Math.abs(place - best), seen.length - Math.abs(place - best));
  const others = [...seen.keys()].filter((place) => awayFrom(place) > 2 * reach).map(around);
  const isLined = around(best) > Math.max(SHARE * cells, CLEAR * Math.max(0, ...others));
  const isOff = awayFrom(0) > reach;
  return [pitch, isLined && isOff ? origin + ((best + 0.5) / seen.length) * pitch : origin];
}

/** Where a picture is lighter or darker than on both sides, along each of some lines of pixels. */
function thinLines(
  { rgb, w, h }: PixelImage,
  axis: Axis,
  places: readonly number[],
  beside: number,
): number[] {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  if (places.some((place) => place < 0 || place >= acrossSize)) return [];
  const found: number[] = [];
  const away = 3 * beside * step;
  for (let at = beside; at < size - beside; at++) {
    let isLine = true;
    for (let i = 0; isLine && i < places.length; i++) {
      const green = 3 * (at * step + places[i] * acrossStep) + 1;
      const [before, after] = [rgb[green - away], rgb[green + away]];
      const light = rgb[green];
      isLine = light >= Math.max(before, after) + FAINTEST || light <= Math.min(before, after) - FAINTEST;
    }
    if (isLine) found.push(at);
  }
  return found;
}

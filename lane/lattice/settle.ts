import type { GridGeometry } from '../geometry/lattice.ts';
import { luma601 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { blurred } from '../math/numeric.ts';

/** A picture's brightness, wherever its pixels are kept. */
export interface Brightness {
  width: number;
  height: number;
  at(x: number, y: number): number;
}

export const brightnessOf = ({ rgb, w: width, h: height }: PixelImage): Brightness => ({
  width,
  height,
  at: (x, y) => {
    const pixel = 3 * (y * width + x);
    return luma601(rgb[pixel], rgb[pixel + 1], rgb[pixel + 2]);
  },
});

/** A hand is off by so much of a cell at most, at the first line and at the last. */
const MOST_OFF = 0.45;
/** Lines must stand out from what lies between them for the lattice to move. */
const LEAST_CONTRAST = 1.5;
/** Half the gap that may lie between beads, in cells. */
const WIDE = 0.12;
const LOYALTY = 0.15;
/** A lattice that is off by less, in cells, was laid well. */
const EXACT = 0.04;
/** One black stroke of a code is no line, however strong. */
const MOST_CHANGE = 40;

/**
 * A lattice that was laid by eye fits where one looked, and misses by a little at its far end: moves it onto the lines
 * and edges that the picture has between its cells. Without clear ones an axis stays as it is.
 */
export function settleLattice(picture: Brightness, given: GridGeometry): GridGeometry {
  const { originX, originY, pitchX, pitchY, cols, rows } = given;
  const across = changesAlong(picture.width, (x) =>
    changeOn(originY, pitchY, rows, picture.height, (y) => picture.at(x - 1, y) - picture.at(x, y)),
  );
  const down = changesAlong(picture.height, (y) =>
    changeOn(originX, pitchX, cols, picture.width, (x) => picture.at(x, y - 1) - picture.at(x, y)),
  );
  const [left, stepX] = settleAxis(across, originX, pitchX, cols);
  const [top, stepY] = settleAxis(down, originY, pitchY, rows);
  return { ...given, originX: left, originY: top, pitchX: stepX, pitchY: stepY };
}

/** How strongly the picture changes at each place of an axis. */
const changesAlong = (length: number, change: (place: number) => number): Float32Array => {
  const changes = new Float32Array(length);
  for (let place = 1; place < length; place++) changes[place] = change(place);
  return changes;
};

/** Along a cell's side, from end to end. */
const SIDE = [0.08, 0.25, 0.42, 0.58, 0.75, 0.92];

/** The mean change that goes along whole sides of cells: print changes the picture as much, but only here and there. */
function changeOn(
  origin: number,
  pitch: number,
  count: number,
  length: number,
  change: (place: number) => number,
): number {
  const along = new Float32Array(SIDE.length);
  let sum = 0;
  for (let cell = 0; cell < count; cell++) {
    SIDE.forEach((share, i) => {
      const place = Math.round(origin + (cell + share) * pitch);
      along[i] = place >= 0 && place < length ? change(place) : 0;
    });
    along.sort();
    // One of the places may be an exception.
    sum += Math.min(MOST_CHANGE, Math.max(0, along[1], -along[SIDE.length - 2]));
  }
  return sum / count;
}

function settleAxis(changes: Float32Array, origin: number, pitch: number, count: number): [number, number] {
  const given = { first: origin, last: origin + count * pitch };
  // Beads with a gap between them have two edges there, the lattice's line in their middle.
  const wide = blurred(changes, WIDE * pitch);
  const near = bestNear(wide, given, count, MOST_OFF * pitch, Math.max(1, pitch / 24));
  const usual = wide.reduce((sum, change) => sum + change, 0) / wide.length;
  if (near.score < LEAST_CONTRAST * usual) return [origin, pitch];
  const { first, last } = bestNear(blurred(changes, 1.5), near, count, 0.08 * pitch, 0.25);
  const isMoved = Math.max(Math.abs(first - given.first), Math.abs(last - given.last)) > EXACT * pitch;
  return isMoved ? [first, (last - first) / count] : [origin, pitch];
}

interface Ends {
  first: number;
  last: number;
}

/** The places of the first and the last line, some way around `start`, at which all lines lie on the most change. */
function bestNear(changes: Float32Array, start: Ends, count: number, reach: number, step: number) {
  let best = { ...start, score: 0 };
  for (let first = start.first - reach; first <= start.first + reach; first += step) {
    for (let last = start.last - reach; last <= start.last + reach; last += step) {
      let sum = 0;
      for (let line = 0; line <= count; line++) {
        sum += changes[Math.round(first + ((last - first) * line) / count)] ?? 0;
      }
      // Of places that are about as good, the nearest one counts.
      const away = Math.hypot(first - start.first, last - start.last) / reach;
      const score = (sum / (count + 1)) * (1 - LOYALTY * away ** 2);
      if (score > best.score) best = { first, last, score };
    }
  }
  return best;
}

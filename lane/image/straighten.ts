import type { GridGeometry } from '../geometry/lattice.ts';
import type { Lean, Tilt } from './lean.ts';
import { redraw } from './redraw.ts';
import type { Move, PixelImage, Point } from './types.ts';

interface Size {
  w: number;
  h: number;
}

/** Below this shift in the corners, resampling would cost more sharpness than it brings. */
const MIN_SHIFT = 1;

export function isTilted({ upright, level }: Tilt, { w, h }: Size): boolean {
  const shift = ({ slope, spread }: Lean, length: number, across: number) =>
    ((Math.abs(slope) + (Math.abs(spread) * across) / 2) * length) / 2;
  return shift(upright, h, w) >= MIN_SHIFT || shift(level, w, h) >= MIN_SHIFT;
}

/** Where a point of the straightened picture lies in the picture as taken. */
export const toTaken =
  ({ upright, level }: Tilt, { w, h }: Size): Move =>
  (x, y) => {
    const dx = x - w / 2;
    const dy = y - h / 2;
    const depth = 1 - level.spread * dx - upright.spread * dy;
    return [w / 2 + (dx + upright.slope * dy) / depth, h / 2 + (dy + level.slope * dx) / depth];
  };

/** The same the other way round. */
const toStraight =
  ({ upright, level }: Tilt, { w, h }: Size): Move =>
  (x, y) => {
    const dx = x - w / 2;
    const dy = y - h / 2;
    const a = 1 + dx * level.spread;
    const b = upright.slope + dx * upright.spread;
    const c = level.slope + dy * level.spread;
    const d = 1 + dy * upright.spread;
    const determinant = a * d - b * c;
    return [w / 2 + (dx * d - dy * b) / determinant, h / 2 + (dy * a - dx * c) / determinant];
  };

/** Turns a photographed chart so that its lines run level and upright. */
export const straighten = (image: PixelImage, tilt: Tilt): PixelImage => redraw(image, toTaken(tilt, image));

/** A lattice given on the picture as taken, on the straightened one. */
export const latticeStraightened = (loc: GridGeometry, tilt: Tilt, size: Size): GridGeometry =>
  latticeMoved(loc, toStraight(tilt, size));

/** Where the corners of a lattice lie in another picture, clockwise from what was the top left. */
export function cornersMoved(loc: GridGeometry, move: Move): Point[] {
  const { originX: left, originY: top } = loc;
  const right = left + loc.cols * loc.pitchX;
  const bottom = top + loc.rows * loc.pitchY;
  return [move(left, top), move(right, top), move(right, bottom), move(left, bottom)];
}

/** The upright lattice that fits best over one that leans in another picture. */
export function latticeMoved(loc: GridGeometry, move: Move): GridGeometry {
  const { originX, originY, pitchX, pitchY, cols, rows } = loc;
  const middleX = originX + (cols / 2) * pitchX;
  const middleY = originY + (rows / 2) * pitchY;
  const [x, y] = move(middleX, middleY);
  const width = distance(move(originX, middleY), move(originX + cols * pitchX, middleY));
  const height = distance(move(middleX, originY), move(middleX, originY + rows * pitchY));
  return {
    ...loc,
    originX: x - width / 2,
    originY: y - height / 2,
    pitchX: width / cols,
    pitchY: height / rows,
  };
}

/** Along whichever of the picture's sides it lies: a lattice can have been turned by a quarter. */
const distance = ([x0, y0]: Point, [x1, y1]: Point): number => Math.max(Math.abs(x1 - x0), Math.abs(y1 - y0));

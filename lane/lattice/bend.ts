import type { GridGeometry, Move, PixelImage } from '../image/types.ts';
import { fitSurface, type Surface, tabled } from '../math/surface.ts';
import { type Axis, type AxisCells, other, type PerAxis } from './axis.ts';
import { followLines } from './follow-lines.ts';

/** A place further from the surface through all others, in pitches, was misled. */
const MISLED = 0.15;
/** Paper bends smoothly: where more places don't fit in, something else than lines was followed. */
const SMOOTH = 0.97;
/** Less, in pitches, isn't worth the sharpness that redrawing costs. */
const LEAST = 0.12;
/** Over a lifted edge, a fold and a wave, seen at an angle. */
const DEGREE = 4;
/** The surface holds a little beyond the grid; from there on the paper is taken to go on as it is. */
const REACH = 1.05;

interface Bend {
  /** By how many pitches lines are shifted, at a place along their axis and one across it. */
  shift: Surface;
  most: number;
}

/** Where each point of a bent sheet, laid flat, lies in its picture; null when its lines run straight. */
export function measureBend(image: PixelImage, loc: GridGeometry): Move | null {
  const cells: PerAxis<AxisCells> = {
    X: { pitch: loc.pitchX, origin: loc.originX, count: loc.cols },
    Y: { pitch: loc.pitchY, origin: loc.originY, count: loc.rows },
  };
  const bendOf = (axis: Axis) => fitBend(image, cells[axis], cells[other(axis)], axis);
  const [X, Y] = [bendOf('X'), bendOf('Y')];
  if (!X || !Y || Math.max(X.most, Y.most) < LEAST) return null;
  const place = ({ origin, pitch, count }: AxisCells, at: number) =>
    Math.max(-REACH, Math.min(REACH, (2 * (at - origin)) / (pitch * count) - 1));
  const [shiftX, shiftY] = [tabled(X.shift, REACH), tabled(Y.shift, REACH)];
  return (x, y) => {
    const [u, v] = [place(cells.X, x), place(cells.Y, y)];
    return [x + shiftX(u, v) * cells.X.pitch, y + shiftY(v, u) * cells.Y.pitch];
  };
}

function fitBend(image: PixelImage, along: AxisCells, across: AxisCells, axis: Axis): Bend | null {
  const samples = followLines(image, along, across, axis);
  if (!samples) return null;
  const rough = fitSurface(samples, DEGREE);
  const fitting = samples.filter(({ u, v, value }) => Math.abs(rough(u, v) - value) < MISLED);
  if (fitting.length < SMOOTH * samples.length) return null;
  const shift = fitSurface(fitting, DEGREE);
  return { shift, most: Math.max(...fitting.map(({ u, v }) => Math.abs(shift(u, v)))) };
}

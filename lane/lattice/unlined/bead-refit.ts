import { type Axis, type AxisCells, type Box, type Lattice, other } from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';
import { blurred, mean } from '../../math/numeric.ts';
import { bandOf } from '../line-refit.ts';
import { edgesAlong } from './bead-edges.ts';

/** Cells by which a lattice that lies right may be off. */
const RIGHT = 0.12;
/** Cells by which it may be too short or too long, */
const MOST_STRETCHED = 1.1;
/** … but no more than this share of the pitch. */
const WRONG_PITCH = 0.03;
/** The right lattice meets so many times as many edges as the stretched one, and as lie anywhere. */
const BETTER = 1.8;
const CLEAR = 4;
/** The share of its lines that meet any. */
const MET = 0.25;

/** Fits the axes that were found to have no printed lines, and so stayed as they were, to the edges of beads. */
export function refitUnlined(image: PixelImage, before: Lattice, onLines: Lattice, box: Box): Lattice {
  const refit = (axis: Axis) =>
    onLines[axis] === before[axis] ? refitToBeads(image, onLines, box, axis) : onLines[axis];
  return { X: refit('X'), Y: refit('Y') };
}

/**
 * Fits an axis without printed lines to where beads of different colours meet. The pitch may have been taken from the
 * codes, which can stand closer than the beads, or be off by so little that only a large chart's last cells show it.
 */
function refitToBeads(image: PixelImage, lattice: Lattice, box: Box, axis: Axis): AxisCells {
  const cells = lattice[axis];
  const { pitch, origin } = cells;
  const across = lattice[other(axis)];
  const changes = blurred(
    edgesAlong(image, axis, across.pitch, bandOf(across, box[other(axis)])),
    0.1 * pitch,
  );
  const [first, last] = box[axis];
  const count = last + 1 - first;
  const start = { middle: origin + ((first + last + 1) / 2) * pitch, pitch };
  const edgeOf = (line: number, middle: number, step: number): number => {
    const place = middle + (line - count / 2) * step;
    const [before, share] = [Math.floor(place), place % 1];
    return (changes[before] ?? 0) * (1 - share) + (changes[before + 1] ?? 0) * share;
  };
  const scoreOf = (middle: number, step: number): number => {
    let sum = 0;
    for (let line = 0; line <= count; line++) sum += edgeOf(line, middle, step);
    return sum / (count + 1);
  };
  const least = Math.max(BETTER * scoreOf(start.middle, pitch), CLEAR * mean(changes));
  let best = { ...start, score: least };
  const search = (around: typeof start, off: number, stretched: number, step: number) => {
    for (let wide = around.pitch - stretched; wide <= around.pitch + stretched; wide += (2 * step) / count) {
      for (let middle = around.middle - off; middle <= around.middle + off; middle += step) {
        const score = scoreOf(middle, wide);
        if (score > best.score) best = { middle, pitch: wide, score };
      }
    }
  };
  const most = Math.min(MOST_STRETCHED / count, WRONG_PITCH) * pitch;
  search(start, pitch / 2, most, Math.max(1, 0.06 * pitch));
  // A lattice that is too long or short still lies right somewhere. Round beads have their edges beside it everywhere.
  const reach = (Math.abs(best.pitch - pitch) * count) / 2 + RIGHT * pitch;
  if (best.score === least || Math.abs(best.middle - start.middle) > reach) return cells;
  search(best, 0.1 * pitch, (0.2 * pitch) / count, 0.25);
  // A frame's ends or a ruler's alone don't tell where beads lie.
  let met = 0;
  for (let line = 0; line <= count; line++) met += Number(edgeOf(line, best.middle, best.pitch) > 0);
  if (met < MET * count) return cells;
  return { ...cells, pitch: best.pitch, origin: best.middle - ((first + last + 1) / 2) * best.pitch };
}

import { type Axis, type Box, inward, type Lattice, other, type Side, strides } from '../../geometry/axis.ts';
import { luma709 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';
import { type Band, bandOf } from '../line-refit.ts';

/** The share of a line's pixels that must stand out, for a line of the box and for one to be added. */
const LINE_T = 0.18;
const STRICT_T = 0.3;
/** An added line must run unbroken over this share of the band. */
const CONT_T = 0.15;
const MAX_EXT = 6;
/** A line may be interrupted by this many pixels. */
const BRIDGE = 3;
const INK_STEP = 25;
const INK = 160;

/** Lets the box grow over empty cells whose grid lines are clearly printed. */
export function extendOverLines(image: PixelImage, lattice: Lattice, box: Box): Box {
  const extend = (axis: Axis): Box[Axis] => {
    const band = bandOf(lattice[other(axis)], box[other(axis)]);
    const [first, last] = box[axis];
    const isLine = (line: number) =>
      lineScore(image, axis, placeOf(lattice, axis, line), band).share >= LINE_T;
    let found = 0;
    for (let line = first; line <= last + 1; line++) if (isLine(line)) found++;
    if (found < 0.6 * (last - first + 2)) return box[axis];
    const added = (side: Side, edge: number) => {
      let count = 0;
      if (!isLine(edge)) return count;
      while (count < MAX_EXT && mayJoin(image, lattice, side, edge - inward(side) * (count + 1), band))
        count++;
      return count;
    };
    return [first - added({ axis, end: 0 }, first), last + added({ axis, end: 1 }, last + 1)];
  };
  return { X: extend('X'), Y: extend('Y') };
}

const placeOf = (lattice: Lattice, axis: Axis, line: number): number =>
  lattice[axis].origin + line * lattice[axis].pitch;

function mayJoin(image: PixelImage, lattice: Lattice, side: Side, line: number, band: Band): boolean {
  const { axis } = side;
  const place = placeOf(lattice, axis, line);
  const { share, continuity } = lineScore(image, axis, place, band);
  if (share < STRICT_T || continuity < CONT_T) return false;
  const inner = placeOf(lattice, axis, line + inward(side));
  const margin = 2 * lattice.Y.pitch;
  const strip: Band = [Math.min(place, inner), Math.max(place, inner)];
  return inkShare(image, axis, strip, [band[0] - margin, band[1] + margin]) < 0.02;
}

interface LineScore {
  share: number;
  continuity: number;
}

/** How clearly a line is printed at `place` or a pixel beside it: the centre of a thin line shows no step. */
function lineScore(image: PixelImage, axis: Axis, place: number, band: Band): LineScore {
  let best: LineScore = { share: 0, continuity: 0 };
  for (let offset = -1; offset <= 1; offset++) {
    const score = scoreAt(image, axis, Math.round(place + offset), band);
    if (score.share > best.share) best = score;
  }
  return best;
}

function scoreAt({ rgb, w, h }: PixelImage, axis: Axis, place: number, band: Band): LineScore {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const start = Math.max(1, Math.trunc(band[0]));
  const end = Math.min(acrossSize - 1, Math.trunc(band[1]));
  if (place < 1 || place >= size - 1 || end <= start) return { share: 0, continuity: 0 };
  let strong = 0;
  let run = 0;
  let weak = 0;
  let longest = 0;
  for (let across = start; across < end; across++) {
    const i = (place * step + across * acrossStep) * 3;
    if (Math.abs(luma709(rgb, i + 3 * step) - luma709(rgb, i - 3 * step)) >= INK_STEP) {
      strong++;
      run += 1 + weak;
      weak = 0;
      longest = Math.max(longest, run);
    } else if (run && ++weak > BRIDGE) {
      run = 0;
      weak = 0;
    }
  }
  return { share: strong / (end - start), continuity: longest / (end - start) };
}

function inkShare({ rgb, w, h }: PixelImage, axis: Axis, strip: Band, band: Band): number {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  let ink = 0;
  let count = 0;
  for (
    let across = Math.max(1, Math.trunc(band[0]));
    across < Math.min(acrossSize - 1, band[1]);
    across += 2
  ) {
    const last = Math.min(size - 2, Math.round(strip[1]));
    for (let place = Math.max(1, Math.round(strip[0])); place <= last; place++) {
      if (luma709(rgb, (place * step + across * acrossStep) * 3) < INK) ink++;
      count++;
    }
  }
  return count ? ink / count : 1;
}

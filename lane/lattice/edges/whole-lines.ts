import {
  type Axis,
  type AxisCells,
  boxAround,
  copyBox,
  inward,
  type Lattice,
  other,
  SIDES,
  type Side,
  type Span,
} from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';
import { differenceFromBoth } from '../../math/numeric.ts';
import type { MaskBox } from '../mask-box.ts';

/** How far a line may lie off its place, and where the paper beside it is seen, in pitches; at least so many pixels away. */
const SLACK = 0.08;
const BESIDE = 0.09;
const NEAREST = 3;
/** Where between lines the paper beyond one is seen, in pitches. */
const BEYOND: Span = [0.2, 0.85];
/** A line is so many times as strong as whatever else runs along the paper beyond it, and as this, in levels of brightness. */
const CLEAR = 3;
const FAINTEST = 3;
/** Lines of one grid are as strong as each other, but for this share; a line that is so much fainter is something else's. */
const UNLIKE = 0.5;
const FOREIGN = 0.15;
/** The boundary model hardly knows of columns and rows that it scores higher whether they are the chart's. */
const UNSURE = -3;

/**
 * Lets the box of a chart on a photographed screen out to the last line that runs along a whole side of it. Seen over such a length even a
 * line that moiré hides from cell to cell stands out. Where the box ends at one, it surely reaches so far.
 */
export function growToWholeLines(image: PixelImage, lattice: Lattice, found: MaskBox): MaskBox {
  const box = copyBox(found.box);
  const surest = copyBox(found.surest);
  const lights = {
    X: lightAcross(image, lattice, 'X', box.Y),
    Y: lightAcross(image, lattice, 'Y', box.X),
  };
  for (const side of SIDES) {
    const { axis, end } = side;
    const lineBeyond = lineFinder(lights[axis], lattice[axis], side);
    const scores = found.scores[axis].subarray(0, lattice[axis].count);
    const last = lastLined(lineBeyond, scores, box[axis][end], -inward(side));
    box[axis][end] = last;
    if (lineBeyond(last)) surest[axis][end] = last;
  }
  return { ...found, box, surest, furthest: boxAround(found.furthest, box) };
}

/** The last of some columns or rows up to which lines go on, from a given one outwards. */
function lastLined(
  lineBeyond: (cell: number) => number,
  scores: Float32Array,
  from: number,
  outward: number,
): number {
  let last = from;
  let isUnsure = true;
  for (let cell = from + outward; scores[cell] !== undefined; cell += outward) {
    isUnsure &&= scores[cell] > UNSURE;
    const before = lineBeyond(last);
    const line = lineBeyond(cell);
    const likeness = before ? line / before : Number(isUnsure);
    // A grid has all of its lines; one without may still have a frame.
    if (line && likeness >= (isUnsure ? FOREIGN : UNLIKE)) last = cell;
    else if (before || !isUnsure) return last;
  }
  return last;
}

/**
 * Tells how much lighter than the paper beside it the line on a cell's outer side is, all along; darker ones are
 * below 0, and 0 is none.
 */
function lineFinder(light: Float32Array, { origin, pitch }: AxisCells, side: Side) {
  const beside = Math.max(NEAREST, Math.round(BESIDE * pitch));
  const clearest = (from: number, to: number): number => {
    let furthest = 0;
    for (let i = Math.round(Math.min(from, to)); i <= Math.max(from, to); i++) {
      const before = light[i - beside];
      const after = light[i + beside];
      if (before === undefined || after === undefined) continue;
      const difference = differenceFromBoth(light[i], before, after);
      if (Math.abs(difference) > Math.abs(furthest)) furthest = difference;
    }
    return furthest;
  };
  return (cell: number): number => {
    const place = origin + (cell + side.end) * pitch;
    const slack = Math.max(1, SLACK * pitch);
    const strength = clearest(place - slack, place + slack);
    const [from, to] = BEYOND.map((share) => place - inward(side) * share * pitch);
    const isClear = Math.abs(strength) >= Math.max(FAINTEST, CLEAR * Math.abs(clearest(from, to)));
    return isClear ? strength : 0;
  };
}

/** How bright a picture is from place to place along an axis. A photographed screen's green has hardly any of its stripes. */
function lightAcross({ rgb, w, h }: PixelImage, lattice: Lattice, axis: Axis, [first, last]: Span) {
  const { origin, pitch } = lattice[other(axis)];
  const isRow = axis === 'Y';
  const within = (place: number) => Math.max(0, Math.min(isRow ? w : h, Math.round(place)));
  const [from, to] = [within(origin + first * pitch), within(origin + (last + 1) * pitch)];
  const light = new Float32Array(isRow ? h : w);
  for (let y = isRow ? 0 : from; y < (isRow ? h : to); y++) {
    for (let x = isRow ? from : 0; x < (isRow ? to : w); x++) {
      light[isRow ? y : x] += rgb[(y * w + x) * 3 + 1] / (to - from);
    }
  }
  return light;
}

import {
  type AxisCells,
  type Box,
  boxAround,
  copyBox,
  inward,
  type Lattice,
  lineIn,
  SIDES,
  type Side,
  type Span,
} from '../../geometry/axis.ts';
import { lightAlong } from '../../image/light-along.ts';
import type { PixelImage } from '../../image/types.ts';
import { differenceFromBoth } from '../../math/numeric.ts';
import { type MaskBox, SURELY_INSIDE } from '../mask-box.ts';
import { isCrossedAlike } from './long-borders.ts';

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
/** Where less of one is left there is none. */
const NONE = 0.3;
/** The boundary model hardly knows of columns and rows that it scores higher whether they are the chart's. */
const UNSURE = -3;

/** What runs along the outer side of a column or row: how much lighter than the paper beside it, darker ones below 0. */
interface SeenLine {
  strength: number;
  /** It stands out from whatever else runs along there. */
  isClear: boolean;
}

type LineBeyond = (cell: number) => SeenLine;

/**
 * Moves the edges of the box of a photographed screen's chart to the last line that runs along a whole side of it. Seen
 * over such a length even a line that moiré hides from cell to cell stands out. Where the box ends at one, it surely
 * reaches so far.
 */
export function endAtWholeLines(image: PixelImage, lattice: Lattice, found: MaskBox): MaskBox {
  const box = copyBox(found.box);
  const surest = copyBox(found.surest);
  const lights = {
    X: lightAlong(image, 'X', placesOf(lattice.Y, box.Y)),
    Y: lightAlong(image, 'Y', placesOf(lattice.X, box.X)),
  };
  for (const side of SIDES) {
    const { axis, end } = side;
    const lineBeyond = lineFinder(lights[axis], lattice[axis], side);
    const scores = found.scores[axis].subarray(0, lattice[axis].count);
    const inner = lastBeforeBare(lineBeyond, scores, box[axis][end], inward(side));
    const isBare = inner !== box[axis][end] && endsCrossing(image, lattice, box, side, inner);
    if (isBare) box[axis][end] = inner;
    const last = lastLined(lineBeyond, scores, box[axis][end], -inward(side));
    box[axis][end] = last;
    if (lineBeyond(last).isClear) surest[axis][end] = last;
  }
  return { ...found, box, surest, furthest: boxAround(found.furthest, box) };
}

/** Where some cells begin and end. */
const placesOf = ({ origin, pitch }: AxisCells, [first, last]: Span): Span => [
  origin + first * pitch,
  origin + (last + 1) * pitch,
];

/** Whether the lines that cross a box's columns or rows end with a given one of them. */
function endsCrossing(image: PixelImage, lattice: Lattice, box: Box, side: Side, last: number): boolean {
  const cells = lineIn(box, side.axis, last);
  const isCrossed = (line: number) => isCrossedAlike(image, lattice, { ...cells, line }, cells);
  return isCrossed(last) && !isCrossed(last - inward(side));
}

/** The last of some columns or rows, from a given one inwards, before others that have no line at all; the given one if there are none. */
function lastBeforeBare(lineBeyond: LineBeyond, scores: Float32Array, from: number, inward: number): number {
  let cell = from;
  while (!lineBeyond(cell).isClear) {
    // Without any line the search runs on to where there are no cells.
    if (!(scores[cell] < SURELY_INSIDE)) return from;
    cell += inward;
  }
  const { strength } = lineBeyond(cell);
  for (let bare = from; bare !== cell; bare += inward)
    if (lineBeyond(bare).strength / strength >= NONE) return from;
  return cell;
}

/** The last of some columns or rows up to which lines go on, from a given one outwards. */
function lastLined(lineBeyond: LineBeyond, scores: Float32Array, from: number, outward: number): number {
  let last = from;
  let isUnsure = true;
  for (let cell = from + outward; scores[cell] !== undefined; cell += outward) {
    isUnsure &&= scores[cell] > UNSURE;
    const before = lineBeyond(last);
    const line = lineBeyond(cell);
    const likeness = before.isClear ? line.strength / before.strength : Number(isUnsure);
    // A grid has all of its lines; one without may still have a frame.
    if (line.isClear && likeness >= (isUnsure ? FOREIGN : UNLIKE)) last = cell;
    else if (before.isClear || !isUnsure) return last;
  }
  return last;
}

function lineFinder(light: Float32Array, { origin, pitch }: AxisCells, side: Side): LineBeyond {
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
  return (cell) => {
    const place = origin + (cell + side.end) * pitch;
    const slack = Math.max(1, SLACK * pitch);
    const strength = clearest(place - slack, place + slack);
    const [from, to] = BEYOND.map((share) => place - inward(side) * share * pitch);
    const isClear = Math.abs(strength) >= Math.max(FAINTEST, CLEAR * Math.abs(clearest(from, to)));
    return { strength, isClear };
  };
}

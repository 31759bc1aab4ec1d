import {
  type Axis,
  allOf,
  type Box,
  type Lattice,
  other,
  type PerAxis,
  SIDES,
  type Side,
  type Span,
  strides,
} from '../../geometry/axis.ts';
import { luma709 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';

/** A border is looked at beside the middle of each cell, away from those that cross it. */
const ALONG = [0.3, 0.7];
/** How far it may lie off its place, and how far from it the cells beside it are seen, in pitches. */
const SLACK = 0.08;
const BESIDE = 0.16;
/** A frame is darker than what lies beside it by so many levels of brightness; a sheet's own lines are paler. */
const DARK = 110;
/** As bright are black lines at most. */
const BLACK = 50;
/** Nearly all along its sides, and nearly nowhere beyond their ends. */
const ALL = 0.9;
const FEW = 0.05;
/** A smaller part of the box may be anything; so many cells tell how long a line is. */
const LONG = 0.3;
const ENOUGH = 16;

/**
 * The part of a box inside a thick frame. In a spreadsheet lines run on all around a chart, and notes or its key may stand
 * there; bold lines within a grid go on beyond the corners where they meet. Null where there is none.
 */
export function cutToFrame(image: PixelImage, lattice: Lattice, box: Box): Box | null {
  const borders = { X: bordersOf(image, lattice, 'X'), Y: bordersOf(image, lattice, 'Y') };
  const X = findSides(box, 'X', borders.X);
  const Y = findSides(box, 'Y', borders.Y);
  return X && Y && isFrame(box, { X, Y }, borders) ? { X, Y } : null;
}

/** How bright a border is, and the cells before and after it. */
interface Border {
  light: number;
  beside: readonly [before: number, after: number];
}

type Borders = (line: number, across: number) => Border;

const isLine = ({ light, beside }: Border): boolean => Math.min(...beside) - light >= DARK;

/** On dark beads the blackest line can't be told from none. */
const wouldShow = ({ beside }: Border): boolean => Math.min(...beside) >= DARK + BLACK;

/** The cells between the first and the last line that is dark along a good part of the box. */
function findSides(box: Box, axis: Axis, borderAt: Borders): Span | null {
  const all = allOf(box[other(axis)]);
  const across = all.filter((_, i) => i % Math.ceil(all.length / ENOUGH) === 0);
  const isLong = (line: number) =>
    across.filter((cell) => isLine(borderAt(line, cell))).length >= LONG * across.length;
  const [first, last] = box[axis];
  const lines = allOf([first, last + 1]).filter(isLong);
  return lines.length < 2 ? null : [lines[0], lines[lines.length - 1] - 1];
}

function isFrame(box: Box, frame: Box, borders: PerAxis<Borders>): boolean {
  // Beads inside may be as dark as the frame.
  const isSide = ({ axis, end }: Side): boolean => {
    const across = allOf(frame[other(axis)]);
    const dark = across.filter((cell) => {
      const { light, beside } = borders[axis](frame[axis][end] + end, cell);
      return beside[end] - light >= DARK;
    });
    return dark.length >= ALL * across.length;
  };
  // Where its sides would go on beyond its corners, as bold lines do.
  const beyond = SIDES.flatMap(({ axis, end }) =>
    allOf(box[other(axis)])
      .filter((cell) => cell < frame[other(axis)][0] || cell > frame[other(axis)][1])
      .map((cell) => borders[axis](frame[axis][end] + end, cell))
      .filter(wouldShow),
  );
  return beyond.length > 0 && beyond.filter(isLine).length <= FEW * beyond.length && SIDES.every(isSide);
}

function bordersOf({ rgb, w, h }: PixelImage, lattice: Lattice, axis: Axis): Borders {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const { pitch, origin } = lattice[axis];
  const cells = lattice[other(axis)];
  const slack = Math.max(1, Math.round(SLACK * pitch));
  const beside = slack + Math.max(2, Math.round(BESIDE * pitch));
  const within = (place: number, length: number) => Math.max(0, Math.min(length - 1, Math.round(place)));
  return (line, cell) => {
    const middle = Math.round(origin + line * pitch);
    const places = ALONG.map(
      (share) => within(cells.origin + (cell + share) * cells.pitch, acrossSize) * acrossStep,
    );
    const lightAt = (place: number) =>
      places.map((across) => luma709(rgb, 3 * (within(place, size) * step + across)));
    const darkest = lightAt(middle - slack);
    for (let at = middle - slack + 1; at <= middle + slack; at++)
      for (const [i, light] of lightAt(at).entries()) darkest[i] = Math.min(darkest[i], light);
    return {
      light: Math.max(...darkest),
      beside: [Math.min(...lightAt(middle - beside)), Math.min(...lightAt(middle + beside))],
    };
  };
}

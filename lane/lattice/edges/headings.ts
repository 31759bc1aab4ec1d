import { luma709 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';
import { type Axis, type Box, copyBox, inward, type Lattice, other, SIDES, strides } from '../axis.ts';

/** Headings are that many cells wide at most. */
const WIDEST = 3;
/** Shares of a cell at which lines are looked for, away from others that cross them and from numbers in its middle. */
const ALONG = [0.2, 0.8];
/** The same beyond an edge: a heading that is a part of a cell wider still reaches there. */
const BEYOND = [0.1, 0.25];
/** How far a line may lie off its place, and how far from it the paper beside it is seen, in pitches. */
const SLACK = 0.05;
const BESIDE = 0.1;
/** A fainter line is none, in levels of brightness. */
const FAINTEST = 5;
const NEARLY_ALL = 0.9;
const FEW = 0.1;

/** Whether a line, or the step from one colour to another, is seen at a place of an axis, so many cells along the other. */
type LineTest = (place: number, along: number) => boolean;

/**
 * Takes a spreadsheet's headings off a box. Their cells are wider than the grid's: lines run on into them from row to row,
 * but one is missing where a column should end.
 */
export function cutHeadings(image: PixelImage, lattice: Lattice, box: Box): Box {
  const tests = { X: lineTest(image, lattice, 'X'), Y: lineTest(image, lattice, 'Y') };
  const cut = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    const [first, last] = box[other(axis)];
    const cells = Array.from({ length: last - first + 1 }, (_, i) => first + i);
    const shareOf = (isSeen: (cell: number) => boolean) => cells.filter(isSeen).length / cells.length;
    /** The share of cells between which a column or row is parted from the one before it. */
    const borderAt = (place: number) =>
      shareOf((cell) => ALONG.every((share) => tests[axis](place, cell + share)));
    const runsOn = (place: number) =>
      shareOf((cell) => BEYOND.every((share) => tests[other(axis)](cell, place - share * inward(side)))) >=
      NEARLY_ALL;
    for (let depth = 0; depth < WIDEST; depth++) {
      const line = box[axis][end] + depth * inward(side);
      const outer = line + end;
      const isHeading = borderAt(outer) <= FEW && borderAt(outer + inward(side)) >= NEARLY_ALL;
      if (isHeading && runsOn(outer)) cut[axis][end] = line + inward(side);
    }
  }
  return cut;
}

function lineTest({ rgb, w, h }: PixelImage, lattice: Lattice, axis: Axis): LineTest {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const [cells, across] = [lattice[axis], lattice[other(axis)]];
  const slack = Math.max(1, Math.round(SLACK * cells.pitch));
  const reach = Math.max(2, Math.round(BESIDE * cells.pitch));
  return (place, along) => {
    const middle = Math.round(cells.origin + place * cells.pitch);
    const beside = Math.round(across.origin + along * across.pitch);
    const [from, to] = [middle - slack, middle + slack];
    // Whatever the picture's edge cuts off may have been there.
    if (from < reach || to + reach >= size || beside < 0 || beside >= acrossSize) return true;
    const light = (at: number) => luma709(rgb, 3 * (at * step + beside * acrossStep));
    for (let at = from; at <= to; at++) {
      const [before, after] = [light(at - reach), light(at + reach)];
      if (Math.max(Math.abs(light(at) - (before + after) / 2), Math.abs(after - before)) >= FAINTEST)
        return true;
    }
    return false;
  };
}

import {
  type Axis,
  allOf,
  type Box,
  copyBox,
  inward,
  type Lattice,
  other,
  SIDES,
  strides,
} from '../../geometry/axis.ts';
import { luma709 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';

/** Headings are that many cells wide at most. */
const WIDEST = 3;
/** Shares of a cell at which lines are looked for, away from others that cross them and from numbers in its middle. */
const ALONG = [0.2, 0.8];
/** The same beyond an edge: a heading that is a part of a cell wider still reaches there. */
const BEYOND = [0.1, 0.25];
/** How far a line may lie off its place, and how far from it the paper beside it is seen, in pitches. */
const SLACK = 0.05;
const BESIDE = 0.1;
/** A fainter line is none, and only a stronger one can't be missed, in levels of brightness. */
const FAINTEST = 5;
const CLEAR = 12;
const NEARLY_ALL = 0.9;
const FEW = 0.1;

/** How clearly a line, or a step from one colour to another, is seen at a place of an axis, so many cells along the other. */
type LineFinder = (place: number, along: number) => number;

/**
 * Takes a spreadsheet's headings off a box. Their cells are wider than the grid's: lines run on into them from row to row,
 * but one is missing where a column should end.
 */
export function cutHeadings(image: PixelImage, lattice: Lattice, box: Box): Box {
  const strengths = { X: lineFinder(image, lattice, 'X'), Y: lineFinder(image, lattice, 'Y') };
  const cut = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    const cells = allOf(box[other(axis)]);
    const shareOf = (isSeen: (cell: number) => boolean) => cells.filter(isSeen).length / cells.length;
    /** The share of cells with a border at a place. */
    const borderAt = (place: number, least: number) =>
      shareOf((cell) => ALONG.every((share) => strengths[axis](place, cell + share) >= least));
    const runsOn = (place: number) =>
      shareOf((cell) =>
        BEYOND.every((share) => strengths[other(axis)](cell, place - share * inward(side)) >= FAINTEST),
      ) >= NEARLY_ALL;
    const edge = box[axis][end] + end;
    const isOpen = (place: number) => borderAt(place, FAINTEST) <= FEW && runsOn(place);
    // The heading's own outer border may lie on the lattice, too.
    let place = isOpen(edge) ? edge : edge + inward(side);
    while (Math.abs(place - edge) < WIDEST && isOpen(place)) place += inward(side);
    const isHeading = isOpen(place - inward(side)) && borderAt(place, CLEAR) >= NEARLY_ALL;
    if (isHeading) cut[axis][end] = place - end;
  }
  return cut;
}

function lineFinder({ rgb, w, h }: PixelImage, lattice: Lattice, axis: Axis): LineFinder {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const [cells, across] = [lattice[axis], lattice[other(axis)]];
  const slack = Math.max(1, Math.round(SLACK * cells.pitch));
  const reach = Math.max(2, Math.round(BESIDE * cells.pitch));
  return (place, along) => {
    const middle = Math.round(cells.origin + place * cells.pitch);
    const beside = Math.round(across.origin + along * across.pitch);
    const [from, to] = [middle - slack, middle + slack];
    // Whatever the picture's edge cuts off may have been there.
    if (from < reach || to + reach >= size || beside < 0 || beside >= acrossSize) return CLEAR;
    const light = (at: number) => luma709(rgb, 3 * (at * step + beside * acrossStep));
    let strongest = 0;
    for (let at = from; at <= to; at++) {
      const [before, after] = [light(at - reach), light(at + reach)];
      strongest = Math.max(strongest, Math.abs(light(at) - (before + after) / 2), Math.abs(after - before));
    }
    return strongest;
  };
}

import { cropCell } from '../cells/crop.ts';
import { cellMedian, middleColour } from '../cells/patch.ts';
import { samplePrinted } from '../cells/sample.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { PixelImage } from '../image/types.ts';
import { type Box, copyBox, inward, type Lattice, other, SIDES, type Side } from './axis.ts';
import { isPlainCell } from './borders.ts';
import { geometryOf } from './geometry.ts';
import { codeShare } from './printed-codes.ts';

/** Only where nearly all of the inside can be read does unreadable print tell that something isn't the chart's. */
const READABLE = 0.8;
const BEADS = 0.4;
/** Fewer printed cells could be beads that are hard to read. */
const FEWEST = 4;
/** Marked empty cells fill their line; beside a key the page is bare. */
const BARE = 0.25;
const SAME_PAPER = 12;
/** A key's blocks are never so many cells long. */
const SIDE_BY_SIDE = 8;

/**
 * Where no lines tell how far a chart reaches, its beads do: takes off the outer lines of a box that hold bare paper or
 * print beside the chart, such as its key.
 */
export async function endAtBeads(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  box: Box,
): Promise<Box> {
  const loc = geometryOf(lattice);
  const cut = (column: number, row: number) => cropCell(image, loc, row * loc.cols + column);
  const paper = paperAround(image, lattice, box, cut);
  if (!paper) return box;
  const width = box.X[1] - box.X[0] + 1;
  const inside = samplePrinted(width * (box.Y[1] - box.Y[0] + 1), (i) =>
    cut(box.X[0] + (i % width), box.Y[0] + Math.floor(i / width)),
  );
  if (inside.length < FEWEST || (await codeShare(model, inside)) < READABLE) return box;

  const kept = copyBox(box);
  const isForeign = async (side: Side, line: number): Promise<boolean | null> => {
    const { axis } = side;
    const [from, to] = kept[other(axis)];
    const places = Array.from({ length: to - from + 1 }, (_, i) =>
      axis === 'X' ? [line, from + i] : [from + i, line],
    );
    const marked = places.filter(
      ([column, row]) =>
        !isPlainCell(image, lattice, column, row) ||
        colourDistance(cellMedian(cut(column, row)), paper) > SAME_PAPER,
    );
    if (!marked.length) return true;
    if (
      (await codeShare(
        model,
        marked.map(([column, row]) => cut(column, row)),
      )) >= BEADS
    )
      return false;
    if (goesOnInside(places, side)) return false;
    return marked.length >= FEWEST && places.length - marked.length >= BARE * places.length ? true : null;
  };
  /** A figure's colours go on from line to line over many cells, also where its codes are hard to read. */
  function goesOnInside(places: readonly number[][], side: Side): boolean {
    const [dx, dy] = side.axis === 'X' ? [inward(side), 0] : [0, inward(side)];
    let run = 0;
    return places.some(([column, row]) => {
      const colour = cellMedian(cut(column, row));
      const isAlike = colourDistance(colour, cellMedian(cut(column + dx, row + dy))) < SAME_PAPER;
      run = isAlike && colourDistance(colour, paper as Rgb) > SAME_PAPER ? run + 1 : 0;
      return run >= SIDE_BY_SIDE;
    });
  }
  for (const side of SIDES) {
    const { axis, end } = side;
    const [first, last] = box[axis];
    for (let line = box[axis][end]; line >= first && line <= last; line += inward(side)) {
      const foreign = await isForeign(side, line);
      if (foreign === false) break;
      if (foreign) kept[axis][end] = line + inward(side);
    }
  }
  return SIDES.every(({ axis }) => kept[axis][0] < kept[axis][1]) ? kept : box;
}

/** The colour of the page right around a box; null where there is too little of it. */
function paperAround(
  image: PixelImage,
  lattice: Lattice,
  { X, Y }: Box,
  cut: (column: number, row: number) => Uint8Array,
): Rgb | null {
  const colours: Rgb[] = [];
  for (let row = Math.max(0, Y[0] - 1); row <= Math.min(lattice.Y.count - 1, Y[1] + 1); row++) {
    const isBeside = row < Y[0] || row > Y[1];
    for (const column of isBeside ? range(X[0], X[1]) : [X[0] - 1, X[1] + 1]) {
      if (column < 0 || column >= lattice.X.count || !isPlainCell(image, lattice, column, row)) continue;
      colours.push(cellMedian(cut(column, row)));
    }
  }
  return colours.length < FEWEST ? null : middleColour(colours);
}

const range = (first: number, last: number): number[] =>
  Array.from({ length: last - first + 1 }, (_, i) => first + i);

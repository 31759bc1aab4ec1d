import { cropPlace, isBlank } from '../../cells/crop.ts';
import { areOneColour, cellMedian, isOneColour, middleColour } from '../../cells/patch.ts';
import { samplePrinted } from '../../cells/sample.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import type { ModelSession } from '../../core/sessions.ts';
import {
  allOf,
  type Box,
  cellsOf,
  copyBox,
  inward,
  type Lattice,
  lineIn,
  other,
  type Place,
  placeIn,
  SIDES,
  type Side,
  type Span,
  spanLength,
} from '../../geometry/axis.ts';
import { geometryOf } from '../../geometry/lattice.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { isPlainCell } from '../borders.ts';
import { endWithLines } from './empty-lines.ts';
import { codeShare } from './printed-codes.ts';
import { isEmptyLine } from './running-lines.ts';

/** Only where nearly all of the inside can be read does unreadable print tell that something isn't the chart's. */
const READABLE = 0.8;
const BEADS = 0.4;
/** Fewer printed cells could be beads that are hard to read. */
const FEWEST = 4;
/** Marked empty cells fill their line; beside a key the page is bare. */
const BARE = 0.25;
/** A photographed sheet is nowhere as bright as elsewhere, but differs by less. */
const OTHER_GROUND = 18;
/** More lines of bare paper are the chart's own empty ones, unless the sheet ends there, or lines that run inside do. */
const MARGIN = 2;
/** So many cells show a large chart's empty ones, too. */
const LOOKS = 800;
/** Lines of cells that rulers beside a chart may fill. */
const RULERS = 2;
/** A key's blocks are never so many cells long. */
const SIDE_BY_SIDE = 8;

/** The cells of a picture's lattice, and what is known of the chart among them. */
interface Page {
  cut(place: Place): CellPatch;
  isPlain(place: Place): boolean;
  /** The colour of the page around it. */
  paper: Rgb;
  /** Its codes are legible. */
  isReadable: boolean;
  /** The chart's empty cells look different from the paper. */
  hasOwnGround: boolean;
}

/**
 * Where no lines tell how far a chart reaches, its beads do: takes off the outer lines of a box that hold bare paper or
 * print beside the chart, such as its key. Many lines of paper stay as the chart's own empty ones if the boundary model saw
 * them: that for single lines can't tell.
 */
export async function endAtBeads(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  box: Box,
  isModelled = true,
): Promise<Box> {
  const page = await lookAround(model, image, lattice, box);
  if (!page) return box;
  const kept = copyBox(box);
  const beads = copyBox(box);
  const bare: Side[] = [];
  for (const side of SIDES) {
    const { axis, end } = side;
    if (isEmptyLine(image, lattice, lineIn(kept, axis, box[axis][end]))) continue;
    const isSheetsEnd = endsWithPaper(page, lattice[axis].count, box[axis], kept[other(axis)], side);
    const found = await findEnd(model, page, box[axis], kept[other(axis)], side);
    kept[axis][end] = found.edge;
    beads[axis][end] = found.beads;
    if (isModelled && found.isBare && !isSheetsEnd) bare.push(side);
  }
  // A picture whose beads fill it has no empty cells beside them either.
  const ended = holdsPaper(beads, page) ? withBareLines(image, lattice, kept, box, bare) : beads;
  return SIDES.every(({ axis }) => ended[axis][0] < ended[axis][1]) ? ended : box;
}

/** Gives a box back what a larger one has on some sides, unless lines that run between its own empty cells end there. */
function withBareLines(image: PixelImage, lattice: Lattice, box: Box, larger: Box, sides: Side[]): Box {
  const whole = copyBox(box);
  for (const { axis, end } of sides) {
    const outer = copyBox(whole);
    outer[axis] = end ? [whole[axis][1] + 1, larger[axis][1]] : [larger[axis][0], whole[axis][0] - 1];
    if (!endWithLines(image, lattice, whole, outer)) whole[axis][end] = larger[axis][end];
  }
  return whole;
}

/** Null where there is too little paper around a box, or too little print in it, to tell one from the other. */
async function lookAround(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  box: Box,
): Promise<Page | null> {
  const loc = geometryOf(lattice);
  const cut = (place: Place) => cropPlace(image, loc, ...place);
  const isPlain = (place: Place) => isPlainCell(image, lattice, ...place);
  // A sheet's margin may be narrower than a cell; then some of it was taken into the box.
  const paper =
    paperAlong(lattice, box, 1, { cut, isPlain }) ?? paperAlong(lattice, box, 0, { cut, isPlain });
  if (!paper) return null;
  const inside = samplePrinted(spanLength(box.X), spanLength(box.Y), (i) => cut(placeIn(box, i)));
  if (inside.length < FEWEST) return null;
  const isReadable = (await codeShare(model, inside)) >= READABLE;
  return { cut, isPlain, paper, isReadable, hasOwnGround: isReadable && showsOwnGround(box, cut, paper) };
}

/** Whether there are empty cells of a colour that the paper around the chart hasn't: then bare paper is none of its cells. */
function showsOwnGround(box: Box, cut: Page['cut'], paper: Rgb): boolean {
  const empty = someOf(box).flatMap((place) => {
    const cell = cut(place);
    const colour = cellMedian(cell);
    return isBlank(cell, colour) && colourDistance(colour, paper) > OTHER_GROUND ? [colour] : [];
  });
  return empty.length >= FEWEST && areOneColour(empty);
}

/** Whether bare paper shows between a chart's beads. */
const holdsPaper = (box: Box, { cut, isPlain, paper }: Page): boolean =>
  someOf(box).some((place) => isPlain(place) && isOneColour(cellMedian(cut(place)), paper));

/** Cells spread over a box. */
function someOf({ X, Y }: Box): Place[] {
  const step = Math.ceil(Math.sqrt((spanLength(X) * spanLength(Y)) / LOOKS));
  const places: Place[] = [];
  for (let row = Y[0]; row <= Y[1]; row += step) {
    for (let column = X[0]; column <= X[1]; column += step) places.push([column, row]);
  }
  return places;
}

/** Whether a box reaches to where its paper ends, as a sheet does on a table: beyond rulers the paper goes on. */
function endsWithPaper({ cut, paper }: Page, count: number, span: Span, across: Span, side: Side): boolean {
  const beyond = span[side.end] - (RULERS + 1) * inward(side);
  if (beyond < 0 || beyond >= count) return false;
  const places = cellsOf({ axis: side.axis, line: beyond, across });
  const isPaper = (place: Place) => isOneColour(cellMedian(cut(place)), paper);
  return places.filter(isPaper).length < places.length / 2;
}

/**
 * The outermost line that may be the chart's on a span's side, and whether beyond it lie more empty lines than a margin has.
 * Lines with a little print on bare paper are none of a picture's whose beads fill it.
 */
async function findEnd(
  model: ModelSession,
  page: Page,
  span: Span,
  across: Span,
  side: Side,
): Promise<{ edge: number; beads: number; isBare: boolean }> {
  let edge = span[side.end];
  let beads = edge;
  let bare = 0;
  let foreign = 0;
  for (let line = edge; line >= span[0] && line <= span[1]; line += inward(side)) {
    const holds = await judgeLine(model, page, cellsOf({ axis: side.axis, line, across }), side);
    if (holds === 'beads') break;
    if (holds === 'too little to tell') continue;
    beads = line + inward(side);
    if (holds === 'a little print') continue;
    edge = beads;
    if (holds === 'bare paper') bare++;
    else foreign++;
  }
  return { edge, beads, isBare: !page.hasOwnGround && !foreign && bare > MARGIN };
}

/** What an outer line of cells holds. */
async function judgeLine(
  model: ModelSession,
  page: Page,
  places: readonly Place[],
  side: Side,
): Promise<'beads' | 'bare paper' | 'print beside the chart' | 'a little print' | 'too little to tell'> {
  const { cut, isPlain, paper, isReadable, hasOwnGround } = page;
  const marked = places.filter((place) => !isPlain(place) || !isOneColour(cellMedian(cut(place)), paper));
  if (!marked.length) return 'bare paper';
  if (!isReadable) return 'beads';
  // Beside a page on a screen lies ground of another colour, but beads have codes.
  if (places.every(isPlain)) return 'bare paper';
  if ((await codeShare(model, marked.map(cut))) >= BEADS || goesOnInside(page, places, side)) return 'beads';
  if (places.length - marked.length < BARE * places.length) return 'too little to tell';
  return marked.length >= FEWEST || hasOwnGround ? 'print beside the chart' : 'a little print';
}

/** A figure's colours go on from line to line over many cells, also where its codes are hard to read. */
function goesOnInside({ cut, paper }: Page, places: readonly Place[], side: Side): boolean {
  const [dx, dy] = side.axis === 'X' ? [inward(side), 0] : [0, inward(side)];
  let run = 0;
  return places.some(([column, row]) => {
    const colour = cellMedian(cut([column, row]));
    const isAlike = isOneColour(colour, cellMedian(cut([column + dx, row + dy])));
    run = isAlike && !isOneColour(colour, paper) ? run + 1 : 0;
    return run >= SIDE_BY_SIDE;
  });
}

/** The colour of the page along a box's edge, so many cells outside it; null where there is too little of it. */
function paperAlong(
  { X: columns, Y: rows }: Lattice,
  { X, Y }: Box,
  outside: 0 | 1,
  { cut, isPlain }: Pick<Page, 'cut' | 'isPlain'>,
): Rgb | null {
  const colours: Rgb[] = [];
  const [top, bottom] = [Y[0] - outside, Y[1] + outside];
  for (const row of allOf([Math.max(0, top), Math.min(rows.count - 1, bottom)])) {
    const isEnd = row === top || row === bottom;
    for (const column of isEnd ? allOf(X) : [X[0] - outside, X[1] + outside]) {
      if (column < 0 || column >= columns.count || !isPlain([column, row])) continue;
      colours.push(cellMedian(cut([column, row])));
    }
  }
  return colours.length < FEWEST ? null : middleColour(colours);
}

/*
 * Chooses how the numbered rulers beside a grid look, and draws them. All chance lies in
 * chooseRulerStyle; drawing depends only on the look and the style, so the sides of one chart
 * match. drawRulers works out a box for each side that the look asks for, and drawRuler paints it
 * in layers: fill, stripes, then separators and numbers. Rulers inside the grid's frame get the
 * grid's lines last, on top of their fill.
 */
import type { SKRSContext2D } from '@napi-rs/canvas';
import type { Rgb } from '../../lane/colour/lab.ts';
import { edge } from './cells.ts';
import { BEADS, css, grey, lumaOf, mix, WHITE } from './colours.ts';
import { cssFont } from './fonts.ts';
import type { Look } from './look.ts';
import type { Random } from './random.ts';

export interface RulerStyle {
  /** How far a ruler reaches from the grid, in pixels. */
  depth: number;
  fill: Rgb;
  ink: Rgb;
  /**
   * Null leaves out the lines between the ruler's cells.
   */
  separators: Rgb | null;
  /** Every how many cells a number stands. */
  every: number;
  /**
   * 'up' counts from 1, 'down' ends at 1, and the third way puts last digits next to the grid and
   * full tens further out.
   */
  numbers: 'up' | 'down' | 'last digits, tens outside';
  /** Behind every second five cells. */
  stripes: Rgb | null;
  fontSize: number;
}

export function chooseRulerStyle(random: Random, look: Look): RulerStyle {
  const base = random.weighted({ paper: 50, tint: 25, dark: 13, grey: 12 });
  const colour = random.pick(BEADS).colour;
  // All four fills are worked out before one is taken, so the grey's random number is used up
  // whatever the base is.
  const fill = {
    paper: look.paper,
    tint: mix(WHITE, colour, 0.25),
    dark: mix(colour, [0, 0, 0], 0.5),
    grey: grey(random.whole(205, 245)),
  }[base];
  // Four times in six each cell has its number.
  const every = random.pick([1, 1, 1, 1, 5, 10]);
  // Dark ink on a light fill and nearly white ink on a dark one keep the numbers legible.
  const ink = lumaOf(fill) > 128 ? grey(random.whole(0, 120)) : grey(250);
  // Such a ruler is exactly one cell deep, because drawRulerLines carries the grid's lines on
  // through it in steps of one pitch.
  if (look.rulersInside) {
    const fontSize = look.pitch * random.between(0.36, 0.5);
    return {
      depth: look.pitch,
      fill,
      ink,
      separators: null,
      every: 1,
      numbers: 'up',
      stripes: null,
      fontSize,
    };
  }
  const numbers = random.weighted({ up: 90, down: 5, 'last digits, tens outside': 5 });
  const shown = random.chance(0.65) ? look.pitch : look.pitch * random.between(0.7, 1.6);
  // Last digits and tens stand in two rows, so that kind takes two cells of depth.
  return {
    depth: Math.round(numbers === 'last digits, tens outside' ? 2 * look.pitch : shown),
    fill,
    ink,
    separators: random.chance(0.5) ? mix(fill, [0, 0, 0], 0.3) : null,
    every: numbers === 'up' ? every : 1,
    numbers,
    stripes: random.chance(0.08) ? mix(fill, ink, 0.2) : null,
    fontSize: look.pitch * (every > 1 ? 0.6 : 0.48) * random.between(0.75, 1.05),
  };
}

/** Cell numbers along the sides of the grid that starts at x0, y0. */
export function drawRulers(ctx: SKRSContext2D, look: Look, style: RulerStyle, x0: number, y0: number): void {
  const { cols, rows, pitch, rulers } = look;
  // The right and lower rulers start one pixel after the grid's last edge and leave that edge's
  // own pixel free.
  const right = edge(x0, cols, pitch) + 1;
  const bottom = edge(y0, rows, pitch) + 1;
  const { depth } = style;
  const draw = (ruler: Ruler) => drawRuler(ctx, look, style, ruler);
  if (rulers.left) draw({ x: x0 - depth, y: y0, cells: rows, across: false, isBefore: true });
  if (rulers.right) draw({ x: right, y: y0, cells: rows, across: false, isBefore: false });
  if (rulers.top) draw({ x: x0, y: y0 - depth, cells: cols, across: true, isBefore: true });
  if (rulers.bottom) draw({ x: x0, y: bottom, cells: cols, across: true, isBefore: false });
  // Has to come after the rulers, whose fill would cover the lines.
  if (look.rulersInside && look.lines) drawRulerLines(ctx, look, look.lines, x0, y0);
}

/** Goes on with the grid's lines through its rulers, up to a frame around all of it. */
function drawRulerLines(
  ctx: SKRSContext2D,
  { cols, rows, pitch, rulers }: Look,
  lines: NonNullable<Look['lines']>,
  x0: number,
  y0: number,
): void {
  // A ruler counts as one more cell outside the grid: 20 columns with rulers on both sides run
  // from -1 to 21, without them from 0 to 20.
  const before = (on: boolean) => (on ? -1 : 0);
  const [left, right] = [before(rulers.left), cols - before(rulers.right)];
  const [top, bottom] = [before(rulers.top), rows - before(rulers.bottom)];
  const x = (column: number) => edge(x0, column, pitch) - Math.floor(lines.width / 2);
  const y = (row: number) => edge(y0, row, pitch) - Math.floor(lines.width / 2);
  ctx.fillStyle = css(lines.colour);
  for (let column = left; column <= right; column++) {
    const isFrame = column === left || column === right;
    // Without a ruler above, `top` is 0 and this height is 0 too, so nothing is drawn.
    if (rulers.top || isFrame) ctx.fillRect(x(column), y(top), lines.width, y(0) - y(top));
    if (rulers.bottom || isFrame) ctx.fillRect(x(column), y(rows), lines.width, y(bottom) - y(rows));
    // Across the grid itself only the outermost lines are drawn here.
    if (isFrame) ctx.fillRect(x(column), y(0), lines.width, y(rows) - y(0));
  }
  for (let row = top; row <= bottom; row++) {
    const isFrame = row === top || row === bottom;
    if (rulers.left || isFrame) ctx.fillRect(x(left), y(row), x(0) - x(left), lines.width);
    // With lines one pixel wide, the extra pixel closes the frame's lower right corner, just below
    // where the column's line ends.
    if (rulers.right || isFrame) ctx.fillRect(x(cols), y(row), x(right) - x(cols) + 1, lines.width);
    if (isFrame) ctx.fillRect(x(0), y(row), x(cols) - x(0), lines.width);
  }
}

/**
 * One side's ruler: x and y are its upper left corner, and `cells` counts columns if it runs
 * across, otherwise rows.
 */
interface Ruler {
  x: number;
  y: number;
  cells: number;
  across: boolean;
  /** It stands above the grid or at its left. */
  isBefore: boolean;
}

function drawRuler(
  ctx: SKRSContext2D,
  { pitch, face, paper }: Look,
  style: RulerStyle,
  { x, y, cells, across, isBefore }: Ruler,
): void {
  const start = across ? x : y;
  const length = edge(start, cells, pitch) - start;
  /** A rectangle given along and across the ruler. */
  const fill = (from: number, size: number, colour: Rgb) => {
    ctx.fillStyle = css(colour);
    if (across) ctx.fillRect(from, y, size, style.depth);
    else ctx.fillRect(x, from, style.depth, size);
  };
  // Compares the arrays themselves, not their numbers: the 'paper' base hands on `look.paper`
  // itself and so needs no painting.
  if (style.fill !== paper) fill(start, length, style.fill);
  // Stripes cover cells 6 to 10, 16 to 20 and so on. With 28 cells the last one is cut off after
  // cell 28.
  for (let cell = 5; style.stripes && cell < cells; cell += 10) {
    const from = edge(start, cell, pitch);
    fill(from, edge(start, Math.min(cells, cell + 5), pitch) - from, style.stripes);
  }
  ctx.font = cssFont(face, style.fontSize);
  ctx.textAlign = 'center';
  // Text is placed by its baseline, so moving it down by half a digit's height centres it on the
  // given point.
  const middle = ctx.measureText('8').actualBoundingBoxAscent / 2;
  // Goes one past the last cell, so that the far edge gets a separator as well, but no number.
  for (let cell = 0; cell <= cells; cell++) {
    const from = edge(start, cell, pitch);
    if (style.separators) fill(from, 1, style.separators);
    // The first cell keeps its number whatever `every` is: with 5 the ruler reads 1, 5, 10, 15.
    if (cell === cells || ((cell + 1) % style.every && cell > 0)) continue;
    // Set anew for each cell, since drawing a separator changes the fill colour.
    ctx.fillStyle = css(style.ink);
    const centre = from + pitch / 2;
    /** `depth` is a share of the ruler's. */
    const write = (text: string, depth: number) => {
      if (across) ctx.fillText(text, centre, y + style.depth * depth + middle);
      else ctx.fillText(text, x + style.depth * depth, centre + middle);
    };
    const number = cell + 1;
    if (style.numbers !== 'last digits, tens outside') {
      // Counting down over 20 cells, the first shows 20 and the last 1.
      write(String(style.numbers === 'up' ? number : cells - cell), 0.5);
      continue;
    }
    // A ruler before the grid has its inner side at full depth, one after it at 0. Either way cell
    // 20 shows 0 next to the grid and 20 outside.
    write(String(number % 10), isBefore ? 0.75 : 0.25);
    if (number % 10 === 0) write(String(number), isBefore ? 0.25 : 0.75);
  }
}

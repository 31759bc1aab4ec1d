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
  separators: Rgb | null;
  /** Every how many cells a number stands. */
  every: number;
  fontSize: number;
}

export function chooseRulerStyle(random: Random, look: Look): RulerStyle {
  const base = random.weighted({ paper: 50, tint: 25, dark: 13, grey: 12 });
  const colour = random.pick(BEADS).colour;
  const fill = {
    paper: look.paper,
    tint: mix(WHITE, colour, 0.25),
    dark: mix(colour, [0, 0, 0], 0.5),
    grey: grey(random.whole(205, 245)),
  }[base];
  const every = random.pick([1, 1, 1, 1, 5, 10]);
  return {
    depth: Math.round(random.chance(0.65) ? look.pitch : look.pitch * random.between(0.7, 1.6)),
    fill,
    ink: lumaOf(fill) > 128 ? grey(random.whole(0, 120)) : grey(250),
    separators: random.chance(0.5) ? mix(fill, [0, 0, 0], 0.3) : null,
    every,
    fontSize: look.pitch * (every > 1 ? 0.6 : 0.48) * random.between(0.75, 1.05),
  };
}

/** Cell numbers along the sides of the grid that starts at x0, y0. */
export function drawRulers(ctx: SKRSContext2D, look: Look, style: RulerStyle, x0: number, y0: number): void {
  const { cols, rows, pitch, rulers } = look;
  const right = edge(x0, cols, pitch) + 1;
  const bottom = edge(y0, rows, pitch) + 1;
  if (rulers.left) drawRuler(ctx, look, style, x0 - style.depth, y0, rows, false);
  if (rulers.right) drawRuler(ctx, look, style, right, y0, rows, false);
  if (rulers.top) drawRuler(ctx, look, style, x0, y0 - style.depth, cols, true);
  if (rulers.bottom) drawRuler(ctx, look, style, x0, bottom, cols, true);
}

function drawRuler(
  ctx: SKRSContext2D,
  { pitch, face, paper }: Look,
  style: RulerStyle,
  x: number,
  y: number,
  cells: number,
  across: boolean,
): void {
  const start = across ? x : y;
  const length = edge(start, cells, pitch) - start;
  /** A rectangle given along and across the ruler. */
  const fill = (from: number, size: number, colour: Rgb) => {
    ctx.fillStyle = css(colour);
    if (across) ctx.fillRect(from, y, size, style.depth);
    else ctx.fillRect(x, from, style.depth, size);
  };
  if (style.fill !== paper) fill(start, length, style.fill);
  ctx.font = cssFont(face, style.fontSize);
  ctx.textAlign = 'center';
  const middle = ctx.measureText('8').actualBoundingBoxAscent / 2;
  for (let cell = 0; cell <= cells; cell++) {
    const from = edge(start, cell, pitch);
    if (style.separators) fill(from, 1, style.separators);
    if (cell === cells || ((cell + 1) % style.every && cell > 0)) continue;
    ctx.fillStyle = css(style.ink);
    const centre = from + pitch / 2;
    const number = String(cell + 1);
    if (across) ctx.fillText(number, centre, y + style.depth / 2 + middle);
    else ctx.fillText(number, x + style.depth / 2, centre + middle);
  }
}

import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas';
import type { PixelBox } from '../../lane/image/pixel-box.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import { BEADS, BLACK, css, grey, lumaOf, mix, WHITE } from './colours.ts';
import { cssFont, type Face } from './fonts.ts';
import { blur, pixelsOf, recompress, resize } from './pixels.ts';
import type { Random } from './random.ts';

export interface PrintedLine {
  picture: PixelImage;
  /** What a reader cuts. */
  box: PixelBox;
  /** Where each character begins, and where the last one ends. */
  places: number[];
}

/** One line of print as a legend shows it, as small and as worn as such lines get. */
export function printLine(random: Random, face: Face, text: string): PrintedLine {
  const { picture: drawn, box, places } = drawLine(random, face, text);
  // Smaller print than this can't be read by people either.
  const smallest = 7.5 / (box.y1 - box.y0);
  const scale = random.chance(0.3) ? 1 : Math.max(smallest, random.size(0.45, 2));
  let picture = drawn;
  if (scale !== 1) {
    const smoothing = random.pick(['low', 'medium', 'high'] as const);
    picture = resize(picture, Math.round(drawn.w * scale), Math.round(drawn.h * scale), smoothing);
  }
  if (random.chance(0.25)) picture = blur(picture, random.between(0.3, 0.8));
  if (random.chance(0.7)) picture = recompress(picture, random.between(55, 95));
  const cut = {
    x0: Math.floor(box.x0 * scale),
    x1: Math.ceil(box.x1 * scale),
    y0: Math.floor(box.y0 * scale),
    y1: Math.ceil(box.y1 * scale),
  };
  return { picture, box: cut, places: places.map((x) => x * scale) };
}

/** One line on its colour, between whatever else a legend prints near it, and the box that a reader cuts. */
function drawLine(random: Random, face: Face, text: string) {
  // Small print is where readers go wrong.
  const size = random.chance(0.5) ? random.size(8, 14) : random.size(11, 44);
  const colour = random.chance(0.35) ? mix(WHITE, grey(200), random.share() ** 3) : random.pick(BEADS).colour;
  const dark = lumaOf(colour) >= random.between(100, 165);
  const ink = mix(colour, dark ? BLACK : WHITE, random.chance(0.7) ? 1 : random.between(0.55, 1));
  const measure = createCanvas(1, 1).getContext('2d');
  measure.font = cssFont(face, size);
  const width = Math.max(size, measure.measureText(text).width);
  const { actualBoundingBoxAscent: ascent } = measure.measureText('H8');

  const left = size * 1.5 + random.share();
  const top = size * 1.2 + random.share();
  const ctx = createCanvas(Math.ceil(width + 3 * size), Math.ceil(ascent + 2.4 * size)).getContext('2d');
  ctx.fillStyle = css(colour);
  ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
  const room = { above: random.between(0.02, 0.5) * ascent, beside: random.between(0.05, 0.9) * ascent };
  drawSurroundings(random, ctx, { left, top, width, ascent }, room);
  ctx.fillStyle = css(ink);
  ctx.font = cssFont(face, size);
  ctx.fillText(text, left, top + ascent);
  const box = {
    x0: left - room.beside * random.between(0.2, 1),
    x1: left + width + room.beside * random.between(0.2, 1),
    y0: top - room.above * random.between(0.1, 1),
    y1: top + ascent + room.above * random.between(0.1, 1),
  };
  const ends = [...text].map((_, i) => left + ctx.measureText(text.slice(0, i + 1)).width);
  return { picture: pixelsOf(ctx), box, places: [left, ...ends] };
}

/** Rules, frames, the paper beside a block, or the next line: none of it is to be read. */
function drawSurroundings(
  random: Random,
  ctx: SKRSContext2D,
  line: { left: number; top: number; width: number; ascent: number },
  room: { above: number; beside: number },
): void {
  const { width: w, height: h } = ctx.canvas;
  ctx.fillStyle = css(random.chance(0.5) ? WHITE : grey(random.whole(0, 255)));
  const thick = random.chance(0.5) ? random.between(1, 3) : w;
  const under = line.top + line.ascent + room.above * random.between(0.5, 1.3) + 1;
  const after = line.left + line.width + room.beside * random.between(0.5, 1.3) + 1;
  if (random.chance(0.25)) ctx.fillRect(0, under, w, thick);
  if (random.chance(0.15))
    ctx.fillRect(0, line.top - room.above * random.between(0.5, 1.3) - 1 - thick, w, thick);
  if (random.chance(0.2)) ctx.fillRect(after, 0, thick, h);
  if (random.chance(0.2))
    ctx.fillRect(line.left - room.beside * random.between(0.5, 1.3) - 1 - thick, 0, thick, h);
}

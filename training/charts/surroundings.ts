/*
 * Draws what surrounds a chart onto its canvas: the bars of a phone screen, ornaments in the
 * corners and watermark words. The functions paint straight into the context they are given, so
 * the order of the calls decides what covers what. The random source picks colours, words and
 * places, while sizes follow from the canvas or from a length that the caller passes.
 * drawOrnaments calls drawPixelPicture for one of its corners; only drawWatermark puts the
 * context's settings back afterwards.
 */
import type { SKRSContext2D } from '@napi-rs/canvas';
import type { Rgb } from '../../lane/colour/lab.ts';
import { BEADS, css, grey, lumaOf } from './colours.ts';
import { cssFont } from './fonts.ts';
import type { Look } from './look.ts';
import type { Random } from './random.ts';

/** A phone's status bar above the chart and an app's buttons below it. */
export function drawScreen(random: Random, ctx: SKRSContext2D, look: Look, bar: number): void {
  const { width, height } = ctx.canvas;
  if (random.chance(0.6)) {
    ctx.fillStyle = css(random.chance(0.5) ? random.pick(BEADS).colour : grey(246));
    ctx.fillRect(0, 0, width, bar);
  }
  // Everything in both bars scales with `bar`: at 100 pixels the font size is 35. The font set
  // from it also serves the button labels.
  const size = bar * 0.35;
  ctx.font = cssFont(look.face, size);
  ctx.fillStyle = css(look.text);
  ctx.textAlign = 'left';
  // Minutes start at 10, so they need no leading zero.
  ctx.fillText(`${random.whole(0, 23)}:${random.whole(10, 59)}`, bar * 0.5, bar * 0.6);
  ctx.fillRect(width - bar * 1.2, bar * 0.35, bar * 0.7, bar * 0.3);

  const top = height - bar;
  ctx.fillStyle = css(grey(215));
  ctx.fillRect(0, top, width, 1);
  ctx.textAlign = 'center';
  const labels = ['保存', '分享', '编辑', '返回'].slice(0, random.whole(1, 4));
  labels.forEach((label, i) => {
    // Button centres split the width evenly: three labels on 900 pixels stand at 150, 450 and 750.
    const x = ((i + 0.5) * width) / labels.length;
    ctx.fillStyle = css(random.pick(BEADS).colour);
    ctx.beginPath();
    ctx.roundRect(x - bar, top + bar * 0.15, bar * 2, bar * 0.7, bar * 0.2);
    ctx.fill();
    ctx.fillStyle = css(look.text);
    ctx.fillText(label, x, top + bar * 0.5 + size * 0.4);
  });
}

/** A little pixel picture and a badge in the upper corners of a page, as `size` leaves room for. */
export function drawOrnaments(
  random: Random,
  ctx: SKRSContext2D,
  look: Look,
  size: number,
  top: number,
): void {
  const side = 0.8 * size;
  const margin = size - side;
  // With `size` 100, picture and badge are 80 wide and stay 20 from the page's sides.
  const right = ctx.canvas.width - side - margin;
  const [picture, badge] = random.chance(0.5) ? [margin, right] : [right, margin];
  drawPixelPicture(random, ctx, picture, top + margin, side);
  const colour = random.pick(BEADS).colour;
  ctx.fillStyle = css(colour);
  ctx.beginPath();
  ctx.roundRect(badge, top + margin, side, side, random.pick([0.15, 0.5]) * side);
  ctx.fill();
  ctx.fillStyle = lumaOf(colour) > 128 ? 'black' : 'white';
  ctx.font = cssFont(look.face, 0.3 * side);
  ctx.textAlign = 'center';
  ctx.fillText(random.pick(['新手', 'NEW', '2.6mm', '原创']), badge + side / 2, top + margin + 0.6 * side);
}

/** A pixel picture without codes or lines. */
export function drawPixelPicture(
  random: Random,
  ctx: SKRSContext2D,
  x: number,
  y: number,
  size: number,
): void {
  const cells = random.whole(8, 30);
  const side = size / cells;
  // The pattern below adds at most 10 to `first`, so the index stays within BEADS.
  const first = random.whole(0, BEADS.length - 12);
  ctx.fillStyle = css(grey(255));
  ctx.fillRect(x, y, size, size);
  for (let i = 0; i < cells * cells; i++) {
    const [column, row] = [i % cells, Math.floor(i / cells)];
    // Cells outside a circle stay white: with 20 cells its radius is 9, so the corner cell at
    // distance 14.1 is skipped.
    if (Math.hypot(column - cells / 2, row - cells / 2) > cells * 0.45) continue;
    ctx.fillStyle = css(BEADS[first + ((column * 3 + row * 5) % 11)].colour);
    // Cell sides can be fractions of a pixel; the extra half pixel covers the seams between
    // neighbours.
    ctx.fillRect(x + column * side, y + row * side, side + 0.5, side + 0.5);
  }
}

const WATERMARK_TINTS: Rgb[] = [grey(128), grey(128), [235, 120, 140], [200, 60, 60]];

/** Slanted words all over the page, sometimes with a faint tint behind everything. */
export function drawWatermark(random: Random, ctx: SKRSContext2D, look: Look): void {
  const { width, height } = ctx.canvas;
  const tint = random.pick(WATERMARK_TINTS);
  const size = Math.min(width, height) * random.between(0.04, 0.14);
  ctx.save();
  if (random.chance(0.35)) {
    ctx.fillStyle = css(tint, random.between(0.03, 0.15));
    ctx.fillRect(0, 0, width, height);
  }
  ctx.font = cssFont(look.face, size);
  ctx.textAlign = 'center';
  ctx.fillStyle = css(tint, random.between(0.08, 0.3));
  const words = random.pick(['拼豆图纸', '@beads 2024', 'SAMPLE', '禁止转载']);
  const angle = random.between(-0.8, 0.8);
  for (let count = random.whole(1, 7); count > 0; count--) {
    // setTransform replaces the place and turn of the words before; with translate they would add
    // up.
    ctx.setTransform(1, 0, 0, 1, random.share() * width, random.share() * height);
    ctx.rotate(angle);
    ctx.fillText(words, 0, 0);
  }
  ctx.restore();
}

/*
 * Draws rows of coloured badges, each with a code and its quantity in brackets, and returns the
 * picture with its truth. Text is measured first, because the badge's size decides the row length,
 * the picture's size and how many colours fit. Only then are beads chosen and the real canvas
 * made. Every choice draws from the same random source, so reordering the calls changes which list
 * a seed gives.
 */
import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas';
import { BEADS, type Bead, css, grey, lumaOf, mix, WHITE } from './colours.ts';
import { cssFont, type Face } from './fonts.ts';
import { byCode, type CountedBead, glyphPlaces } from './legends/layout.ts';
import { inkOn } from './look.ts';
import { pixelsOf } from './pixels.ts';
import type { Random } from './random.ts';
import type { Box, Chart, LegendEntry } from './truth.ts';
import { passAround } from './wear.ts';

/** How an app draws its list, in pixels. */
interface ListStyle {
  face: Face;
  text: number;
  badge: { w: number; h: number };
  radius: number;
  /** Between code and quantity. */
  space: number;
  outlined: boolean;
  darkInkFrom: number;
}

/** What people send who want the colours only: the part of a screen that lists them, without a grid. */
export function drawColourList(
  random: Random,
  faces: readonly Face[],
  palette: readonly Bead[] = BEADS,
): Chart {
  // A canvas of one pixel is enough for measuring; the real one can't be made before its size is
  // known.
  const ctx = createCanvas(1, 1).getContext('2d');
  const face = random.pick(faces);
  const text = random.between(12, 20);
  ctx.font = cssFont(face, text);
  const space = text * random.between(0.35, 0.7);
  const print = ctx.measureText('M28(8888)').width + space;
  const badge = {
    w: Math.round(print + text * random.between(0.9, 2)),
    h: Math.round(Math.max(22, text * random.between(1.9, 2.6))),
  };
  const gap = {
    x: Math.round(text * random.between(0.5, 1.2)),
    y: Math.round(text * random.between(0.6, 1.4)),
  };
  const margin = Math.round(text * random.between(0.8, 2));
  // Rows come out roughly 600 to 1400 pixels long: a badge and gap of 100 together allow 6 to 14
  // in a row.
  const perRow = random.whole(Math.ceil(600 / (badge.w + gap.x)), Math.ceil(1400 / (badge.w + gap.x)));
  const w = Math.max(600, 2 * margin + perRow * (badge.w + gap.x) - gap.x);
  // The last row has no gap below, hence the added one. With a width of 620, margins of 20, badges
  // 40 high and gaps of 15, the height may reach 310, so 5 rows fit and take 300.
  const mostRows = Math.max(1, Math.floor((Math.min(420, w / 2) - 2 * margin + gap.y) / (badge.h + gap.y)));
  const beads = chooseBeads(random, palette, Math.min(mostRows * perRow, Math.round(random.size(3, 60))));
  const rows = Math.ceil(beads.length / perRow);
  const h = Math.max(50, 2 * margin + rows * (badge.h + gap.y) - gap.y);
  const style: ListStyle = {
    face,
    text,
    badge,
    radius: badge.h * random.between(0.15, 0.5),
    space,
    outlined: random.chance(0.3),
    darkInkFrom: random.between(120, 165),
  };

  const list = createCanvas(w, h).getContext('2d');
  list.fillStyle = css(WHITE);
  list.fillRect(0, 0, w, h);
  const legend = beads.map((bead, i) => {
    const x = margin + (i % perRow) * (badge.w + gap.x);
    const y = margin + Math.floor(i / perRow) * (badge.h + gap.y);
    return drawBadge(list, style, bead, { x, y, ...badge });
  });
  // There is no grid to find, so the lattice is all zeros and the truth has no codes or print.
  const lattice = { originX: 0, originY: 0, pitchX: 0, pitchY: 0, cols: 0, rows: 0 };
  const rulers = { left: false, right: false, top: false, bottom: false, every: 1 };
  const truth = { lattice, codes: [], padded: false, print: null, legend, rulers, title: null };
  return { picture: pixelsOf(list), truth: { ...truth, tags: ['colour-list'] } };
}

/** A list sent on in another size, as long as that is still one in which lists are looked for. */
export function sentList(random: Random, list: Chart): Chart {
  // The result stays at least 600 wide and 50 high, and at most 420 high. A list of 1000 by 400
  // may be scaled by 0.75 to 1.05.
  const { w, h } = list.picture;
  return passAround(random, list, random.size(Math.max(0.75, 600 / w, 50 / h), Math.min(1.25, 420 / h)));
}

function chooseBeads(random: Random, palette: readonly Bead[], count: number): CountedBead[] {
  // The set drops repeated picks, so four times as many are drawn; a small palette may still yield
  // fewer than asked for.
  const chosen = new Set(Array.from({ length: 4 * count }, () => random.pick(palette)));
  return byCode(
    [...chosen].slice(0, count).map((bead) => ({ ...bead, count: Math.round(random.size(1, 3000)) })),
  );
}

function drawBadge(ctx: SKRSContext2D, style: ListStyle, bead: CountedBead, box: Box): LegendEntry {
  const { face, text, radius, space, outlined } = style;
  const { code, count, colour } = bead;
  const { x, y, w, h } = box;
  ctx.beginPath();
  ctx.roundRect(x, y, w, h, radius);
  ctx.fillStyle = css(colour);
  ctx.fill();
  // Very bright badges get an outline in any case, as they would fade into the white page.
  if (outlined || lumaOf(colour) > 235) {
    ctx.strokeStyle = css(lumaOf(colour) > 225 ? grey(190) : mix(colour, grey(90), 0.5));
    ctx.beginPath();
    ctx.roundRect(x + 0.5, y + 0.5, w - 1, h - 1, radius);
    ctx.stroke();
  }
  ctx.font = cssFont(face, text);
  ctx.textAlign = 'left';
  ctx.fillStyle = css(inkOn(colour, { ...style, inkStrength: 1 }));
  const quantity = `(${count})`;
  const codeWidth = ctx.measureText(code).width;
  // Code, space and quantity are centred as one: in a badge 120 wide, parts of 30, 10 and 40 leave
  // 20 pixels on either side.
  const left = x + (w - codeWidth - space - ctx.measureText(quantity).width) / 2;
  const baseline = y + (h + ctx.measureText('H').actualBoundingBoxAscent) / 2;
  ctx.fillText(code, left, baseline);
  ctx.fillText(quantity, left + codeWidth + space, baseline);
  // The glyphs' places are taken while the code's font is still set on the context.
  return { code, count, counted: true, colour, box, glyphs: glyphPlaces(ctx, code, left) };
}

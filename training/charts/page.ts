/*
 * Draws a chart page from a look and a bead pattern, and returns the pixels with the truth about
 * them. The pattern comes first, because the bead counts follow from it, and title and legend
 * follow from the counts. A plan then fixes the sizes and places before the canvas is made, and
 * the same left and top serve both the drawing of the cells and the lattice in the truth. Random
 * choices are drawn along the way, so moving a call changes what the same random source yields.
 */
import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas';
import type { GridGeometry } from '../../lane/geometry/lattice.ts';
import { drawCells, edge, lineCentre } from './cells.ts';
import { css } from './colours.ts';
import { cssFont } from './fonts.ts';
import { planLegend } from './legend.ts';
import type { CountedBead } from './legends/layout.ts';
import type { Look } from './look.ts';
import { drawPattern, type Pattern } from './pattern.ts';
import { pixelsOf } from './pixels.ts';
import type { Random } from './random.ts';
import { chooseRulerStyle, drawRulers } from './rulers.ts';
import { drawOrnaments, drawScreen, drawWatermark } from './surroundings.ts';
import type { Chart, ChartTruth } from './truth.ts';

/** The pattern with its empty border; its beads touch all sides where only they show how far the grid reaches. */
function placePattern(random: Random, look: Look): Pattern {
  // The border is taken off on both sides: 20 columns with a border of 2 leave 16, and their first
  // row lands at index 2 * 20 + 2 = 42.
  const { cols, rows, border } = look;
  const inner = drawPattern(random, cols - 2 * border, rows - 2 * border, look.beads.length);
  const pattern = new Int16Array(cols * rows).fill(-1);
  for (let row = 0; row < rows - 2 * border; row++) {
    const width = cols - 2 * border;
    pattern.set(inner.subarray(row * width, (row + 1) * width), (row + border) * cols + border);
  }
  if (!look.lines) {
    // A step of 1 walks along a row, a step of `cols` down a column. A side of 30 cells gets a run
    // of 10; one of 3 is filled whole, as the loop stops at its end.
    const paint = (from: number, step: number, length: number) => {
      const run = Math.max(4, Math.ceil(length / 3));
      const start = random.whole(0, Math.max(0, length - run));
      for (let i = start; i < Math.min(length, start + run); i++)
        pattern[from + i * step] = random.whole(0, look.beads.length - 1);
    };
    paint(0, 1, cols);
    paint((rows - 1) * cols, 1, cols);
    paint(0, cols, rows);
    paint(cols - 1, cols, rows);
  }
  return pattern;
}

/**
 * Empty cells are skipped and colours without a bead dropped, so the length of the result is the
 * number of colours in use.
 */
function countBeads(look: Look, pattern: Pattern): CountedBead[] {
  const counts = new Uint32Array(look.beads.length);
  for (const number of pattern) if (number >= 0) counts[number]++;
  return look.beads.map((bead, i) => ({ ...bead, count: counts[i] })).filter(({ count }) => count > 0);
}

function chooseTitle(random: Random, look: Look, beads: readonly CountedBead[]): ChartTruth['title'] {
  if (!look.title) return null;
  const { cols, rows } = look;
  const total = beads.reduce((sum, { count }) => sum + count, 0);
  // The last wording names no count, so its total is null even though the count is known here.
  return random.pick([
    { text: `[${cols}x${rows}/${beads.length}色/共${total}颗]`, total },
    { text: `${cols}×${rows} ${beads.length}色 共 ${total} 颗`, total },
    { text: `${total}颗`, total },
    { text: `拼豆图纸 ${cols}×${rows}`, total: null },
  ]);
}

/** What stands on a page beside its grid, and where everything stands, from the top down. */
function planPage(random: Random, look: Look, beads: readonly CountedBead[]) {
  const title = chooseTitle(random, look, beads);
  const ruler = chooseRulerStyle(random, look);
  const gridW = edge(0, look.cols, look.pitch);
  const gridH = edge(0, look.rows, look.pitch);
  // Each call draws a new margin, so the sides differ. Beside a grid of 1000 pixels it is 8 to 63,
  // or else a bare 6.
  const side = () =>
    Math.round(random.chance(0.85) ? random.between(0.005, 0.06) * Math.max(gridW, gridH) : 3) + 3;
  const deep = (on: boolean) => (on ? ruler.depth : 0);
  const titleSize = Math.round(Math.max(14, gridW * random.between(0.02, 0.04)));
  const screenBar = look.screen ? Math.round(Math.max(40, gridW * random.between(0.05, 0.12))) : 0;
  const left = side() + deep(look.rulers.left);
  const width = left + gridW + side() + deep(look.rulers.right);
  const ornaments = look.ornaments ? Math.round(gridW * random.between(0.08, 0.2)) : 0;
  const titleTop = screenBar + ornaments + side();
  const top =
    titleTop + (title ? Math.round(titleSize * random.between(1.4, 2.4)) : 0) + deep(look.rulers.top);
  const under = top + gridH + deep(look.rulers.bottom);
  const room = { w: width - 2 * side(), h: gridH };
  // The page's size depends on the legend's, so the legend is planned with the context of a tiny
  // canvas before the real one can exist.
  const legend = planLegend(random, createCanvas(1, 1).getContext('2d'), look, beads, room);
  const gap = Math.round(
    look.legend === 'chips'
      ? look.pitch * random.between(0.3, 1.5)
      : side() + look.pitch * random.between(0.5, 2),
  );
  const texts = { title, titleSize, titleTop, legend };
  // The screen bar counts twice, above the title and again at the foot.
  const height = under + side() + screenBar;
  const page = { width, height, screenBar, ornaments, left, top, ruler, ...texts };
  // The smallest of three places wins, but never less than 0: with width 600, grid 400, left 150
  // and a legend of 540 these are 150, 100 and 60, so it starts at 60.
  const legendLeft = Math.max(0, Math.min(left, Math.round((width - gridW) / 2), width - legend.width));
  if (!legend.height) return { ...page, legendLeft, legendTop: under };
  if (look.legendPlace === 'beside') {
    // The legend starts where the page would have ended, and the gap becomes the space to its
    // right.
    const height = Math.max(page.height, top + legend.height + side() + screenBar);
    return { ...page, width: width + gap + legend.width, height, legendLeft: width, legendTop: top };
  }
  const higher = page.height + gap + legend.height;
  if (look.legendPlace === 'below') return { ...page, height: higher, legendLeft, legendTop: under + gap };
  const legendTop = top - deep(look.rulers.top);
  // The legend takes the place of the top ruler and pushes the grid down: top 100, ruler 20,
  // legend 60 and gap 10 put the legend at 80, the ruler at 150 and the grid at 170.
  return { ...page, height: higher, top: top + legend.height + gap, legendLeft, legendTop };
}

/** Draws one page as an app exports it. */
export function drawPage(random: Random, look: Look, pattern = placePattern(random, look)): Chart {
  const beads = countBeads(look, pattern);
  // Sorting changes the order for title and legend only; the pattern's numbers still index
  // `look.beads`.
  if (random.chance(0.7)) beads.sort((a, b) => b.count - a.count);
  const plan = planPage(random, look, beads);
  const { width, height, left, top, title } = plan;

  const ctx = createCanvas(width, height).getContext('2d');
  ctx.fillStyle = css(look.paper);
  ctx.fillRect(0, 0, width, height);
  const print = drawCells(ctx, look, pattern, left, top);
  drawRulers(ctx, look, plan.ruler, left, top);
  if (title) {
    drawTitle(ctx, look, title.text, plan.titleSize, random.chance(0.5) ? left : width / 2, plan.titleTop);
  }
  const legend = plan.legend.draw(ctx, plan.legendLeft, plan.legendTop);
  if (plan.ornaments) drawOrnaments(random, ctx, look, plan.ornaments, plan.screenBar);
  if (look.screen) drawScreen(random, ctx, look, plan.screenBar);
  if (look.watermark) drawWatermark(random, ctx, look);
  // The pixels are read after the last drawing call. Codes come row by row with null for an empty
  // cell, and `every` is 0 unless the ruler's numbers are 'up'.
  return {
    picture: pixelsOf(ctx),
    truth: {
      lattice: latticeOf(look, left, top),
      codes: Array.from(pattern, (number) => (number < 0 ? null : look.beads[number].code)),
      padded: look.padded,
      print,
      legend,
      rulers: { ...look.rulers, every: plan.ruler.numbers === 'up' ? plan.ruler.every : 0 },
      title,
      tags: tagsOf(look),
    },
  };
}

function latticeOf({ cols, rows, pitch, lines }: Look, left: number, top: number): GridGeometry {
  // With lines drawn, the lattice runs through their centres rather than along the cells' outer
  // edge.
  const offset = lines ? lineCentre(lines.width) : 0;
  return { originX: left + offset, originY: top + offset, pitchX: pitch, pitchY: pitch, cols, rows };
}

function drawTitle(ctx: SKRSContext2D, look: Look, text: string, size: number, x: number, top: number): void {
  ctx.font = cssFont(look.face, size);
  ctx.fillStyle = css(look.text);
  // The caller passes either the grid's left edge or the exact middle, and the middle is not below
  // half the width, so it gets centred.
  ctx.textAlign = x < ctx.canvas.width / 2 ? 'left' : 'center';
  ctx.fillText(text, x, top + size);
}

function tagsOf(look: Look): string[] {
  const { left, right, top, bottom } = look.rulers;
  const tags = [`legend-${look.legend}`];
  if (!look.lines) tags.push('no-lines');
  if (!(left || right || top || bottom)) tags.push('no-rulers');
  if (look.screen) tags.push('screen');
  if (look.watermark) tags.push('watermark');
  if (look.cell !== 'square') tags.push(`${look.cell}-cells`);
  if (!look.printed) tags.push('no-codes');
  return tags;
}

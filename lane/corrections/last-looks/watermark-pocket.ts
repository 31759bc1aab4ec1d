/*
 * Samples one body colour per cell, and from these and the current codes a measured colour per
 * declared code, before anything is changed. Two repairs, each with its own switch, then rewrite
 * the codes in place. The first compares cells of rare undeclared codes with the bead table's
 * colours, the second compares cells under strokes with the measured ones. The second sees the
 * codes that the first left, but the colours measured before it. The legend is recounted only if
 * some cell ended up different.
 */
import { type CellCodes, countCells } from '../../cells/cell-codes.ts';
import { middleColour } from '../../cells/patch.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { inkComponents } from '../../glyph/ink.ts';
import { luma601 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';
import type { LegendState } from '../../legend/legend.ts';
import { commonColour, recountUnprinted } from './anchors.ts';

interface Chart {
  image: PixelImage;
  loc: GridGeometry;
  codes: CellCodes;
  rows: number;
}

const FEWEST_CELLS = 8;
const FEWEST_ORPHANS = 3;

/** Cells whose print a watermark spoiled take the code that their body still shows. */
export function mendWatermarked(ctx: EngineContext, chart: Chart, legend: LegendState): void {
  const { setting } = ctx;
  if (!legend.declared || !(setting('LEG_ORPHAN_FIX') || setting('WM_REANCHOR'))) return;
  const { codes } = chart;
  const beads = new Map(
    Object.keys(legend.declared).flatMap((key) => {
      const bead = MARD.get(codeKey(key));
      return bead ? [[codeKey(key), bead] as const] : [];
    }),
  );
  const bodies = codes.map((_, i) => bodyAt(chart, i));
  // Measured before the orphans move, so that cells rehomed by colour can't shift the colours that
  // `reanchor` relies on. A code for which no common colour is found gets no anchor: its cells are
  // neither moved by `reanchor` nor a target for others.
  const anchors = [...beads.keys()].flatMap((code) => {
    const own = bodies.filter((_, i) => codes[i] !== null && codeKey(codes[i]) === code);
    const colour = commonColour(own, FEWEST_CELLS);
    return colour ? [[code, colour] as const] : [];
  });
  const before = [...codes];
  if (setting('LEG_ORPHAN_FIX')) rehomeOrphans(ctx, codes, bodies, beads);
  if (setting('WM_REANCHOR')) reanchor(ctx, chart, bodies, new Map(anchors));
  if (codes.some((code, i) => code !== before[i])) recountUnprinted(legend, codes);
}

/**
 * Nine offsets as shares of the pitch, from -4/9 to 4/9, which keeps samples off the cell's
 * borders: at a pitch of 18 they lie 2 pixels apart, from -8 to 8.
 */
const SPREAD = [-4, -3, -2, -1, 0, 1, 2, 3, 4].map((step) => step / 9);

function bodyAt({ image: { rgb, w, h }, loc }: Chart, i: number): Rgb {
  const x = loc.originX + ((i % loc.cols) + 0.5) * loc.pitchX;
  const y = loc.originY + (Math.floor(i / loc.cols) + 0.5) * loc.pitchY;
  // Clamped to the image, so a lattice that reaches over the edge repeats edge pixels instead of
  // reading outside the array.
  const inside = (place: number, size: number) => Math.min(size - 1, Math.max(0, Math.round(place)));
  return middleColour(
    SPREAD.flatMap((across) =>
      SPREAD.map((down): Rgb => {
        const at = 3 * (inside(y + down * loc.pitchY, h) * w + inside(x + across * loc.pitchX, w));
        return [rgb[at], rgb[at + 1], rgb[at + 2]];
      }),
    ),
  );
}

/** Cells of a rare code that the key doesn't have go to the bead they look like; those like none are emptied. */
function rehomeOrphans(
  { setting }: EngineContext,
  codes: CellCodes,
  bodies: readonly Rgb[],
  beads: ReadonlyMap<string, Rgb>,
): void {
  // Counted once before the loop, so that all cells of a code are judged by the same number even
  // when the first of them have already moved.
  const counts = countCells(codes);
  for (const [i, code] of codes.entries()) {
    const count = code === null || beads.has(codeKey(code)) ? 0 : (counts.get(codeKey(code)) ?? 0);
    if (count < (setting('ORPHAN_MIN') ?? FEWEST_ORPHANS) || count > setting('ORPHAN_MAX')) continue;
    const best = nearestTwo(beads, (bead) => colourDistance(bead, bodies[i]));
    // With limits of 40, 20 and 90: a bead at 30 with the next at 55 is taken; with the next at 45
    // the cell keeps its code, being ambiguous. A nearest bead at 95 empties the cell, while one
    // at 60 leaves it alone.
    const isClear =
      best &&
      best.distance <= setting('ORPHAN_DE') &&
      best.second - best.distance >= setting('ORPHAN_MARGIN');
    if (isClear) codes[i] = best.code;
    else if (!best || best.distance > setting('ORPHAN_NULL_DE')) codes[i] = null;
  }
}

/** Cells under a large light stroke, without a readable code of their own, take the measured colour they match. */
function reanchor(
  { setting }: EngineContext,
  chart: Chart,
  bodies: readonly Rgb[],
  anchors: ReadonlyMap<string, Rgb>,
): void {
  const { codes } = chart;
  const { strokes, glyphs } = lightPrint(chart, bodies);
  for (const [i, code] of codes.entries()) {
    const own = code && anchors.get(codeKey(code));
    // A cell needs enough stroke pixels to count as covered and too few glyph pixels to show a
    // code of its own; otherwise its reading stands.
    if (!own || strokes[i] < STROKE || glyphs[i] >= GLYPH) continue;
    const apart = colourDistance(bodies[i], own);
    const best = nearestTwo(anchors, (anchor) => colourDistance(anchor, bodies[i]));
    if (!best || apart <= setting('WM_DE') || best.code === codeKey(code)) continue;
    // The new colour must be near in itself and also clearly nearer than the old one. With 25 and
    // 15, a cell 45 from its own anchor needs one within 25, as 45 - 15 = 30 is the looser bound.
    const isNear = best.distance <= Math.min(setting('WM_DE1'), apart - setting('WM_IMPROVE'));
    if (isNear && best.second - best.distance >= setting('WM_MARGIN')) codes[i] = best.code;
  }
}

/** Pixels in a cell from which on a stroke crosses it, or a code of its own can be read. */
const [STROKE, GLYPH] = [10, 12];
/**
 * A light pixel must meet all three: bright, nearly grey, and well above its cell's body. Over a
 * body of luma 150 it needs more than 200; over one of 205 or more nothing can pass, so pale beads
 * show no strokes.
 */
const LIGHT = { brightness: 180, spread: 45, over: 50 };
const SMALLEST = 8;

/** Pixels of light print per cell, parted into strokes across several cells and print of the cell's own. */
function lightPrint({ image, loc, codes, rows }: Chart, bodies: readonly Rgb[]) {
  const { rgb, w, h } = image;
  const { originX, originY, pitchX, pitchY, cols } = loc;
  const [left, top] = [Math.max(0, Math.round(originX)), Math.max(0, Math.round(originY))];
  const right = Math.min(w - 1, Math.round(originX + cols * pitchX));
  const bottom = Math.min(h - 1, Math.round(originY + rows * pitchY));
  const [width, height] = [right - left + 1, bottom - top + 1];
  // Takes an index into the cropped lattice area, not the image. Rounded edges can fall just
  // outside the lattice, hence the clamping to the outermost cells.
  const cellOf = (pixel: number): number => {
    const column = Math.floor((left + (pixel % width) - originX) / pitchX);
    const row = Math.floor((top + Math.floor(pixel / width) - originY) / pitchY);
    return Math.min(rows - 1, Math.max(0, row)) * cols + Math.min(cols - 1, Math.max(0, column));
  };
  const bodyLumas = bodies.map((body) => luma601(...body));
  const isLight = Uint8Array.from({ length: width * height }, (_, pixel) => {
    const at = 3 * ((top + Math.floor(pixel / width)) * w + left + (pixel % width));
    const colour = [rgb[at], rgb[at + 1], rgb[at + 2]] as const;
    const luma = luma601(...colour);
    const isPale = luma >= LIGHT.brightness && Math.max(...colour) - Math.min(...colour) <= LIGHT.spread;
    return Number(isPale && luma > bodyLumas[cellOf(pixel)] + LIGHT.over);
  });
  const strokes = new Uint32Array(codes.length);
  const glyphs = new Uint32Array(codes.length);
  for (const { pts } of inkComponents(isLight, width, height)) {
    const parts = new Map<number, number>();
    for (const pixel of pts) parts.set(cellOf(pixel), (parts.get(cellOf(pixel)) ?? 0) + 1);
    // Judged by the whole connected piece: at a pitch of 20 by 20, more than 600 pixels or more
    // than two cells make it a stroke. Print that merely runs over into one neighbour still counts
    // as a glyph, and pieces under 8 pixels are dropped as specks.
    const isStroke = pts.length > 1.5 * pitchX * pitchY || parts.size > 2;
    if (!isStroke && pts.length < SMALLEST) continue;
    for (const [cell, pixels] of parts) (isStroke ? strokes : glyphs)[cell] += pixels;
  }
  return { strokes, glyphs };
}

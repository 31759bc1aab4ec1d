import { topProbability } from '../../cells/logits.ts';
import { bestClass, LETTER_CLASSES, NUMBER_CLASSES } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import { LETTERS } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { FloatTensor, ModelSession } from '../../core/sessions.ts';
import { boxSize } from '../../glyph/ink.ts';
import { toPlanes } from '../../image/planes.ts';
import type { PixelImage } from '../../image/types.ts';
import { findBadges } from './badges.ts';
import { findBars } from './bars.ts';
import { cutBadge } from './cut-badge.ts';
import { cutBar } from './cut-bar.ts';
import { moved, type StripItem } from './item.ts';
import { rowShares, stripImage } from './strip-image.ts';
import { voteOnItems } from './vote.ts';

/** A bar as it was read, for whoever compares it with the grid. */
export interface StripBar {
  /** The code that its print says, whatever the grid has. */
  free: string;
  qty: number | null;
  anchor: Rgb | null;
  /** Pieces of print too faint to be read. */
  fp: number;
  /** The bar's left, top, right and bottom, then its code's left, top, width and height. */
  geom: readonly number[];
  /** The model's scores for each letter and each number. */
  L: Float32Array;
  N: Float32Array;
}

export interface StripLegend {
  /** A quantity that wasn't read counts as 1; `unread` has its code. */
  legend: Record<string, number>;
  unread: string[];
  dbg: { nc: number; items: string; route: 'strip' | 'strip-bar' };
  anchorOf: Record<string, Rgb> | null;
  barsRaw: StripBar[] | null;
  /** The bars by the row in which they stand, where several rows were read. */
  barGroups: { barsRaw: StripBar[] }[] | null;
}

export interface StripOptions {
  /** The first and last row of pixels of a band beside a grid. */
  region?: readonly [number, number];
  sessHi?: ModelSession | null;
  /** Whether a watermark lies over the chart. */
  wm?: object | null;
}

const FEWEST = 3;

/**
 * Reads a screenshot that shows nothing but a list of colours, each with its quantity in brackets, or with `region` a row
 * of colour bars, or of such badges, beside a grid. Null when there is none.
 */
export async function scanLegendStrip(
  ctx: EngineContext,
  sess: ModelSession,
  rgb: Uint8Array,
  w: number,
  h: number,
  { region, sessHi, wm }: StripOptions = {},
): Promise<StripLegend | null> {
  const y0 = Math.max(0, region?.[0] ?? 0);
  const y1 = Math.min(h - 1, region?.[1] ?? h - 1);
  const height = y1 - y0 + 1;
  const canBeStrip = region
    ? height >= 40 && height <= 480 && w >= 300
    : height >= 50 && height <= 420 && w >= 600 && w >= 2 * height;
  if (!canBeStrip) return null;

  const image = { rgb, w, h };
  const { items, areBars } = cutStrip(ctx, image, y0, y1, region !== undefined);
  if (items.length < FEWEST) return null;
  const readings = await readItems(sess, items);
  const votes =
    ctx.setting('LEG_STRIP64') && wm && sessHi ? await voteOnItems(ctx, sessHi, image, items) : null;
  return assemble(ctx, items, readings, votes, areBars);
}

/** The colours of a strip as the model takes them, in pixels of the picture. */
export function cutStrip(
  ctx: EngineContext,
  image: PixelImage,
  y0: number,
  y1: number,
  hasGrid: boolean,
): { items: StripItem[]; areBars: boolean } {
  const strip = stripImage(image, y0, y1);
  const shares = rowShares(strip);
  const bars = hasGrid
    ? chooseRows(
        ctx,
        findBars(ctx, strip, shares).map((row, i) => row.flatMap((box) => cutBar(ctx, strip, box, i) ?? [])),
      )
    : [];
  const items = bars.length ? bars : findBadges(strip, shares).flatMap((box) => cutBadge(strip, box) ?? []);
  return {
    areBars: bars.length > 0,
    items: items.map((item) => ({ ...item, box: moved(item.box, 0, y0), glyph: moved(item.glyph, 0, y0) })),
  };
}

/** The row with most codes, or on demand the rows together. */
function chooseRows({ setting }: EngineContext, rows: readonly StripItem[][]): StripItem[] {
  if (setting('LEG_BARPOOL') || setting('LEG_BARSPLIT')) {
    const pool = rows.filter((row) => row.length >= FEWEST).flat();
    return pool.length <= setting('LEG_BARPOOL_MAX') ? pool : [];
  }
  const best = rows.reduce<StripItem[]>((most, row) => (row.length > most.length ? row : most), []);
  return best.length >= FEWEST ? best : [];
}

interface Reading {
  L: Float32Array;
  N: Float32Array;
  quantity: number | null;
}

/** Reads all print of a strip in one run. */
async function readItems(sess: ModelSession, items: readonly StripItem[]): Promise<Reading[]> {
  const faint = items.flatMap(({ faintCode }) => faintCode ?? []);
  const cells = [...items.map(({ code }) => code), ...faint, ...items.flatMap(({ digits }) => digits)];
  const scores = await sess.run({ img: toPlanes(cells, CELL) });
  let nextFaint = items.length;
  let nextDigit = items.length + faint.length;
  return items.map(({ faintCode, digits }, i) => {
    const first = scoresAt(scores, i);
    const second = faintCode && scoresAt(scores, nextFaint++);
    const chosen = second && letterSure(second.L) > letterSure(first.L) ? second : first;
    const read = digits.map(() => bestNumber(scoresAt(scores, nextDigit++).N));
    const quantity = read.every((digit) => digit < 10) ? Number(read.join('')) : 0;
    return { ...chosen, quantity: quantity || null };
  });
}

export const scoresAt = ({ letter, num }: Record<string, FloatTensor>, cell: number) => ({
  L: letter.data.slice(cell * LETTER_CLASSES, (cell + 1) * LETTER_CLASSES),
  N: num.data.slice(cell * NUMBER_CLASSES, (cell + 1) * NUMBER_CLASSES),
});

export const letterSure = (letters: Float32Array): number => topProbability(letters, 0, LETTER_CLASSES);
const bestNumber = (numbers: Float32Array): number => bestClass(numbers, 0, NUMBER_CLASSES);
export const codeRead = ({ L, N }: Pick<Reading, 'L' | 'N'>): string =>
  LETTERS[bestClass(L, 0, LETTER_CLASSES)] + bestNumber(N);

/** Scores as sure as a vote is. */
function scoresOf(code: string) {
  const L = new Float32Array(LETTER_CLASSES).fill(-8);
  const N = new Float32Array(NUMBER_CLASSES).fill(-8);
  L[LETTERS.indexOf(code[0])] = 8;
  N[Number(code.slice(1))] = 8;
  return { L, N };
}

function assemble(
  ctx: EngineContext,
  items: readonly StripItem[],
  readings: readonly Reading[],
  votes: readonly (string | null)[] | null,
  areBars: boolean,
): StripLegend | null {
  const legend: Record<string, number> = {};
  const unread: string[] = [];
  const words: string[] = [];
  const anchorOf: Record<string, Rgb> = {};
  const bars: StripBar[] = [];
  for (const [i, { box, glyph, colour, faintParts }] of items.entries()) {
    const { quantity, ...read } = readings[i];
    const vote = votes?.[i];
    const scores = vote ? scoresOf(vote) : read;
    const code = codeRead(scores);
    const { w, h } = boxSize(glyph);
    const geom = [box.x0, box.y0, box.x1, box.y1, glyph.x0, glyph.y0, w, h];
    bars.push({ free: code, qty: quantity, anchor: colour, fp: faintParts, geom, ...scores });
    if (code in legend || letterSure(scores.L) < 0.5) continue;
    legend[code] = quantity ?? 1;
    if (quantity === null) unread.push(code);
    words.push(quantity === null ? code : `${code}:${quantity}`);
    if (colour) anchorOf[code] = colour;
  }
  if (!areBars && words.length < FEWEST) return null;
  const dbg = { nc: words.length, items: words.join(','), route: areBars ? 'strip-bar' : 'strip' } as const;
  return {
    legend,
    unread,
    dbg,
    anchorOf: areBars ? anchorOf : null,
    barsRaw: areBars ? bars : null,
    barGroups: areBars && ctx.setting('LEG_BARSPLIT') ? groupRows(items, bars) : null,
  };
}

function groupRows(items: readonly StripItem[], bars: readonly StripBar[]): { barsRaw: StripBar[] }[] | null {
  const rows = new Map<number, StripBar[]>();
  for (const [i, { row }] of items.entries()) rows.set(row, [...(rows.get(row) ?? []), bars[i]]);
  return rows.size > 1 ? [...rows.values()].map((barsRaw) => ({ barsRaw })) : null;
}

import { type CodeScores, normalCodeOf } from '../../cells/model.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { groupBy } from '../../math/group.ts';
import { cutStrip, FEWEST } from './cut-strip.ts';
import { namedByColour, type ReadItem } from './name-by-colour.ts';
import { letterSure, readPieces, readWhole, sureScores } from './read-items.ts';
import { voteOnItems } from './vote.ts';

/** A bar as it was read, for whoever compares it with the grid. */
export interface StripBar extends CodeScores {
  /** The code that its print says, whatever the grid has. */
  printed: string;
  quantity: number | null;
  colour: Rgb | null;
  /** Pieces of print too faint to be read. */
  faintParts: number;
  /** Where its code stands. */
  place: PixelBox;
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
  /** Reads whole lines of print, also where letters run into each other. */
  sessLine?: ModelSession | null;
  sessHi?: ModelSession | null;
  /** Whether a watermark lies over the chart. */
  wm?: object | null;
}

/**
 * Reads a screenshot that shows nothing but a list of colours, each with its quantity in brackets, or with `region` a row
 * of colour bars, or of such badges, beside a grid. Null when there is none.
 */
export async function scanLegendStrip(
  ctx: EngineContext,
  sess: ModelSession,
  image: PixelImage,
  { region, sessLine, sessHi, wm }: StripOptions = {},
): Promise<StripLegend | null> {
  const { w, h } = image;
  const y0 = Math.max(0, region?.[0] ?? 0);
  const y1 = Math.min(h - 1, region?.[1] ?? h - 1);
  const height = y1 - y0 + 1;
  const canBeStrip = region
    ? height >= 40 && height <= 480 && w >= 300
    : height >= 50 && height <= 420 && w >= 600 && w >= 2 * height;
  if (!canBeStrip) return null;

  const { items, areBars } = cutStrip(ctx, image, y0, y1, region !== undefined);
  if (items.length < FEWEST) return null;
  const pieces = await readPieces(sess, items);
  const lines = sessLine ? await readWhole(sessLine, image, items) : [];
  const votes =
    ctx.setting('LEG_STRIP64') && wm && sessHi ? await voteOnItems(ctx, sessHi, image, items) : [];
  const read = items.flatMap((item, i) => {
    const reading = lines[i] ?? pieces[i];
    const scores = votes[i] ? sureScores(votes[i]) : reading;
    return scores ? [{ item, reading: { ...scores, quantity: reading?.quantity ?? null } }] : [];
  });
  return read.length < FEWEST ? null : assemble(ctx, read, areBars);
}

function assemble(ctx: EngineContext, read: readonly ReadItem[], areBars: boolean): StripLegend | null {
  const legend: Record<string, number> = {};
  const unread: string[] = [];
  const words: string[] = [];
  const anchorOf: Record<string, Rgb> = {};
  for (const { item, reading } of areBars ? read : namedByColour(read)) {
    const code = normalCodeOf(reading, 0);
    const { quantity } = reading;
    if (code in legend || letterSure(reading) < 0.5) continue;
    legend[code] = quantity ?? 1;
    if (quantity === null) unread.push(code);
    words.push(quantity === null ? code : `${code}:${quantity}`);
    anchorOf[code] = item.colour;
  }
  if (!areBars && words.length < FEWEST) return null;
  const dbg = { nc: words.length, items: words.join(','), route: areBars ? 'strip-bar' : 'strip' } as const;
  return {
    legend,
    unread,
    dbg,
    anchorOf: areBars ? anchorOf : null,
    barsRaw: areBars ? read.map(barOf) : null,
    barGroups: areBars && ctx.setting('LEG_BARSPLIT') ? groupRows(read) : null,
  };
}

const barOf = ({ item: { print, parts, colour }, reading }: ReadItem): StripBar => ({
  ...reading,
  printed: normalCodeOf(reading, 0),
  colour,
  faintParts: parts?.faintParts ?? 0,
  place: parts?.glyph ?? print[0],
});

function groupRows(read: readonly ReadItem[]): { barsRaw: StripBar[] }[] | null {
  const rows = [...groupBy(read, ({ item }) => item.row).values()];
  return rows.length > 1 ? rows.map((bars) => ({ barsRaw: bars.map(barOf) })) : null;
}

import type { CellCodes } from '../../cells/cell-codes.ts';
import { normCode } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { badgeCodeCell } from '../../glyph/badge.ts';
import { commonestColour, pixelsIn } from '../../image/box-pixels.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import { barDigits } from './bar-digits.ts';
import { findBars } from './bars.ts';
import { findBlocks, rowsOf } from './blocks.ts';
import { wordsOn, wordsUnder } from './glyphs.ts';
import { countInGrid, type ReadBlock } from './grid-quantities.ts';
import { blackGlyph, type Mark, readMarks } from './marks.ts';
import { withAlikeFields, withGreyBlocks, withoutQuantityRows, withPaleBlocks } from './more-blocks.ts';
import { type AppBlock, type AppPage, BIG_HEIGHT, bigWidth, isBig, keyPage } from './page.ts';
import { findQuantity, hasPrint, type QuantityPlace } from './quantities.ts';
import { isBelowGrid, withFaintTops, withPrintAtRight, withTintedBlocks } from './repairs.ts';
import { sayingOf } from './words.ts';

/** What a reading tells of itself. */
export type AppLegendSource = {
  app: true;
  /** A word for each block. */
  items: string;
} & (
  | {
      badge: true;
      /** Blocks as pale as the paper. */
      lite: number;
      /** The share of blocks that carry their code. */
      cib: number;
      /** Where the quantity of a code was read; the others are 1 because none was. */
      qtySrc: Record<string, QuantityPlace>;
    }
  | {
      big?: true;
      /** Codes whose quantity was counted in the grid. */
      gfill?: string[];
    }
);

export type AppLegend =
  | { legend: null; dbg: 'app:noscan' | 'app:noblocks' | 'app:noglyph' }
  | { legend: Record<string, number> | null; blockOf: Record<string, Rgb>; dbg: AppLegendSource };

const MIN_KEYS = 3;

export interface AppModels {
  /** Reads codes, letters and digits. */
  code: ModelSession;
  /** Reads digits only, and better. */
  digit: ModelSession | null;
}

export interface AppGrid {
  loc: GridGeometry;
  codes: CellCodes | null;
}

/**
 * Reads the key of a chart as pattern apps export it: rows of colour blocks below the grid, the code on or under each
 * of them and the quantity beside, under or behind it.
 */
export async function readAppLegend(
  ctx: EngineContext,
  models: AppModels,
  image: PixelImage,
  grid: AppGrid,
  startShare?: number,
): Promise<AppLegend> {
  const page = keyPage(ctx, image, grid.loc, startShare);
  if (!page) return { legend: null, dbg: 'app:noscan' };
  const blocks = blocksOf(ctx, page);
  if (!blocks) return { legend: null, dbg: 'app:noblocks' };

  const areBig = haveRoom(page, usualSize(blocks));
  const lines = linesOf(page, blocks);
  const fromWords = (): Promise<AppLegend> | AppLegend =>
    lines.length ? readWords(models.code, page, grid, lines, areBig) : { legend: null, dbg: 'app:noglyph' };
  const isKey = ({ legend }: AppLegend) => Object.keys(legend ?? {}).length >= MIN_KEYS;
  const words = areBig ? await fromWords() : null;
  if (words && isKey(words)) return words;

  // Large blocks without a line of code and quantity may have one above the other.
  const whole = ctx.setting('LEGEND_LGFIX2') ? withPrintAtRight(page, blocks) : blocks;
  const badges = badgesOf(ctx, page, whole);
  const found = badges.length >= MIN_KEYS ? await readBadges(ctx, models, page, whole, badges) : null;
  return found && isKey(found) ? found : (words ?? fromWords());
}

/** The key's blocks, whichever way it is laid out; null when there are too few. */
export function blocksOf(ctx: EngineContext, page: AppPage): readonly AppBlock[] | null {
  const hasBig = (some: readonly AppBlock[]) => some.some((block) => isBig(page, block));
  const isMended = ctx.setting('LEGEND_LGFIX');
  const plain = findBlocks(page, false);
  const tinted = hasBig(plain) ? [] : findBlocks(page, true);
  let blocks: readonly AppBlock[] = (hasBig(tinted) ? tinted : plain).filter((block) =>
    isBelowGrid(page, block),
  );
  if (isMended) blocks = withTintedBlocks(page, withFaintTops(page, blocks));
  if (!hasBig(blocks)) blocks = findBars(page) ?? withGreyBlocks(page, blocks);
  if (blocks.length < MIN_KEYS) return null;
  return withoutQuantityRows(page, withPaleBlocks(page, withAlikeFields(page, blocks)));
}

const colourOf = (image: PixelImage, block: PixelBox): Rgb =>
  commonestColour(image.rgb, pixelsIn(image, block));

interface Badge {
  block: AppBlock;
  code: CellPatch;
}

/** Blocks with a code printed on them. */
export function badgesOf(ctx: EngineContext, page: AppPage, blocks: readonly AppBlock[]): Badge[] {
  return rowsOf(blocks).flatMap(({ items }) =>
    items.flatMap((block) => {
      // What has no digits behind its code is no bar of a key.
      if (block.parts && !barDigits(page, block.parts.quantity)) return [];
      const code = badgeCodeCell(ctx, page, block.parts?.code ?? block, true);
      return code ? [{ block, code }] : [];
    }),
  );
}

async function readBadges(
  ctx: EngineContext,
  models: AppModels,
  page: AppPage,
  blocks: readonly AppBlock[],
  badges: readonly Badge[],
) {
  const legend: Record<string, number> = {};
  const blockOf: Record<string, Rgb> = {};
  const qtySrc: Record<string, QuantityPlace> = {};
  const search = { ctx, page, blocks };
  const marks = await readMarks(
    models.code,
    badges.map(({ code }) => code),
  );
  const codes = marks.map(badgeCode);
  for (const [i, { block }] of badges.entries()) {
    const code = codes[i];
    if (!code) continue;
    legend[code] ??= 1;
    blockOf[code] ??= colourOf(page, block);
    const found = legend[code] === 1 ? await findQuantity(search, models.digit ?? models.code, block) : null;
    if (found) [legend[code], qtySrc[code]] = [found.quantity, found.place];
  }
  const named = badges.filter((_, i) => codes[i]);
  const withCode = named.filter(({ block }) => hasPrint(page, block));
  return {
    legend,
    blockOf,
    dbg: {
      app: true as const,
      badge: true as const,
      items: codes.map((code) => code ?? '?').join(' '),
      lite: blocks.filter(({ isPale }) => isPale).length,
      cib: named.length ? withCode.length / named.length : 0,
      qtySrc,
    },
  };
}

function badgeCode({ letter, letterSure, number, numberSure, hasTwoDigits }: Mark): string | null {
  const isSure = letterSure >= 0.5 && (numberSure >= 0.5 || !hasTwoDigits);
  return isSure ? normCode(`${letter}${number}`) : null;
}

interface Size {
  w: number;
  h: number;
}

function usualSize(blocks: readonly AppBlock[]): Size {
  const solid = blocks.filter(({ isPale }) => !isPale).map(boxSize);
  return { w: upperMedian(solid.map(({ w }) => w)), h: upperMedian(solid.map(({ h }) => h)) };
}

/** Whether blocks are so large that code and quantity may both stand on them. */
const haveRoom = (page: AppPage, { w, h }: Size): boolean => w >= bigWidth(page) && h >= BIG_HEIGHT;

interface Line {
  block: AppBlock;
  words: CellPatch[][];
}

/** What is printed on the blocks, or under those that are plain. A last row may be short, but its blocks are like others. */
export function linesOf(page: AppPage, blocks: readonly AppBlock[]): Line[] {
  const usual = usualSize(blocks);
  const areBig = haveRoom(page, usual);
  const rows = rowsOf(blocks);
  if (!rows.some(({ items }) => items.length >= MIN_KEYS)) return [];
  const isUsual = (block: AppBlock) => {
    const { w, h } = boxSize(block);
    return w >= 0.5 * usual.w && h >= 0.6 * usual.h && !(areBig && block.isPale);
  };
  return rows
    .flatMap(({ items }) => items.filter((block) => isUsual(block) || (!areBig && items.length >= MIN_KEYS)))
    .flatMap((block) => {
      const words = hasPrint(page, block) ? wordsOn(page, block) : wordsUnder(page, block, blocks);
      const cells = words.map((word) => word.map((glyph) => blackGlyph(glyph.mask, glyph, 26, 3)));
      return cells.length ? [{ block, words: cells }] : [];
    });
}

const characterOf = ({ letter, letterSure, number, numberSure }: Mark): string =>
  letterSure > numberSure && letterSure >= 0.5 ? letter : String(number % 10);

async function readWords(
  model: ModelSession,
  page: AppPage,
  { loc, codes }: AppGrid,
  lines: readonly Line[],
  areBig: boolean,
): Promise<AppLegend> {
  const marks = await readMarks(
    model,
    lines.flatMap(({ words }) => words.flat()),
  );
  let at = 0;
  const read = lines.map(({ block, words }): ReadBlock => {
    const texts = words.map((word) => word.map(() => characterOf(marks[at++])).join(''));
    return { ...sayingOf(texts, areBig), colour: colourOf(page, block) };
  });
  const legend: Record<string, number> = {};
  const blockOf: Record<string, Rgb> = {};
  for (const { code, quantity, colour } of read) {
    if (!code || quantity === null || code in legend) continue;
    legend[code] = quantity;
    blockOf[code] = colour;
  }
  const counted = areBig && codes?.length ? countInGrid(read, legend, page, loc, codes) : null;
  const found = counted?.legend ?? legend;
  return {
    legend: Object.keys(found).length ? found : null,
    blockOf: { ...counted?.blockOf, ...blockOf },
    dbg: {
      app: true,
      items: read.map(({ code, quantity }) => `${code ?? '?'}:${quantity ?? 'x'}`).join(' '),
      ...(areBig && { big: true as const }),
      ...(counted?.counted.length && { gfill: counted.counted }),
    },
  };
}

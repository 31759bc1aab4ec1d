/*
 * Corrects the list of a key's blocks where colour alone finds too few or too many. Three
 * functions add blocks: grey ones, plain fields that match the known blocks in size and row, and
 * pale ones in the gaps of an even row. The last one takes out rows of digits mistaken for blocks.
 * Each takes the page and the blocks so far and answers a list without changing the one it was
 * given, so they can be chained.
 */
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import { gaps, upperMedian } from '../../math/numeric.ts';
import { findBlocks as findPlainFields } from '../lines/blocks.ts';
import { gridBox } from '../lines/read-key.ts';
import { byLeft, centreX, centreY } from '../scan/state.ts';
import { findFields, rowsOf } from './blocks.ts';
import { type AppBlock, type AppPage, isBig, smallestSide } from './page.ts';
import { levelsIn } from './window.ts';

const GREY_PIXELS = 60_000;

/** Adds grey blocks, which have no colour to be known by, when the key has several of them. */
export function withGreyBlocks(page: AppPage, blocks: readonly AppBlock[]): readonly AppBlock[] {
  // Only the brightest channel is held to the range; the darkest follows from the spread of less
  // than 20. So 150, 155, 160 is grey, and 150, 155, 175 is not.
  const isGrey = (brightest: number, darkest: number) =>
    brightest >= 91 && brightest <= 204 && brightest - darkest < 20;
  const grey = findFields(page, isGrey, GREY_PIXELS).flatMap(({ solid, ...box }) => {
    const { w, h } = boxSize(box);
    const isSized = Math.min(w, h) >= 24 && Math.max(w, h) <= 160 && Math.abs(w - h) <= 0.5 * Math.max(w, h);
    return isSized && solid >= 0.55 ? [box] : [];
  });
  // One or two grey patches may be anything, so the blocks stay as they are.
  if (grey.length < 3) return blocks;
  const isInside = (block: PixelBox) =>
    grey.some(
      ({ x0, x1, y0, y1 }) =>
        centreX(block) > x0 && centreX(block) < x1 && centreY(block) > y0 && centreY(block) < y1,
    );
  // A grey field replaces the blocks whose centre lies within it, or one place would count twice.
  // The grey ones come first, so the result is in no reading order.
  return [...grey, ...blocks.filter((block) => !isInside(block))];
}

/** Adds plain fields of any other colour that stand in a row with the key's blocks and are as large. */
export function withAlikeFields(page: AppPage, blocks: readonly AppBlock[]): readonly AppBlock[] {
  const usual = {
    w: upperMedian(blocks.map((b) => boxSize(b).w)),
    h: upperMedian(blocks.map((b) => boxSize(b).h)),
  };
  // With a usual width of 50, fields from 41 to 62 pixels pass.
  const isAlike = (size: number, other: number) => size > 0.8 * other && size < 1.25 * other;
  const fields = findPlainFields(page, gridBox(page, page.loc)).filter((field) => {
    const { w, h } = boxSize(field);
    // Sharing a single pixel with a known block is enough to be left out.
    const isKnown = blocks.some(
      ({ x0, x1, y0, y1 }) => x0 <= field.x1 && x1 >= field.x0 && y0 <= field.y1 && y1 >= field.y0,
    );
    const isInRow = blocks.some((block) => Math.abs(centreY(block) - centreY(field)) <= 0.2 * usual.h);
    return isAlike(w, usual.w) && isAlike(h, usual.h) && isInRow && !isKnown;
  });
  return [...blocks, ...fields.map(({ x0, x1, y0, y1 }) => ({ x0, x1, y0, y1 }))];
}

/** Adds blocks hardly darker than the paper where a row that repeats evenly has a gap. */
export function withPaleBlocks(page: AppPage, blocks: readonly AppBlock[]): readonly AppBlock[] {
  const pale = rowsOf(blocks).flatMap(({ items }) => {
    const row = items.sort(byLeft);
    // The median step isn't upset by a few gaps, as long as most neighbours stand at the usual
    // distance.
    const step = upperMedian(gaps(row.map(({ x0 }) => x0)));
    if (row.length < 3 || step < 24 || step > 220) return [];
    const y0 = Math.min(...row.map((block) => block.y0));
    const y1 = Math.max(...row.map((block) => block.y1));
    const width = upperMedian(row.map((block) => boxSize(block).w));
    return row.slice(1).flatMap((next, i) => {
      const { x0 } = row[i];
      // With left edges at 10, 60, 110 and 260 the step is 50; the last distance of 150 is three
      // steps, so two blocks are missing, at 160 and 210. Only gaps between known blocks are
      // filled, not the ends of a row.
      const missing = next.x0 - x0 > 1.5 * step ? Math.round((next.x0 - x0) / step) - 1 : 0;
      return Array.from({ length: missing }, (_, slot) => {
        const left = Math.round(x0 + (slot + 1) * step);
        return paleBlock(page, { x0: left, x1: left + width - 1, y0, y1 });
      }).flatMap((block) => block ?? []);
    });
  });
  return [...blocks, ...pale];
}

/** The pale block near a place of a row, if there is one. */
function paleBlock(page: AppPage, place: PixelBox): AppBlock | null {
  // The place is only an estimate, so the search goes 4 pixels further on each side, but stays on
  // the page and below `top`.
  const { w, h, top } = page;
  const x0 = Math.max(0, place.x0 - 4);
  const x1 = Math.min(w - 1, place.x1 + 4);
  const y0 = Math.max(top, place.y0 - 4);
  const y1 = Math.min(h - 1, place.y1 + 4);
  const around = [y0 - 3, y1 + 3].filter((y) => y >= 0 && y < h);
  // Paper is measured on one line above and one below the window. Levels under 230 are left out,
  // so that print there doesn't pull the mean down.
  const paper = around
    .flatMap((y) => [...levelsIn(page, { x0, x1, y0: y, y1: y })])
    .filter((level) => level >= 230);
  if (!paper.length) return null;
  // With paper at 250 on average, everything below 238 belongs to the block.
  const darkest = paper.reduce((sum, level) => sum + level, 0) / paper.length - 12;
  const width = x1 - x0 + 1;
  const darker = [...levelsIn(page, { x0, x1, y0, y1 }).entries()].filter(([, level]) => level < darkest);
  if (!darker.length) return null;
  // Levels come row by row, so the index yields column and row again; `width` has to be that of
  // the window searched.
  const columns = darker.map(([i]) => x0 + (i % width));
  const rows = darker.map(([i]) => y0 + Math.floor(i / width));
  const box = {
    x0: Math.min(...columns),
    x1: Math.max(...columns),
    y0: Math.min(...rows),
    y1: Math.max(...rows),
  };
  // The box spans all darker pixels, so a far speck widens it and may fail the share of 0.45.
  const size = boxSize(box);
  const isBlock =
    Math.min(size.w, size.h) >= smallestSide(page) - 2 &&
    darker.length >= 0.45 * size.w * size.h &&
    Math.abs(size.w - size.h) <= 0.9 * Math.max(size.w, size.h);
  return isBlock ? { ...box, isPale: true } : null;
}

/** Leaves out rows of digits that stand right under a row of big blocks and look like blocks themselves. */
export function withoutQuantityRows(page: AppPage, blocks: readonly AppBlock[]): readonly AppBlock[] {
  const rows = rowsOf(blocks).sort((a, b) => a.centre - b.centre);
  const hasBig = ({ items }: { items: readonly AppBlock[] }) => items.some((block) => isBig(page, block));
  const dropped = rows.flatMap((row, i) => {
    // Rows must run from the top down for this to find the nearest big row above. A row that has a
    // big block itself is never dropped.
    const above = hasBig(row) ? undefined : rows.slice(0, i).findLast(hasBig);
    if (!above) return [];
    const height = Math.max(
      ...above.items.filter((block) => isBig(page, block)).map((block) => boxSize(block).h),
    );
    const under = row.items.filter((block) =>
      above.items.some(
        ({ x0, x1 }) => centreX(block) >= x0 - 0.4 * height && centreX(block) <= x1 + 0.4 * height,
      ),
    );
    // Under big blocks 50 high, a row goes if its middle is at most 60 lower and three of its five
    // items stand below a block.
    const isQuantities = row.centre - above.centre <= 1.2 * height && under.length >= 0.6 * row.items.length;
    return isQuantities ? row.items : [];
  });
  // Compares objects, not edges, so the rows have to hold the very blocks of the list.
  return blocks.filter((block) => !dropped.includes(block));
}

import { countInk } from '../../glyph/ink.ts';
import { minorityInk } from '../../glyph/minority-ink.ts';
import { boxSize, type PixelBox, sharedSize } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { gaps, upperMedian } from '../../math/numeric.ts';
import { findLowBars } from '../lines/low-bars.ts';
import { byLeft, centreY, groupRows } from '../scan/state.ts';
import { findFields, isTinted } from './blocks.ts';
import type { AppBlock, AppPage } from './page.ts';
import { levelsIn } from './window.ts';

const MOST_PIXELS = 50_000;
const LEAST_WIDTH = 24;
/** The usual step from bar to bar. */
const STEP = 42;
/** Bars are more solid than print. */
const BAR = 0.8;
/** Where a bar's quantity begins, as a share of its width. */
const QUANTITY_FROM = 0.42;

const width = (box: PixelBox): number => boxSize(box).w;

/**
 * The bars of a key that is printed as rows of flat little bars, hardly apart, with the code at the left and the
 * quantity in brackets behind it. Null when the page has no such rows.
 */
export function findBars(page: AppPage): AppBlock[] | null {
  const rows = chipRows(page);
  if (rows.reduce((count, row) => count + row.length, 0) < 8) return null;
  const bars = rows
    .sort((a, b) => centreY(a[0]) - centreY(b[0]))
    .flatMap((row) => [...row, ...missedBars(page, row)])
    .flatMap((bar) => {
      const parts = width(bar) >= LEAST_WIDTH ? partsOf(page, bar) : null;
      return parts ? [{ ...bar, parts }] : [];
    });
  const single = bars.filter((bar, i) => !bars.slice(0, i).some((other) => covers(other, bar)));
  return isBarLayout(single) ? single : null;
}

/** Flat chips in rows of four and more that repeat at a bar's step, each row from left to right. */
function chipRows(page: AppPage): PixelBox[][] {
  const rows: PixelBox[][] = [];
  const fields = findFields(page, isTinted, MOST_PIXELS).filter(({ solid }) => solid >= 0.35);
  const { bars } = findLowBars(fields.filter(({ solid }) => solid >= BAR));
  const others = fields.filter((field) => !bars.some((bar) => covers(bar, field)));
  for (const { x0, x1, y0, y1 } of [...bars, ...others]) {
    const chip = { x0, x1, y0, y1 };
    const { w, h } = boxSize(chip);
    if (w < 6 || w > 80 || h < 6 || h > 20) continue;
    const row = rows.find(([first]) => Math.abs(centreY(first) - centreY(chip)) <= 4);
    if (row) row.push(chip);
    else rows.push([chip]);
  }
  return rows
    .map((row) => row.sort(byLeft))
    .filter((row) => row.length >= 4 && upperMedian(gaps(row.map(({ x0 }) => x0))) >= 20);
}

/** Places in a row where a bar must stand that is as pale as the paper, or broke up: they hold print. */
function missedBars(page: AppPage, row: readonly PixelBox[]): PixelBox[] {
  const wide = row.filter((chip) => width(chip) >= LEAST_WIDTH);
  if (wide.length < 2) return [];
  const y0 = Math.min(...row.map((chip) => chip.y0));
  const y1 = Math.max(...row.map((chip) => chip.y1));
  const size = upperMedian(wide.map(width));
  const lefts = wide.map(({ x0 }) => x0);
  const step = upperMedian(gaps(lefts).filter((gap) => gap >= 30 && gap <= 60)) || STEP;
  const slotAt = (left: number): PixelBox => ({
    x0: Math.round(left),
    x1: Math.round(left) + size - 1,
    y0,
    y1,
  });
  const hasPrint = (slot: PixelBox) => countDark(page, slot) >= 12;

  const between = lefts.slice(1).flatMap((right, i) => {
    const missing = Math.round((right - lefts[i]) / step) - 1;
    const apart = (right - lefts[i]) / (missing + 1);
    return Array.from({ length: Math.max(0, missing) }, (_, slot) => slotAt(lefts[i] + (slot + 1) * apart));
  });
  const missed = between.filter(hasPrint);
  for (const [from, direction] of [
    [lefts[lefts.length - 1], step],
    [lefts[0], -step],
  ]) {
    for (let left = from + direction; left >= 0 && left + size <= page.w; left += direction) {
      const slot = slotAt(left);
      if (!hasPrint(slot)) break;
      missed.push(slot);
    }
  }
  return missed;
}

const countDark = (image: PixelImage, { x0, x1, y0, y1 }: PixelBox): number =>
  levelsIn(image, { x0, x1: Math.min(image.w - 1, x1), y0, y1 }).reduce(
    (count, level) => (level < 180 ? count + 1 : count),
    0,
  );

/** Where a bar's code and quantity stand; null when there is no print in the place of the quantity. */
function partsOf(image: PixelImage, bar: PixelBox): AppBlock['parts'] | null {
  const whole = {
    ...bar,
    x0: bar.x0 + Math.round(QUANTITY_FROM * width(bar)),
    x1: Math.min(image.w - 1, bar.x1),
  };
  const quantity = withoutRim(image, whole);
  const { w, h } = boxSize(quantity);
  if (w < 4 || h < 4) return null;
  const share = countInk(minorityInk(levelsIn(image, quantity), w).ink) / (w * h);
  if (share < 0.08 || share > 0.7) return null;
  return { code: { ...quantity, x0: Math.max(0, bar.x0 - 1), x1: quantity.x0 - 1 }, quantity };
}

/** A dark bar without the bright lines around it, which would be taken for its light print. */
function withoutRim(image: PixelImage, box: PixelBox): PixelBox {
  const brightness = (part: PixelBox) => upperMedian(levelsIn(image, part));
  const { x0 } = box;
  let { x1, y0, y1 } = box;
  const middle = Math.floor((y0 + y1) / 2);
  if (brightness({ x0, x1, y0: middle, y1: middle }) >= 180) return box;
  while (y0 < y1 && brightness({ x0, x1, y0, y1: y0 }) > 220) y0++;
  while (y0 < y1 && brightness({ x0, x1, y0: y1, y1 }) > 220) y1--;
  while (x0 < x1 && brightness({ x0: x1, x1, y0, y1 }) > 220) x1--;
  return { x0, x1, y0, y1 };
}

function covers(one: PixelBox, other: PixelBox): boolean {
  const shared = sharedSize(one, other);
  return shared.h > 0 && shared.w > 0.5 * Math.min(width(one), width(other));
}

/** Bars are flat and stand close together; blocks of another layout may only look alike one by one. */
function isBarLayout(bars: readonly PixelBox[]): boolean {
  if (bars.length < 3 || upperMedian(bars.map((bar) => boxSize(bar).h)) > 16) return false;
  const apart = groupRows(bars, 6).flatMap(({ items }) => {
    const row = items.sort(byLeft);
    return row.slice(1).map((bar, i) => bar.x0 - row[i].x1);
  });
  return !apart.length || upperMedian(apart) <= Math.max(6, 0.25 * upperMedian(bars.map(width)));
}

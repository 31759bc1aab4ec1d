import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { commonestColour, pixelsIn } from '../../image/box-pixels.ts';
import { boxSize, overlaps, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { Block } from './blocks.ts';
import type { LegendEntry } from './entry.ts';
import type { PrintedLine } from './print.ts';
import type { Wording } from './wording.ts';

/** More places than that aren't a legend's gaps. */
const MOST = 120;

/** Where lines of print are fixed: at their left end, in their middle or at their right end. */
const ANCHORS = [({ x0 }: PixelBox) => x0, ({ x0, x1 }: PixelBox) => (x0 + x1) / 2, ({ x1 }: PixelBox) => x1];
type Anchor = (typeof ANCHORS)[number];

const middle = ({ y0, y1 }: PixelBox): number => (y0 + y1) / 2;
const height = (box: PixelBox): number => boxSize(box).h;

/** The box of a line as large as `like` whose anchor stands at `x`. */
function boxAt(anchor: Anchor, x: number, y: number, like: { w: number; h: number }): PixelBox {
  const box = { x0: 0, x1: like.w - 1, y0: 0, y1: like.h - 1 };
  const [right, down] = [Math.round(x - anchor(box)), Math.round(y - middle(box))];
  return { x0: box.x0 + right, x1: box.x1 + right, y0: box.y0 + down, y1: box.y1 + down };
}

/** As wide as the widest of some lines, and as high as they usually are. */
const sizeOf = (lines: readonly PixelBox[]) => ({
  w: Math.max(...lines.map((line) => boxSize(line).w)),
  h: upperMedian(lines.map(height)),
});

/** A legend's codes have up to three characters, also where the lines that were found have but two. */
function codeSize(lines: readonly Wording[]): { w: number; h: number } {
  const { w, h } = sizeOf(lines);
  const letter = upperMedian(lines.map((line) => boxSize(line).w / Math.max(1, line.text.length)));
  return { w: Math.max(w, Math.round(3 * letter)), h };
}

/** Sorted places that are the same but for a little, as one each. */
function distinct(places: readonly number[], apart: number): number[] {
  const found: { sum: number; n: number }[] = [];
  for (const place of [...places].sort((a, b) => a - b)) {
    const last = found.at(-1);
    if (last && place - last.sum / last.n < apart) {
      last.sum += place;
      last.n++;
    } else found.push({ sum: place, n: 1 });
  }
  return found.map(({ sum, n }) => sum / n);
}

/** Evenly spaced places also where some are missing, between the others and beyond them as far as the page goes. */
function continued(places: readonly number[], length: number): number[] {
  const steps = places.slice(1).map((place, i) => place - places[i]);
  if (!steps.length) return [...places];
  // Where some are missing the gaps are twice as wide or more.
  const step = upperMedian(steps.filter((gap) => gap < 1.5 * Math.min(...steps)));
  const first = places[0];
  const last = places[places.length - 1];
  const all = [last];
  for (const [i, gap] of steps.entries()) {
    const count = Math.max(1, Math.round(gap / step));
    for (let k = 0; k < count; k++) all.push(places[i] + (k * gap) / count);
  }
  for (let place = first - step; place > 0; place -= step) all.push(place);
  for (let place = last + step; place < length; place += step) all.push(place);
  return all;
}

/** Whether the middle of a place lies on a block. */
const covers = (block: PixelBox, place: PixelBox): boolean => {
  const [x, y] = [(place.x0 + place.x1) / 2, middle(place)];
  return block.x0 <= x && block.x1 >= x && block.y0 <= y && block.y1 >= y;
};

/**
 * Legends stand in rows and columns: where both meet and no code was found, one must be looked for, and where a quantity
 * stands without its code.
 */
export function missedCodes(
  page: PixelImage,
  entries: readonly LegendEntry[],
  quantities: readonly PixelBox[],
  grid: PixelBox,
  blocks: readonly Block[],
): PrintedLine[] {
  if (!entries.length) return [];
  const lines = entries.map(({ line }) => line);
  const size = codeSize(lines);
  const rows = continued(distinct(lines.map(middle), 0.7 * size.h), page.h);
  const [anchor, columns] = ANCHORS.map((at) => [at, distinct(lines.map(at), 0.7 * size.h)] as const).reduce(
    (best, other) => (other[1].length < best[1].length ? other : best),
  );
  const isFree = (box: PixelBox) =>
    box.x0 >= 0 &&
    box.y0 >= 0 &&
    box.x1 < page.w &&
    box.y1 < page.h &&
    !overlaps(box, grid) &&
    !lines.some((line) => overlaps(box, line));
  const nearest = (box: PixelBox) =>
    Math.min(...lines.map((line) => Math.abs(box.x0 - line.x0) + Math.abs(box.y0 - line.y0)));
  const pairs = pairsOf(entries).map(({ line, quantityLine }) => [quantityLine, line] as const);
  const free = quantities.filter((quantity) => !pairs.some(([known]) => overlaps(known, quantity)));
  const named = stepsFrom(pairs, free).filter(isFree);
  const boxes = rows
    .flatMap((y) => continued(columns, page.w).map((x) => boxAt(anchor, x, y, size)))
    .filter((box) => isFree(box) && !named.some((other) => overlaps(box, other)))
    .sort((a, b) => nearest(a) - nearest(b));
  const blockAt = (box: PixelBox) =>
    blocks.find((block) => covers(block, box)) ?? blockUnder(page, box, entries);
  return [...named, ...boxes].slice(0, MOST).map((box) => ({ ...box, on: blockAt(box) }));
}

/** Codes whose quantity wasn't found have it where the others have theirs: one place for each of `open`. */
export function missedQuantities(
  entries: readonly LegendEntry[],
  open: readonly LegendEntry[],
): PrintedLine[] {
  const pairs = pairsOf(entries).map(({ line, quantityLine }) => [line, quantityLine] as const);
  const lines = open.map(({ line }) => line);
  const whole = entries.flatMap(({ line, quantityLine }) => (quantityLine === line ? [line] : []));
  if (whole.length > pairs.length) {
    // Most lines name code and quantity: of the others the end wasn't seen.
    const size = sizeOf(whole);
    return lines.map((line) => ({ ...line, x1: Math.max(line.x1, line.x0 + size.w - 1) }));
  }
  const isOnBlock = pairs.filter(([, { on }]) => on).length > 0.5 * pairs.length;
  return stepsFrom(pairs, lines).map((box, i) => ({ ...box, on: isOnBlock ? lines[i].on : null }));
}

/** Codes and quantities that stand in lines of their own. */
const pairsOf = (entries: readonly LegendEntry[]) =>
  entries.flatMap(({ line, quantityLine }) =>
    quantityLine && quantityLine !== line ? [{ line, quantityLine }] : [],
  );

/** Where lines stand that belong to `from` as the second of each pair does to the first. */
function stepsFrom(
  pairs: readonly (readonly [first: PixelBox, second: PixelBox])[],
  from: readonly PixelBox[],
): PixelBox[] {
  if (!from.length || !pairs.length) return [];
  const size = sizeOf(pairs.map(([, second]) => second));
  const down = upperMedian(pairs.map(([first, second]) => middle(second) - middle(first)));
  const ways = ANCHORS.flatMap((start) =>
    ANCHORS.map((end) => {
      const steps = pairs.map(([first, second]) => end(second) - start(first));
      const across = upperMedian(steps);
      return { start, end, across, stray: upperMedian(steps.map((step) => Math.abs(step - across))) };
    }),
  );
  const { start, end, across } = ways.reduce((best, way) => (way.stray < best.stray ? way : best));
  return from.map((line) => boxAt(end, start(line) + across, middle(line) + down, size));
}

/** The block that a code's place lies on, as large as the others'; null where it is paper. */
function blockUnder(page: PixelImage, place: PixelBox, entries: readonly LegendEntry[]): Block | null {
  const blocks = entries.flatMap(({ line }) => (line.on ? [{ line, block: line.on }] : []));
  if (blocks.length < 0.5 * entries.length) return null;
  const colour: Rgb = commonestColour(page.rgb, pixelsIn(page, place));
  if (colourDistance(colour, [255, 255, 255]) < 20) return null;
  const edge = (of: 'x0' | 'x1' | 'y0' | 'y1') =>
    upperMedian(
      blocks.map(({ line, block }) => block[of] - (of[0] === 'x' ? (line.x0 + line.x1) / 2 : middle(line))),
    );
  const [x, y] = [(place.x0 + place.x1) / 2, middle(place)];
  return {
    x0: Math.round(x + edge('x0')),
    x1: Math.round(x + edge('x1')),
    y0: Math.round(y + edge('y0')),
    y1: Math.round(y + edge('y1')),
    colour,
  };
}

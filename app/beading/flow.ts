import { timerSeconds } from './clock.ts';
import type { BeadingGuide } from './types.ts';

/** How many beads there are, how many lie in colours marked done, and that as a percentage. */
export function colorProgress({ list, done }: BeadingGuide) {
  const count = (colors: typeof list) => colors.reduce((sum, color) => sum + color.count, 0);
  const total = count(list);
  const beaded = count(list.filter(({ hex }) => done.has(hex)));
  return { total, beaded, percent: total ? Math.round((beaded / total) * 100) : 0 };
}

export const allDone = ({ list, done }: BeadingGuide): boolean =>
  list.length > 0 && list.every(({ hex }) => done.has(hex));

/** Whether anything has been beaded yet, or the clock has run. */
export const isBegun = ({ done, mark, block, timer }: BeadingGuide): boolean =>
  done.size + mark.set.size + block.done.size + timerSeconds(timer) > 0;

/** The next colour in the order of beading; null when all are done. */
export const firstUndone = ({ list, done }: BeadingGuide): string | null =>
  list.find(({ hex }) => !done.has(hex))?.hex ?? null;

/** From all lit, a step counts from the first colour. */
export function stepColour(bd: BeadingGuide, direction: 1 | -1): void {
  const { length } = bd.list;
  if (!length) return;
  const at = Math.max(
    0,
    bd.list.findIndex(({ hex }) => hex === bd.currentHex),
  );
  bd.currentHex = bd.list[(at + direction + length) % length].hex;
}

export function finishColor(bd: BeadingGuide): void {
  if (bd.currentHex) bd.done.add(bd.currentHex);
  bd.currentHex = firstUndone(bd);
}

/** Swaps a colour with its neighbour in the order of beading. */
export function moveColor({ list }: BeadingGuide, from: number, by: 1 | -1): void {
  const to = from + by;
  if (to < 0 || to >= list.length) return;
  [list[from], list[to]] = [list[to], list[from]];
}

/** Forgets all progress; the view and its aids stay as they are. */
export function restartGuide(bd: BeadingGuide): void {
  bd.done.clear();
  bd.mark.set.clear();
  bd.block.done.clear();
  bd.block.active = -1;
  bd.timer.acc = 0;
  bd.timer.startTs = Date.now();
  bd.currentHex = null;
}

/** Adds what isn't in the set and takes out what is. */
export function toggle<Item>(set: Set<Item>, item: Item): void {
  if (!set.delete(item)) set.add(item);
}

import { timerSeconds } from './clock.ts';
import type { BeadingGuide } from './types.ts';

/** How many beads there are, how many lie in colours marked done, and that as a percentage. */
export function colourProgress({ list, done }: BeadingGuide) {
  const count = (colours: typeof list) => colours.reduce((sum, colour) => sum + colour.count, 0);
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
export function stepColour(guide: BeadingGuide, direction: 1 | -1): void {
  const { length } = guide.list;
  if (!length) return;
  const at = Math.max(
    0,
    guide.list.findIndex(({ hex }) => hex === guide.currentHex),
  );
  guide.currentHex = guide.list[(at + direction + length) % length].hex;
}

export function finishColour(guide: BeadingGuide): void {
  if (guide.currentHex) guide.done.add(guide.currentHex);
  guide.currentHex = firstUndone(guide);
}

/** Swaps a colour with its neighbour in the order of beading. */
export function moveColour({ list }: BeadingGuide, from: number, by: 1 | -1): void {
  const to = from + by;
  if (to < 0 || to >= list.length) return;
  [list[from], list[to]] = [list[to], list[from]];
}

/** Forgets all progress; the view and its aids stay as they are. */
export function restartGuide(guide: BeadingGuide): void {
  guide.done.clear();
  guide.mark.set.clear();
  guide.block.done.clear();
  guide.block.active = -1;
  guide.timer.seconds = 0;
  guide.timer.since = Date.now();
  guide.currentHex = null;
}

/** Adds what isn't in the set and takes out what is. */
export function toggle<Item>(set: Set<Item>, item: Item): void {
  if (!set.delete(item)) set.add(item);
}

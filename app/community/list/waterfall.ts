import type { CommunityItem } from '../item.ts';

export type Sort = 'rec' | 'new' | 'hot';

/** The patterns that are shown, in order. `rec` is the library's own order. */
export function chosenItems(
  items: CommunityItem[],
  theme: string,
  sort: Sort,
  blocked: string[],
): CommunityItem[] {
  const kept = items.filter(
    (item) =>
      (theme === 'all' || item.theme === theme) && !(item.authorKey && blocked.includes(item.authorKey)),
  );
  if (sort === 'rec') return kept;
  const by = sort === 'new' ? 'ts' : 'hot';
  return kept.sort((one, other) => (other[by] ?? 0) - (one[by] ?? 0));
}

export interface Card {
  item: CommunityItem;
  w: number;
  h: number;
  column: 0 | 1;
  top: number;
  bottom: number;
}

/** What a card adds below its picture, and the space between two cards, in layout pixels. */
const WORDS = 63;
const GAP = 12;

/** Gives each card its place without drawing it: below the column that is shorter so far. */
export function layOut(items: CommunityItem[], width: number): { cards: Card[]; height: number } {
  const columnWidth = (width - GAP) / 2;
  const estimates = [0, 0];
  const bottoms = [0, 0];
  const cards = items.map((item): Card => {
    const w = item.w || item.size || 1;
    const h = item.h || item.size || 1;
    const column = estimates[0] <= estimates[1] ? 0 : 1;
    estimates[column] += (h / w) * 100 + 56;
    const top = bottoms[column];
    const bottom = top + (item.imgUrl ? h / w : 1) * columnWidth + WORDS;
    bottoms[column] = bottom + GAP;
    return { item, w, h, column, top, bottom };
  });
  return { cards, height: Math.max(...bottoms) };
}

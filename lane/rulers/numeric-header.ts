import { groupBy } from '../math/group.ts';
/**
 * A header's numbers are read at every second cell. The number that the first cell would carry by the text of crop
 * `index`; null for a text that is no number of a row of `fullLength` cells. Crops that agree confirm the lattice.
 */
export function headerOffset(text: string, index: number, fullLength: number): number | null {
  if (!/^[0-9]{1,3}$/.test(text) || Number(text) > fullLength + 1) return null;
  return Number(text) - 2 * index;
}

/** Where the next batch of crops ends: when it adds no vote, the crops left can't bring `needed` votes together. */
export function numericHeaderRoundEnd(crops: number, needed: number, votes: number): number {
  return Math.min(crops, Math.max(12, crops - needed + votes + 1));
}

/** How many crops must agree before a row of cells counts as a ruler. */
export const headerVotes = (fullLength: number): number => Math.max(6, Math.ceil(0.3 * fullLength));

/** Whether the texts of every second cell are those of a ruler that a chart prints inside its frame. */
export function isNumericHeader(texts: readonly string[], fullLength: number): boolean {
  const groups = groupBy(texts.keys(), (index) => headerOffset(texts[index], index, fullLength));
  const [largest, second] = [...groups.values()].sort((a, b) => b.length - a.length);
  if (!largest || largest.length < headerVotes(fullLength) || largest.length === second?.length) return false;
  return 2 * (largest[largest.length - 1] - largest[0]) >= 0.4 * fullLength;
}

/** Reads a possible header's cells, with `stopOnImpossible` only until it can't be one any more. */
export async function readNumericHeader<Box>(
  boxes: readonly Box[],
  fullLength: number,
  read: (boxes: readonly Box[]) => Promise<string[]>,
  stopOnImpossible: boolean,
): Promise<string[]> {
  if (!stopOnImpossible || boxes.length <= 12) return read(boxes);
  const needed = headerVotes(fullLength);
  const votes = new Map<number, number>();
  const texts: string[] = [];
  let best = 0;
  do {
    const end = Math.max(texts.length + 1, numericHeaderRoundEnd(boxes.length, needed, best));
    const batch = boxes.slice(texts.length, end);
    const part = await read(batch);
    if (part.length !== batch.length) return read(boxes);
    for (const text of part) {
      const offset = headerOffset(text, texts.length, fullLength);
      texts.push(text);
      if (offset === null) continue;
      votes.set(offset, (votes.get(offset) ?? 0) + 1);
      best = Math.max(best, votes.get(offset) ?? 0);
    }
  } while (texts.length < boxes.length && best + boxes.length - texts.length >= needed);
  return texts;
}

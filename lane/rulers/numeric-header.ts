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

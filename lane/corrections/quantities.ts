import { codeKey } from '../colour/codes.ts';
import type { Legend } from '../legend/legend.ts';

/** How many beads some printed quantities tell of, and by how many the grid's counts of single colours differ from them. */
export function weighCounts(
  quantities: Iterable<readonly [code: string, quantity: number]>,
  counts: ReadonlyMap<string, number>,
): { printed: number; astray: number } {
  let [printed, astray] = [0, 0];
  for (const [code, quantity] of quantities) {
    printed += quantity;
    astray += Math.abs(quantity - (counts.get(code) ?? 0));
  }
  return { printed, astray };
}

/** The declared quantities by code in normal form; of two keys of one code the first counts. */
export function quantitiesOf(legend: Legend): Map<string, number | null> {
  const quantities = new Map<string, number | null>();
  for (const [key, quantity] of Object.entries(legend)) {
    if (!quantities.has(codeKey(key))) quantities.set(codeKey(key), quantity);
  }
  return quantities;
}

/** A code with hardly a cell of those declared: either its cells were misread, or the key was. */
export const isMissing = (count = 0, quantity: number | null = 0): boolean => count <= 0.05 * (quantity ?? 0);

import type { StripChip } from './bottom-strip.ts';
import { believedQuantity } from './quantity.ts';

export interface StripLegend {
  declared: Record<string, number>;
  /** Codes whose quantity was read; those of the others were counted in the grid. */
  printed: Set<string>;
}

const FEWEST_KEYS = 3;
/** Codes that no chip names are still in the key when the grid shows so many beads of them. */
const MANY_BEADS = 20;

/** Makes a key of chips and the grid's counts; null when too few of its quantities could be read. */
export function legendOfStrip(
  chips: readonly StripChip[],
  counts: ReadonlyMap<string, number>,
): StripLegend | null {
  if (chips.length < FEWEST_KEYS) return null;
  const declared: Record<string, number> = {};
  const printed = new Set<string>();
  for (const { code, digits } of chips) {
    if (code in declared) continue;
    const count = counts.get(code) ?? 0;
    const quantity = digits && believedQuantity(digits, count);
    // One of the two must be wrong, and the grid's count does no harm.
    const isAbsurd = quantity !== null && count > 0 && (quantity < 0.5 * count || quantity > 2 * count);
    if (quantity !== null && !isAbsurd) {
      declared[code] = quantity;
      printed.add(code);
    } else if (count) declared[code] = count;
  }
  if (printed.size < Math.ceil(Object.keys(declared).length / 2)) return null;
  for (const [code, count] of counts) if (count >= MANY_BEADS) declared[code] ??= count;
  return Object.keys(declared).length < FEWEST_KEYS ? null : { declared, printed };
}

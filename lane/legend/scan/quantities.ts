import type { Evidence } from './evidence.ts';
import { countTolerance } from './items.ts';

/** A block that was given another code may have its quantity read anew: by the reader that the new code's count bears out. */
export function rereadMoved({ items, grid }: Evidence): void {
  for (const item of items) {
    const { code, quantity, secondQuantity, movedFrom } = item;
    const cells = grid.counts.get(code);
    if (!movedFrom || quantity === null || secondQuantity === null || cells === undefined) continue;
    const off = Math.abs(quantity - cells);
    if (off > countTolerance(cells) && Math.abs(secondQuantity - cells) < off) item.quantity = secondQuantity;
  }
}

/** Replaces quantities that lie far from what the grid shows by its count. */
export function replaceImplausible({ items, grid }: Evidence, tally: readonly number[] | null): void {
  for (const [i, item] of items.entries()) {
    const { code, quantity, isByColour } = item;
    if (quantity === null || isByColour) continue;
    const cells = grid.counts.get(code);
    const alike = tally && tally[i] >= 8 ? tally[i] : undefined;
    if (cells === undefined && alike === undefined) continue;
    const off = (count: number | undefined) => (count === undefined ? Infinity : Math.abs(count - quantity));
    const nearest = (off(cells) <= off(alike) ? cells : alike) as number;
    const tolerance = Math.max(4, Math.ceil(0.12 * nearest));
    if (Math.abs(quantity - nearest) <= tolerance) continue;
    const isCounted = cells !== undefined && Math.abs(cells - nearest) <= tolerance;
    const isWild = Math.max(nearest, quantity) >= 5 * Math.min(nearest, quantity);
    if (!isCounted && quantity > 0 && isWild) continue;
    item.quantity = nearest;
    item.isCounted = true;
  }
}

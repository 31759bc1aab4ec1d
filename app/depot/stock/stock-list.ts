/*
 * Turns the stored amounts of the active warehouse into what the stock page shows: sorted groups
 * of colours, and two totals. It only reads the store it is given.
 */
import { bySeries, type DepotBead, getBead } from '../beads.ts';
import { activeWarehouse, type DepotStore } from '../store.ts';

export interface StockItem extends DepotBead {
  onHand: number;
  isLow: boolean;
}

interface Order {
  label: string;
  compare: (one: StockItem, other: StockItem) => number;
}

/**
 * `code` leaves the order of each series as it is, `avail` puts the smallest stock first and
 * `onhand` the largest. `satisfies` keeps the keys literal, so `StockOrder` follows from them.
 */
export const STOCK_ORDERS = {
  code: { label: '色号', compare: () => 0 },
  avail: { label: '有效库存', compare: (one, other) => one.onHand - other.onHand },
  onhand: { label: '在手量', compare: (one, other) => other.onHand - one.onHand },
} satisfies Record<string, Order>;

export type StockOrder = keyof typeof STOCK_ORDERS;

/** The active warehouse's colours by series. Equal stocks follow their codes. */
export function stockBySeries(store: DepotStore, order: StockOrder): [series: string, items: StockItem[]][] {
  const { lowStock } = store.thresholds;
  const items = Object.entries(activeWarehouse(store)?.beads ?? {}).flatMap(([id, { qty }]) => {
    // An id that `getBead` doesn't know is left out of the list.
    const bead = getBead(id);
    return bead ? [{ ...bead, onHand: qty, isLow: qty < lowStock }] : [];
  });
  const { compare } = STOCK_ORDERS[order];
  // Array sorting is stable, so colours that compare as 0 keep their places.
  return [...bySeries(items)].map(([series, members]) => [series, members.sort(compare)]);
}

interface StockSums {
  onHand: number;
  /** Colours of which there is at least one bead. */
  kinds: number;
}

/**
 * A forced booking can leave a stock below 0. It lowers the sum but isn't a kind: 20, 0 and -10
 * give 10 on hand and 1 kind.
 */
export function stockSums(beads: Record<string, { qty: number }>): StockSums {
  const amounts = Object.values(beads).map(({ qty }) => qty);
  return {
    onHand: amounts.reduce((sum, qty) => sum + qty, 0),
    kinds: amounts.filter((qty) => qty > 0).length,
  };
}

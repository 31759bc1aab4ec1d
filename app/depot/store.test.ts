import { beforeEach, expect, test, vi } from 'vitest';
import {
  activeWarehouse,
  addStock,
  addWarehouse,
  allocate,
  clearShortages,
  clearWarehouse,
  type DepotStore,
  deleteWarehouse,
  readDepot,
  receiveShortage,
  recordShortages,
  removeBead,
  removeShortage,
  renameWarehouse,
  setStock,
  shortagesOf,
  switchWarehouse,
} from './store.ts';

const KEY = 'zqlt_bean_depot';
const A1 = 'mard-A1';

let stored: Record<string, string>;
/** The storage call that fails, counted from 1. */
let failing: number;
/**
 * Storage calls made so far, reads and writes alike.
 */
let calls: number;

const stock = (qty: number) => ({ qty, undelivered: 0 });
/**
 * In the present form, so reading it migrates nothing. The active warehouse has 20 of A1 and 90 on
 * its list to buy; the other has 700 and no list, which makes a mix-up show.
 */
const COUNTED = {
  version: 2,
  activeWh: 'main',
  warehouses: {
    main: { id: 'main', name: '主仓库', beads: { [A1]: stock(20) }, replenish: { [A1]: 90 } },
    wh_1: { id: 'wh_1', name: '学校', beads: { [A1]: stock(700) } },
  },
  thresholds: { lowStock: 300, replenishBatch: 500 },
  auditLog: [],
  seededDemo: false,
};

/**
 * Reads the storage each time. After setting `failing`, mind that this counts as a call too.
 */
const active = () => activeWarehouse(readDepot().store);
const onHand = () => active()?.beads[A1]?.qty;

beforeEach(() => {
  stored = { [KEY]: JSON.stringify(COUNTED) };
  failing = calls = 0;
  const attempt = () => {
    // `calls` is at least 1 here, so a `failing` of 0 refuses nothing.
    if (++calls === failing) throw new Error('refused');
  };
  vi.stubGlobal('localStorage', {
    getItem(key: string) {
      attempt();
      // A real `localStorage` answers null, not undefined, for a missing key.
      return stored[key] ?? null;
    },
    setItem(key: string, text: string) {
      attempt();
      stored[key] = text;
    },
  });
});

test.each<[string, () => unknown]>([
  ['another warehouse', () => switchWarehouse('wh_1')],
  ['a new warehouse', () => addWarehouse('家')],
  ['a new name', () => renameWarehouse('main', '家')],
  ['a warehouse less', () => deleteWarehouse('main')],
  ['an empty warehouse', () => clearWarehouse('main')],
  ['a counted stock', () => setStock(A1, 5)],
  ['a delivery', () => addStock([{ id: A1, qty: 5, delivered: true }])],
  ['a colour less', () => removeBead(A1)],
  ['a stock-out', () => allocate([{ id: A1, qty: 5 }], 'once') === 'booked'],
  ['a shortage', () => recordShortages([{ id: A1, qty: 5 }])],
  ['a shortage bought', () => receiveShortage(A1)],
  ['a shortage less', () => removeShortage(A1)],
  ['no shortages', () => clearShortages()],
])('%s is stored whole, or not at all and said so', (_, change) => {
  const before = stored[KEY];
  // Refuses the first storage call, then the second and so on, until the change gets by with fewer
  // calls than `failing`. With two calls, rounds 1 and 2 must answer false and leave the text
  // alone, and round 3 must succeed. Each round can start from the same depot because the failed
  // ones changed nothing.
  for (failing = 1; ; failing++) {
    calls = 0;
    const isDone = change();
    if (calls < failing) {
      expect([isDone, stored[KEY] === before]).toEqual([true, false]);
      return;
    }
    expect([isDone, stored[KEY]]).toEqual([false, before]);
  }
});

test('what cannot be understood is never lost', () => {
  stored[KEY] = '{"warehouses":';
  expect(readDepot()).toMatchObject({ trouble: 'damaged', store: { warehouses: { main: { beads: {} } } } });
  // Reading damaged text writes nothing. Only the change below replaces it, and the old text must
  // then be found under some key.
  expect(stored).toEqual({ [KEY]: '{"warehouses":' });
  expect(setStock(A1, 5)).toBe(true);
  expect(Object.values(stored)).toContain('{"warehouses":');
  expect([onHand(), readDepot().trouble]).toEqual([5, null]);

  stored[KEY] = '{"version":3,"rooms":[]}';
  // A later version without `warehouses` can't be read as a depot, so changes are refused rather
  // than written over it.
  expect([readDepot().trouble, setStock(A1, 5)]).toEqual(['newer', false]);
  expect(stored[KEY]).toBe('{"version":3,"rooms":[]}');

  failing = 1;
  calls = 0;
  expect(readDepot().trouble).toBe('unreadable');
});

test('a newer store of the same form keeps what only the newer app knows', () => {
  // Here `warehouses` is there, so the higher version alone doesn't stop the change, and neither
  // the version nor the unknown field is touched.
  stored[KEY] = JSON.stringify({ ...COUNTED, version: 3, shelf: 'left' });
  expect(setStock(A1, 5)).toBe(true);
  expect(JSON.parse(stored[KEY])).toMatchObject({ version: 3, shelf: 'left' });
  expect(onHand()).toBe(5);
});

test('the first use makes a warehouse; the first form of the store keeps its warehouses only', () => {
  stored = {};
  expect(readDepot().store.warehouses).toEqual({ main: { id: 'main', name: '主仓库', beads: {} } });
  // Reading alone has stored the new depot.
  expect(JSON.parse(stored[KEY]).version).toBe(2);

  // Without a version the store counts as version 1. Migrating empties the beads of every
  // warehouse, but the list to buy stays.
  const { version: _, ...first } = COUNTED;
  stored[KEY] = JSON.stringify(first);
  readDepot();
  const { version, warehouses } = JSON.parse(stored[KEY]) as DepotStore;
  expect([version, warehouses.wh_1, warehouses.main.replenish]).toEqual([
    2,
    { id: 'wh_1', name: '学校', beads: {} },
    { [A1]: 90 },
  ]);
});

test('a stock-out counts once, and asks before the stock falls below 0', () => {
  // The same bead twice: each half would fit into 20, together they need 30. The needs must be
  // added up before they are compared.
  const halves = [15, 15].map((qty) => ({ id: A1, qty }));
  expect(allocate(halves, 'first')).toEqual([{ id: A1, onHand: 20, need: 30 }]);
  expect(onHand()).toBe(20);
  // The refused try has not used up the key. Forced, 20 - 30 gives -10, and the third try finds
  // the key in the log although it isn't forced.
  expect([allocate(halves, 'first', true), onHand()]).toEqual(['booked', -10]);
  expect([allocate(halves, 'first'), onHand()]).toEqual(['duplicate', -10]);
  // Exactly one entry: neither the refusal nor the duplicate was logged.
  expect(readDepot().store.auditLog).toMatchObject([{ whId: 'main', items: halves, forced: true }]);
  switchWarehouse('wh_1');
  // A key counts for each warehouse by itself, so 'first' books again here: 700 - 30 = 670.
  expect([allocate(halves, 'first'), onHand()]).toEqual(['booked', 670]);
});

// Fractions are cut towards 0, NaN becomes 0, and what is too large stops at 2 ** 31 - 1.
test.each([
  [10.7, 10],
  [-3.5, -3],
  [Number.NaN, 0],
  [3_000_000_000, 2_147_483_647],
])('a stock of %d is kept as %d', (typed, kept) => {
  setStock(A1, typed);
  expect(onHand()).toBe(kept);
});

test('beads on their way count once they are there', () => {
  setStock(A1, -5);
  addStock([
    { id: A1, qty: 5, delivered: true },
    { id: A1, qty: 500, delivered: false },
  ]);
  // The delivered 5 lift -5 to 0. The 500 on their way leave `qty` alone.
  expect(active()?.beads[A1]).toEqual({ qty: 0, undelivered: 500 });
});

test('shortages add up until they are bought', () => {
  recordShortages([{ id: A1, qty: 10 }]);
  recordShortages([
    { id: 'mard-A10', qty: 3 },
    { id: 'mard-A2', qty: 4 },
  ]);
  const list = () => shortagesOf(active() as NonNullable<ReturnType<typeof active>>);
  // 90 and 10 make 100. A2 comes before A10 although it was recorded later and plain text order
  // would put it last.
  expect(list().map(({ code, qty }) => [code, qty])).toEqual([
    ['A1', 100],
    ['A2', 4],
    ['A10', 3],
  ]);
  // Evaluated from left to right: 20 + 100 gives 120, and the second call finds the entry gone.
  expect([receiveShortage(A1), onHand(), receiveShortage(A1)]).toEqual([true, 120, false]);
});

test('one warehouse always remains, and is the active one', () => {
  // Deleting the active warehouse makes a remaining one active; deleting that one is refused.
  expect([deleteWarehouse('main'), active()?.name, deleteWarehouse('wh_1')]).toEqual([true, '学校', false]);
  addWarehouse('家');
  // A new warehouse lists every colour of the default brand at 0 and is active at once.
  expect(Object.keys(active()?.beads ?? {})).toHaveLength(291);
});

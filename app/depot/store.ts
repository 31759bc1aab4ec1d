import * as v from 'valibot';
import { changeRecord, examineRecord } from '../shell/storage.ts';
import { beadsOfBrand, DEFAULT_BRAND, type DepotBead, getBead, naturalCodeCompare } from './beads.ts';

const DEPOT_KEY = 'zqlt_bean_depot';
const VERSION = 2;

const stockRecord = v.looseObject({
  /** Beads on hand; below 0 after a booking that took more than there was. */
  qty: v.fallback(v.number(), 0),
  /** Beads on their way. They count nowhere yet. */
  undelivered: v.fallback(v.number(), 0),
});

const warehouse = v.looseObject({
  id: v.string(),
  name: v.string(),
  /** By bead id. */
  beads: v.record(v.string(), stockRecord),
  /** Beads to buy, by bead id. */
  replenish: v.optional(v.record(v.string(), v.number())),
});

/** Only what repeated bookings are told by; the rest, which nothing reads, would slow down every look at a long log. */
const auditEntry = v.looseObject({ id: v.string(), whId: v.string(), key: v.nullable(v.string()) });

/** Fields that this app doesn't know stay: a newer one may have put them there. */
const depotStore = v.looseObject({
  version: v.optional(v.number(), 1),
  activeWh: v.string(),
  /** By id, in the order in which they were made. */
  warehouses: v.record(v.string(), warehouse),
  thresholds: v.optional(v.looseObject({ lowStock: v.number(), replenishBatch: v.number() }), {
    lowStock: 300,
    replenishBatch: 500,
  }),
  /** Newest first. */
  auditLog: v.optional(v.array(auditEntry), []),
  seededDemo: v.optional(v.boolean(), false),
});

/** A store of a later form, which only a newer app can read. */
const laterStore = v.object({ version: v.pipe(v.number(), v.minValue(VERSION + 1)) });
const anyStore = v.union([depotStore, laterStore]);

export type DepotStore = v.InferOutput<typeof depotStore>;
export type Warehouse = v.InferOutput<typeof warehouse>;
type StockRecord = v.InferOutput<typeof stockRecord>;
type AnyStore = v.InferOutput<typeof anyStore>;

const isKnown = (store: AnyStore): store is DepotStore => 'warehouses' in store;

const defaultStore = (): DepotStore => ({
  version: VERSION,
  activeWh: 'main',
  warehouses: { main: { id: 'main', name: '主仓库', beads: {} } },
  thresholds: { lowStock: 300, replenishBatch: 500 },
  auditLog: [],
  seededDemo: false,
});

/** The first form counted its stock differently, so only its warehouses and lists to buy are taken over. */
function migrate(store: DepotStore): DepotStore {
  if (store.version >= VERSION) return store;
  for (const each of Object.values(store.warehouses)) each.beads = {};
  return { ...store, version: VERSION, auditLog: [], seededDemo: false };
}

export interface DepotReading {
  /** An empty depot when there is trouble. */
  store: DepotStore;
  /** Why the stored stock can't be shown: storage refuses, its text is damaged, or a newer app wrote it. */
  trouble: 'unreadable' | 'damaged' | 'newer' | null;
}

/** The depot as it is stored now. */
export function readDepot(): DepotReading {
  const { record, trouble } = examineRecord(DEPOT_KEY, anyStore);
  if (record && !isKnown(record)) return { store: defaultStore(), trouble: 'newer' };
  const store = record ? migrate(record) : defaultStore();
  if (!trouble && store.version !== record?.version) changeDepot(() => true);
  return { store, trouble };
}

/** Every change takes this road. `change` answers whether there was something to change; true once it is stored. */
function changeDepot(change: (store: DepotStore) => boolean): boolean {
  return changeRecord(DEPOT_KEY, anyStore, (record) => {
    if (record && !isKnown(record)) return null;
    const store = record ? migrate(record) : defaultStore();
    return change(store) ? store : null;
  });
}

export const activeWarehouse = (store: DepotStore): Warehouse | undefined => store.warehouses[store.activeWh];

const changeWarehouse = (id: string, change: (warehouse: Warehouse) => boolean): boolean =>
  changeDepot(({ warehouses }) => Object.hasOwn(warehouses, id) && change(warehouses[id]));

const changeActive = (change: (warehouse: Warehouse) => boolean): boolean =>
  changeDepot((store) => {
    const active = activeWarehouse(store);
    return active !== undefined && change(active);
  });

// Warehouses

export function switchWarehouse(id: string): boolean {
  return changeDepot((store) => {
    if (!Object.hasOwn(store.warehouses, id)) return false;
    store.activeWh = id;
    return true;
  });
}

/** The new warehouse lists every colour, and becomes the active one. */
export function addWarehouse(name: string): boolean {
  return changeDepot((store) => {
    const id = `wh_${Date.now().toString(36)}`;
    const beads = Object.fromEntries(beadsOfBrand(DEFAULT_BRAND).map((bead) => [bead.id, noStock()]));
    store.warehouses[id] = { id, name, beads };
    store.activeWh = id;
    return true;
  });
}

export function renameWarehouse(id: string, name: string): boolean {
  return changeWarehouse(id, (warehouse) => {
    warehouse.name = name;
    return true;
  });
}

/** The last one stays. */
export function deleteWarehouse(id: string): boolean {
  return changeDepot((store) => {
    const others = Object.keys(store.warehouses).filter((other) => other !== id);
    if (!others.length || !Object.hasOwn(store.warehouses, id)) return false;
    delete store.warehouses[id];
    if (store.activeWh === id) store.activeWh = others[0];
    return true;
  });
}

/** Sets every colour to 0; the colours stay listed. */
export function clearWarehouse(id: string): boolean {
  return changeWarehouse(id, ({ beads }) => {
    for (const bead of Object.keys(beads)) beads[bead] = noStock();
    return true;
  });
}

// Stock of the active warehouse

const noStock = (): StockRecord => ({ qty: 0, undelivered: 0 });

/** A whole number that others can read too, who store it in 32 bits; nothing for what is no number. */
const wholeNumber = (value: number): number =>
  Math.max(-(2 ** 31), Math.min(2 ** 31 - 1, Math.trunc(value) || 0));

export const onHand = ({ beads }: Warehouse, beadId: string): number => beads[beadId]?.qty ?? 0;

export function setStock(beadId: string, qty: number): boolean {
  return changeActive(({ beads }) => {
    beads[beadId] = { ...noStock(), ...beads[beadId], qty: wholeNumber(qty) };
    return true;
  });
}

interface Delivery {
  id: string;
  qty: number;
  /** Beads on their way don't count as on hand. */
  delivered: boolean;
}

/** Books all of them, or none when they can't be stored. */
export function addStock(deliveries: Delivery[]): boolean {
  return changeActive((warehouse) => {
    for (const delivery of deliveries) receive(warehouse, delivery);
    return true;
  });
}

function receive({ beads }: Warehouse, { id, qty, delivered }: Delivery): void {
  const stock = { ...noStock(), ...beads[id] };
  if (delivered) stock.qty = wholeNumber(stock.qty + qty);
  else stock.undelivered = Math.max(0, wholeNumber(stock.undelivered + qty));
  beads[id] = stock;
}

export function removeBead(beadId: string): boolean {
  return changeActive(({ beads }) => beadId in beads && delete beads[beadId]);
}

// Stock-out

export type BeadQuantity = { id: string; qty: number };

export interface Deficit {
  id: string;
  onHand: number;
  need: number;
}

/** The beads of which a warehouse has less than is asked for, with all that is asked of each. */
function findDeficits(warehouse: Warehouse, items: BeadQuantity[]): Deficit[] {
  const needs = new Map<string, number>();
  for (const { id, qty } of items) needs.set(id, (needs.get(id) ?? 0) + qty);
  return [...needs]
    .map(([id, need]) => ({ id, onHand: onHand(warehouse, id), need }))
    .filter((deficit) => deficit.onHand < deficit.need);
}

type Allocation = 'booked' | 'duplicate' | 'failed' | Deficit[];

/**
 * Takes beads out of the active warehouse, once for each `key`. When there are too few, it answers which and books
 * nothing, unless `force` lets the stock fall below 0.
 */
export function allocate(items: BeadQuantity[], key: string, force = false): Allocation {
  let outcome: Allocation = 'booked';
  const isStored = changeDepot((store) => {
    const active = activeWarehouse(store);
    if (!active) return false;
    // Asked first: the booking itself may have emptied the stock.
    if (store.auditLog.some((entry) => entry.key === key && entry.whId === active.id)) {
      outcome = 'duplicate';
      return false;
    }
    const deficits = findDeficits(active, items);
    if (deficits.length && !force) {
      outcome = deficits;
      return false;
    }
    for (const { id, qty } of items) {
      active.beads[id] = { ...noStock(), ...active.beads[id], qty: onHand(active, id) - qty };
    }
    store.auditLog.unshift({ id: auditId(), ts: Date.now(), whId: active.id, items, forced: force, key });
    return true;
  });
  return isStored || outcome !== 'booked' ? outcome : 'failed';
}

const auditId = (): string => `A${Date.now().toString(36)}${Math.floor(Math.random() * 1000).toString(36)}`;

// Beads to buy, of the active warehouse

/** Adds to what is on the list already. */
export function recordShortages(shortages: BeadQuantity[]): boolean {
  return changeActive((warehouse) => {
    const list = { ...warehouse.replenish };
    for (const { id, qty } of shortages) list[id] = (list[id] ?? 0) + qty;
    warehouse.replenish = list;
    return true;
  });
}

/** In the order of their codes. */
export const shortagesOf = ({ replenish = {} }: Warehouse): (DepotBead & BeadQuantity)[] =>
  Object.entries(replenish)
    .flatMap(([id, qty]) => {
      const bead = getBead(id);
      return bead && qty > 0 ? [{ ...bead, qty }] : [];
    })
    .sort((one, other) => naturalCodeCompare(one.code, other.code));

/** The beads have been bought: they go from the list into the stock. */
export function receiveShortage(beadId: string): boolean {
  return changeActive((warehouse) => {
    const qty = warehouse.replenish?.[beadId] ?? 0;
    if (qty <= 0) return false;
    receive(warehouse, { id: beadId, qty, delivered: true });
    delete warehouse.replenish?.[beadId];
    return true;
  });
}

export function removeShortage(beadId: string): boolean {
  return changeActive(({ replenish }) => replenish !== undefined && delete replenish[beadId]);
}

export function clearShortages(): boolean {
  return changeActive((warehouse) => {
    warehouse.replenish = {};
    return true;
  });
}

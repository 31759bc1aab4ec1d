import type { BeadAmount, ParsedBeadText } from '../bead-text.ts';
import type { DepotBead } from '../beads.ts';
import type { BeadQuantity, Warehouse } from '../store.ts';

export type Mode = 'in' | 'out';
export type Tab = 'batch' | 'manual' | 'import' | 'kit';

export interface FormRow {
  bead: DepotBead | null;
  /** As typed, so that a field never changes under the fingers. */
  amount: string;
  /** Only stock-in: false while the beads are on their way. */
  delivered: boolean;
}

/** What is being booked. */
export interface BookingForm {
  mode: Mode;
  warehouse: Warehouse | undefined;
  tab: Tab;
  rows: FormRow[];
  text: string;
  parsed: ParsedBeadText | null;
  note: string;
  /** Names this booking, so that it counts once however often it is confirmed. */
  key: string;
  isBooked: boolean;
}

/** No 0 stands in a field, where a finger could set the cursor before it and make 500 into 5000. */
const shownAmount = (qty: number): string => (qty ? String(qty) : '');

const newRow = (bead: DepotBead | null = null, qty = 0): FormRow => ({
  bead,
  amount: shownAmount(qty),
  delivered: true,
});

export const newForm = (mode: Mode, warehouse: Warehouse | undefined): BookingForm => ({
  mode,
  warehouse,
  tab: 'batch',
  rows: [newRow()],
  text: '',
  parsed: null,
  note: '',
  key: `issue-${Date.now()}`,
  isBooked: false,
});

/** Whole beads, none for what is no number. */
export const quantityOf = ({ amount }: FormRow): number => Math.max(0, Math.trunc(Number(amount)) || 0);

export function changeQuantity(row: FormRow, by: number): void {
  row.amount = shownAmount(Math.max(0, quantityOf(row) + by));
}

export function addRow(form: BookingForm): void {
  form.rows.push(newRow());
}

/** One row always remains to be filled in. */
export function deleteRow(form: BookingForm, row: FormRow): void {
  form.rows = form.rows.filter((other) => other !== row);
  if (!form.rows.length) addRow(form);
}

export function fillRows(form: BookingForm, items: BeadAmount[]): void {
  form.rows = items.map((item) => newRow(item, item.qty));
  form.text = '';
  form.parsed = null;
  form.tab = 'batch';
}

/** The rows that say which bead and how many. */
export const bookable = (form: BookingForm): (BeadQuantity & { delivered: boolean })[] =>
  form.rows.flatMap((row) =>
    row.bead && quantityOf(row) > 0
      ? [{ id: row.bead.id, qty: quantityOf(row), delivered: row.delivered }]
      : [],
  );

export const isFilledIn = (form: BookingForm): boolean =>
  form.text.trim() !== '' || bookable(form).length > 0;

import type { Rgb } from '../../colour/lab.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { Block } from './blocks.ts';
import type { Wording } from './wording.ts';

/** One colour of a legend. */
export interface LegendEntry {
  /** Normal form: "H2". */
  code: string;
  /** As printed; null where none was found or it can't be told. */
  quantity: number | null;
  /** The block's colour; null for print without a block. */
  colour: Rgb | null;
  box: PixelBox;
  /** How surely code and quantity were read, 0 to 1. */
  codeSure: number;
  quantitySure: number;
  /** The code's line of print, and the quantity's, which may be the same one. */
  line: Wording;
  quantityLine: Wording | null;
}

/** An entry in the making. */
export interface Draft extends LegendEntry {
  block: Block | null;
}

/** From here on a printed quantity is taken as read, whatever the grid shows. */
const SURE = 0.7;

/** An entry's quantity where it was surely read, or the grid shows as many; else null. */
export function readQuantity(
  { code, quantity, quantitySure }: LegendEntry,
  counts: ReadonlyMap<string, number>,
): number | null {
  return quantity === counts.get(code) || quantitySure >= SURE ? quantity : null;
}

/** A key shows quantities for all its colours or for none: up to so many of them were read off something else. */
const MOST_STRAYS = 0.1;
const FEWEST_COLOURS = 5;

/** Drops the few quantities of a key that seems to have none, unless the grid bears them out: a page's number, say. */
export function withoutStrays<Entry extends LegendEntry>(
  key: readonly Entry[],
  counts: ReadonlyMap<string, number>,
): Entry[] {
  const counted = key.filter(({ quantity }) => quantity !== null);
  const isStray = ({ code, quantity }: Entry) => quantity !== null && quantity !== counts.get(code);
  if (key.length < FEWEST_COLOURS || counted.length > Math.max(1, MOST_STRAYS * key.length)) return [...key];
  return key.map((entry) =>
    isStray(entry) ? { ...entry, quantity: null, quantitySure: 0, quantityLine: null } : entry,
  );
}

export const middle = (from: number, to: number) => (from + to) / 2;
export const height = ({ y0, y1 }: PixelBox) => y1 - y0 + 1;

/** How much higher than its letters a line with brackets is. */
const BRACKETS = 1.3;

/** How high a line's letters are. */
export const letterHeight = (line: Wording): number =>
  height(line) / (line.text.includes('(') ? BRACKETS : 1);

/** Whether two boxes stand side by side. */
export const sharesRow = (a: PixelBox, b: PixelBox): boolean =>
  Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0) >= 0.5 * Math.min(height(a), height(b));

/*
 * Turns the string of a legend text into a code, a quantity or both, and sorts texts into rows by
 * position. wordsIn parses with anchored patterns, so a string with other words around it yields
 * nulls; isBoth, isCode and isQuantity then tell the outcomes apart, and a text with neither part
 * matches none of them. rowsOf scales its tolerance by usualHeight.
 */
import type { OcrRead } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { AuditField } from './types.ts';

/** What a text of the legend says: a code, a quantity, or both. */
export interface LegendWords {
  code: string | null;
  qty: number | null;
}

export interface LegendText extends OcrRead, LegendWords {
  box: PixelBox;
  cx: number;
  cy: number;
  /** Read before, and not again. */
  field?: AuditField;
}

/** "x12" is a quantity, not the code X12. */
const TIMES = /^[(（]?[xX×]\s*\d{1,4}[)）]?$/;
const CODE = /^[(（]?([A-Za-z])\s*0*(\d{1,2})[)）]?$/;
const QUANTITY = /^[(（]?[xX×]?\s*(\d{1,4})[)）]?$/;
const BOTH = /^[(（]?([A-Za-z])\s*0*(\d{1,2})\s*[(（*＊×xX]\s*(\d{1,4})\s*[)）]?$/;

export function wordsIn(text: string): LegendWords {
  const trimmed = text.trim();
  const both = BOTH.exec(trimmed);
  // Without the TIMES check x12 would also pass as code X12, and the text would count as both.
  const code = both ?? (TIMES.test(trimmed) ? null : CODE.exec(trimmed));
  const qty = both?.[3] ?? QUANTITY.exec(trimmed)?.[1];
  return {
    code: code && code[1].toUpperCase() + Number(code[2]),
    qty: qty === undefined ? null : Number(qty),
  };
}

export const isBoth = ({ code, qty }: LegendWords): boolean => code !== null && qty !== null;
export const isCode = ({ code, qty }: LegendWords): boolean => code !== null && qty === null;
export const isQuantity = ({ code, qty }: LegendWords): boolean => code === null && qty !== null;

export const usualHeight = (texts: readonly LegendText[]): number =>
  upperMedian(texts.map(({ box }) => box.y1 - box.y0)) || 20;

/** Texts that stand beside each other, each row from left to right. */
export function rowsOf(texts: readonly LegendText[]): LegendText[][] {
  const reach = 0.6 * usualHeight(texts);
  const rows: { cy: number; texts: LegendText[] }[] = [];
  for (const text of [...texts].sort((a, b) => a.cy - b.cy)) {
    // Texts 20 high give a reach of 12, measured from the row's running mean; as they come from
    // top to bottom, a slightly uneven row still holds together.
    const row = rows.find(({ cy }) => Math.abs(cy - text.cy) <= reach);
    if (!row) rows.push({ cy: text.cy, texts: [text] });
    else {
      row.texts.push(text);
      row.cy = row.texts.reduce((sum, { cy }) => sum + cy, 0) / row.texts.length;
    }
  }
  return rows.map((row) => row.texts.sort((a, b) => a.cx - b.cx));
}

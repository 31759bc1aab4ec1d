import { sharesColumn } from '../../image/pixel-box.ts';
import { codeOfColour } from './code-by-colour.ts';
import { type Draft, letterHeight, sharesRow } from './entry.ts';
import { withQuantity } from './wording.ts';

/** A reading that the grid bears out counts when it is so likely; of all others each is rare. */
const POSSIBLE = 0.05;

/** Gives codes that the grid doesn't have, or that a surer line has, to one of the grid's that the line may say as well. */
export function settleCodes(drafts: readonly Draft[], counts: ReadonlyMap<string, number>): void {
  const taken = new Map<string, Draft>();
  for (const draft of drafts) {
    const other = taken.get(draft.code);
    if (counts.has(draft.code) && (!other || draft.codeSure > other.codeSure)) taken.set(draft.code, draft);
  }
  const settled: Draft[] = [];
  for (const draft of drafts) {
    if (taken.get(draft.code) === draft) continue;
    // Large and small pictures of a page may both have shown the line.
    const same = settled.find(({ line }) => sharesColumn(line, draft.line) && sharesRow(line, draft.line));
    if (same) {
      draft.code = same.code;
      continue;
    }
    const open = [...counts.keys()].filter((code) => !taken.has(code));
    // Some colours have several blocks, so one that the grid lacks may also be another line's.
    const near = counts.has(draft.code) ? open : [...counts.keys()];
    const code =
      likelyCode(draft, open) ?? (draft.block && codeOfColour(draft.code, draft.block.colour, near));
    if (!code) continue;
    draft.code = code;
    taken.set(code, draft);
    settled.push(draft);
  }
}

function likelyCode({ line }: Draft, codes: readonly string[]): string | null {
  let best: { code: string | null; chance: number } = { code: null, chance: POSSIBLE };
  for (const code of codes) {
    const printed = code.length === 2 ? [code, `${code[0]}0${code[1]}`] : [code];
    for (const form of printed) {
      const chance = line.chanceOf(line.text.replace(/^[A-Z]\d+/, form));
      if (chance > best.chance) best = { code, chance };
    }
  }
  return best.code;
}

/** Print that hardly looks like the grid's count still says it rather than any other number, each of which is rare. */
const LEAST_LIKE = 0.004;
const RARER = 10;

/** Whether a line may say a colour's own count, of which it has that chance, though it reads like another number. */
export const maySayCount = (chance: number, reading: number): boolean =>
  chance >= LEAST_LIKE && RARER * chance >= reading;

/** In pixels; of lower digits some look just like others. */
const LEGIBLE = 7;

/**
 * Takes the grid's count for a quantity whose print may as well say that. "17" for 117 has lost a digit, and a single
 * digit tells too little to outdo a larger number.
 */
export function settleQuantity(entry: Draft, count: number | undefined): void {
  const { quantity, quantityLine } = entry;
  if (!quantityLine || count === undefined || quantity === count) return;
  const text = withQuantity(quantityLine.text, count);
  const isDoubtful =
    letterHeight(quantityLine) < LEGIBLE ||
    String(count).includes(String(quantity)) ||
    (count >= 10 && (quantity ?? 0) < 10);
  if (maySayCount(quantityLine.chanceOf(text), quantityLine.sure)) entry.quantity = count;
  else if (isDoubtful) entry.quantitySure = 0;
}

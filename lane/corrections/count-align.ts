import { isBlank } from '../cells/crop.ts';
import { codeKey } from '../colour/codes.ts';
import type { EngineContext } from '../core/context.ts';
import type { ModelSession } from '../core/sessions.ts';
import { tally } from '../math/group.ts';
import { sum } from '../math/numeric.ts';
import { type AlignedChart, type Balance, balanceOf, cellsOf } from './balance.ts';
import { fillByColour, readMissed } from './missed-cells.ts';
import { movePartsByColour, swapWithinLetters } from './swaps.ts';

/** A key that declares a smaller share of the beads says little about each code's number. */
const COVERS = 0.7;
const MAX_EMPTIED = 4;
const DOUBTFUL_BEAD = 0.25;

export interface Alignment {
  /** Cells by "A1→A2". */
  moves: Record<string, number>;
  /** Cells emptied, and filled, by code. */
  blanks: Record<string, number>;
  fills: Record<string, number>;
  /** Quantities by code, as "22→25". */
  declFix: Record<string, string>;
}

/** Removes small differences between what a chart's key declares and what was read in its cells. */
export async function alignWithKey(
  ctx: EngineContext,
  chart: AlignedChart,
  model: ModelSession | null,
): Promise<Alignment> {
  const alignment: Alignment = { moves: {}, blanks: {}, fills: {}, declFix: {} };
  const balance = balanceOf(chart);
  const total = sum(balance.declared.values());
  const beads = sum(balance.counts.values());
  if (!ctx.setting('COUNT_ALIGN') || !beads || total < COVERS * beads) return alignment;
  movePartsByColour(ctx, balance, alignment.moves);
  if (Math.abs(total - beads) <= 1) swapWithinLetters(balance, alignment.moves);
  alignment.blanks = emptySurplus(balance);
  if (model) alignment.fills = await readMissed(model, balance);
  for (const [code, cells] of Object.entries(fillByColour(balance))) {
    alignment.fills[code] = (alignment.fills[code] ?? 0) + cells;
  }
  alignment.declFix = correctQuantities(balance, total - sum(balance.counts.values()));
  return alignment;
}

/** Empties cells that may well be empty, where a code has more than declared. */
function emptySurplus({
  codes,
  cells,
  logits,
  declared,
  counts,
  lacks,
  put,
}: Balance): Record<string, number> {
  const blanks: Record<string, number> = {};
  if (!logits) return blanks;
  const { emptiness } = logits;
  for (const code of [...counts.keys()].filter((code) => declared.has(code) && lacks(code) < 0)) {
    const doubtful = cellsOf(codes, code)
      .filter((i) => emptiness[i] >= DOUBTFUL_BEAD && cells[i] && isBlank(cells[i]))
      .sort((a, b) => emptiness[b] - emptiness[a])
      .slice(0, Math.min(-lacks(code), MAX_EMPTIED));
    for (const i of doubtful) {
      put(i, null);
      tally(blanks, code);
    }
  }
  return blanks;
}

const MAX_CORRECTED = 2;
const MAX_CHANGE = 3;
/** The declared total is close enough to the grid's for one digit to make the difference. */
const NEARLY = 0.02;

/** Gives quantities with one digit misread the grid's count, when that brings the total nearer to the grid's too. */
function correctQuantities(
  { legend, declared, counts, printed }: Balance,
  excess: number,
): Record<string, string> {
  const fixes: Record<string, string> = {};
  if (Math.abs(excess) > NEARLY * sum(counts.values())) return fixes;
  const isPrinted = new Set([...printed].map(codeKey));
  const candidates = [...declared].flatMap(([code, quantity]) => {
    const count = counts.get(code) ?? 0;
    const change = Math.abs(quantity - count);
    const gain = Math.abs(excess) + change - Math.abs(excess + count - quantity);
    const fits = change > 0 && change <= MAX_CHANGE && differInOneDigit(quantity, count) && gain > 0;
    return fits && !isPrinted.has(code) ? [{ code, quantity, count, gain }] : [];
  });
  for (const { code, quantity, count } of candidates
    .sort((a, b) => b.gain - a.gain)
    .slice(0, MAX_CORRECTED)) {
    const key = Object.keys(legend).find((text) => codeKey(text) === code);
    if (key) legend[key] = count;
    fixes[code] = `${quantity}→${count}`;
  }
  return fixes;
}

function differInOneDigit(first: number, second: number): boolean {
  const [a, b] = [String(first), String(second)];
  return a.length === b.length && [...a].filter((digit, i) => digit !== b[i]).length === 1;
}

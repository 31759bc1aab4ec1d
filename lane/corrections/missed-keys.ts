import { countCells } from '../cells/cell-codes.ts';
import type { EngineContext } from '../core/context.ts';
import type { Legend } from '../legend/legend.ts';
import { sum } from '../math/numeric.ts';
import { modelCodes } from './print-scores.ts';
import { quantitiesOf } from './quantities.ts';
import { appealCounts, type ReadCells } from './redecode.ts';

/** So few cells may be misreadings, and don't bear out a key. */
const CORROBORATED = 8;
/** The share of a code's cells by which its letter must have more cells than declared. */
const EXCESS = 0.3;

export interface KeyMarks {
  /** Codes that the legend's reader had read in blocks, but gave another code. */
  rewritten: ReadonlySet<string>;
  /** Read off an app's own list of colours, which may leave some out. */
  isAppList: boolean;
  /** Every block of the list had its code printed on it, so none was missed. */
  isWhole: boolean;
}

/** What the key declares against what the grid shows; codes that are added to the key change both for those after them. */
interface Ledger {
  counts: ReadonlyMap<string, number>;
  quantities: Map<string, number | null>;
  add(code: string): void;
}

/**
 * Adds codes that the legend's reader missed to the key, with their number of cells: those that cells insist on where
 * the reader rewrote a block, and large ones whose letter has no cells to spare for them. Answers the codes added.
 */
export function addMissedKeys(
  ctx: EngineContext,
  cells: ReadCells,
  legend: Legend,
  marks: KeyMarks,
): string[] {
  const counts = countCells(cells.codes);
  const quantities = quantitiesOf(legend);
  const added: string[] = [];
  const add = (code: string) => {
    const count = counts.get(code) ?? 0;
    legend[code] = count;
    quantities.set(code, count);
    added.push(code);
  };
  const ledger = { counts, quantities, add };
  if (!marks.isWhole && !isTrusted(ctx, ledger)) {
    addRewritten(ctx, cells, ledger, marks.rewritten);
    addLarge(ctx, ledger, marks.isAppList);
  }
  if (marks.isAppList) addLargestOfLetter(ctx, ledger);
  return added;
}

/** Whether the grid bears out so much of the key that nothing can be missing. */
function isTrusted({ setting }: EngineContext, { counts, quantities }: Ledger): boolean {
  const enough = setting('LEG_NO_ADD_CORR');
  const borneOut = [...quantities.keys()].filter((code) => (counts.get(code) ?? 0) >= CORROBORATED).length;
  return enough > 0 && quantities.size > 0 && borneOut / quantities.size >= enough;
}

/** Codes that cells insist on, of a letter of which the reader gave a block another code. */
function addRewritten(
  { setting }: EngineContext,
  { codes, logits }: ReadCells,
  { quantities, add }: Ledger,
  rewritten: ReadonlySet<string>,
): void {
  if (!rewritten.size || !logits) return;
  const appeals = appealCounts(codes, logits, modelCodes(quantities.keys()), setting('CD_APPEAL_MARGIN'));
  const letters = new Set([...rewritten].map((code) => code[0]));
  for (const [code, cells] of appeals) {
    if (cells >= setting('CD_APPEAL_ADD_MIN') && letters.has(code[0])) add(code);
  }
}

const missedBy = ({ counts, quantities }: Ledger) => [...counts].filter(([code]) => !quantities.has(code));

/** Codes of many cells that no declared code of their letter lacks. */
function addLarge({ setting }: EngineContext, ledger: Ledger, isAppList: boolean): void {
  const families = familiesOf(ledger);
  for (const [code, count] of missedBy(ledger)) {
    const { lacking, declared, read } = families(code[0]);
    const isExcess = isAppList && read - declared > setting('CD_APPEAL_CAP');
    if (count > setting('CD_APPEAL_CAP') && (lacking <= setting('RC_FAM_TOL') || isExcess)) ledger.add(code);
  }
}

/** Of each letter with many more cells than declared the largest code that is still missing. */
function addLargestOfLetter({ setting }: EngineContext, ledger: Ledger): void {
  const families = familiesOf(ledger);
  for (const letter of new Set([...ledger.counts.keys()].map((code) => code[0]))) {
    const { declared, read } = families(letter);
    const [largest] = missedBy(ledger)
      .filter(([code, count]) => code[0] === letter && count > setting('CD_APPEAL_CAP'))
      .sort((a, b) => b[1] - a[1]);
    if (largest && declared - read < -EXCESS * largest[1]) ledger.add(largest[0]);
  }
}

/** What a letter's codes have in all: cells that they lack, beads declared and beads read. */
function familiesOf({ counts, quantities }: Ledger) {
  const families = new Map<string, { lacking: number; declared: number; read: number }>();
  for (const letter of new Set([...counts.keys()].map((code) => code[0]))) {
    const own = [...quantities].filter(([code]) => code[0] === letter);
    families.set(letter, {
      lacking: sum(own.map(([code, quantity]) => Math.max(0, (quantity ?? 0) - (counts.get(code) ?? 0)))),
      declared: sum(own.map(([, quantity]) => quantity)),
      read: sum([...counts].map(([code, count]) => (code[0] === letter ? count : 0))),
    });
  }
  return (letter: string) => families.get(letter) ?? { lacking: 0, declared: 0, read: 0 };
}

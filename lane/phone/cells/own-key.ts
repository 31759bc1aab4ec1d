import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { cellCode } from '../codes.ts';
import type { Key, PhoneRun } from '../state.ts';
import { cellAt } from './print.ts';
import { readCells } from './read.ts';

const SURE = 0.9;
/** A wrong lattice cuts through the codes, and few of them can be read. */
const LEGIBLE = 0.8;

/** The codes read surely in the cells of the lattice found, with their counts; null where few of them are legible. */
export async function countCodes(ctx: EngineContext, run: PhoneRun): Promise<Map<string, number> | null> {
  const { cols, rows } = run.loc;
  const cells = Array.from({ length: cols * rows }, (_, i) => cellAt(i, cols));
  const reads = (await readCells(ctx, run, run.loc, cells)).filter(({ text }) => text);
  const counts = new Map<string, number>();
  for (const { text, conf } of reads) {
    const code = conf >= SURE ? cellCode(text) : null;
    if (code && MARD.has(code)) counts.set(code, (counts.get(code) ?? 0) + 1);
  }
  const read = [...counts.values()].reduce((sum, count) => sum + count, 0);
  return read && read >= LEGIBLE * reads.length ? counts : null;
}

/** The key of a chart without a legend: all beads that its cells name. */
export function keyOfCounts(counts: ReadonlyMap<string, number>): Key {
  const codes = [...counts].sort((a, b) => b[1] - a[1]).map(([code]) => code);
  return {
    codes: new Set(codes),
    declared: new Map(),
    sum: 0,
    colours: new Map(codes.map((code) => [code, MARD.get(code) as Rgb])),
    unverified: codes,
    isSuspect: false,
  };
}

/** A misreading seldom comes that often. */
const OFTEN = 3;

/** Adds the codes of cells that the legend's readers missed. */
export function addMissed(key: Key, counts: ReadonlyMap<string, number>, seen: readonly string[]): void {
  for (const [code, count] of counts) {
    if (key.codes.has(code) || (count < OFTEN && !seen.includes(code))) continue;
    key.codes.add(code);
    key.unverified.push(code);
    key.colours.set(code, MARD.get(code) as Rgb);
  }
}

import { EXPLAINS, explained } from '../../legend/explained.ts';
import { readQuantity } from '../../legend/lines/entry.ts';
import { readKey, readPrint } from '../../legend/lines/read-key.ts';
import type { PhoneRun } from '../state.ts';
import type { LegendAudit } from './types.ts';

/**
 * Reads the legend line by line, helped by what the cells show: ten times as fast as finding and reading all texts. Empty
 * for a chart without a legend; null where the cells are illegible, or the page names others than they do.
 */
export async function readByLines(run: PhoneRun): Promise<LegendAudit | null> {
  const { sessions, picture, loc, beads } = run;
  if (!beads || !sessions.legendLine) return null;
  const counts = new Map([...beads].map(([code, { cells }]) => [code, cells.length]));
  const entries = await readKey(
    sessions.legendLine,
    await readPrint(sessions.legendLine, picture, loc),
    counts,
  );
  const codeToks = entries.map(({ code }) => code);
  if (entries.length && explained(codeToks, counts) < EXPLAINS) return null;
  const pairs = entries.map((entry) => {
    const { code, codeSure: conf, colour } = entry;
    return [code, { qty: readQuantity(entry, counts), conf, sw: colour, swA: colour }] as const;
  });
  return { pairs: Object.fromEntries(pairs), codeToks };
}

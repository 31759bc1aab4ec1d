import { type CellCodes, countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { dropKey, type LegendState } from '../../legend/legend.ts';

/** Takes codes out of the key that nothing but a cell or none speaks for, where the key itself was read well. */
export function dropUnattested(
  { setting }: EngineContext,
  { codes }: { codes: CellCodes },
  legend: LegendState,
): void {
  const { declared, read, blockOf, printed, trust } = legend;
  if (!setting('LEG_ZOMBIE') || !declared || !read || (trust ?? 0) < setting('LEG_ZOMBIE_SUP')) return;
  const counts = countCells(codes);
  for (const key of Object.keys(declared)) {
    const code = codeKey(key);
    if (read.has(code) || blockOf?.[code] || printed.has(code)) continue;
    if ((counts.get(code) ?? 0) > setting('LEG_ZOMBIE_MAX')) continue;
    dropKey(legend, key);
    for (const [i, other] of codes.entries()) if (other && codeKey(other) === code) codes[i] = null;
  }
}

/** Takes codes out of the key that an earlier correction brought, and that have lost their last cell since. */
export function dropAbandoned(
  { setting }: EngineContext,
  codes: CellCodes,
  { declared, printed, blockOf }: LegendState,
  moves: Readonly<Record<string, number>>,
): void {
  if (!setting('LEGEND_XCVKEY_PURGE') || !declared) return;
  const brought = new Set(Object.keys(moves).map((move) => codeKey(move.split('→')[1])));
  const counts = countCells(codes);
  for (const key of Object.keys(declared)) {
    const code = codeKey(key);
    const isBorneOut = counts.has(code) || printed.has(code) || blockOf?.[key] || blockOf?.[code];
    if (brought.has(code) && !isBorneOut) delete declared[key];
  }
}

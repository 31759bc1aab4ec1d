import type { CellCodes } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import type { Legend, LegendSource } from '../legend/legend.ts';
import type { RecognitionRun } from './state.ts';

/** Exchanges the whole legend. Later stages tell by the record itself whether it is still the one that they know. */
export function replaceLegend(
  { legend }: RecognitionRun,
  declared: Legend | null,
  source: LegendSource | string | null,
): void {
  legend.declared = declared;
  legend.source = source;
}

/** Corrects a misread code of the legend; what was known of it holds for the right one. */
export function renameKey({ legend }: RecognitionRun, from: string, to: string): void {
  const { declared, unverified, printed, trusted, blockOf, origins } = legend;
  if (!declared) return;
  const keys = Object.keys(declared).filter((key) => [from, to].includes(codeKey(key)));
  const quantity = keys.reduce((sum, key) => sum + (declared[key] ?? 0), 0);
  for (const key of keys) delete declared[key];
  declared[to] = quantity;
  for (const codes of [unverified, printed, trusted]) if (codes.delete(from)) codes.add(to);
  const origin = origins?.get(from);
  if (origin) origins?.set(to, origin);
  if (blockOf?.[from]) {
    blockOf[to] ??= blockOf[from];
    delete blockOf[from];
  }
}

/** Remembers for each code that is new in the legend which stage it came from. */
export function noteOrigins({ legend: { declared, origins } }: RecognitionRun, stage: string): void {
  if (!origins) return;
  for (const code of Object.keys(declared ?? {})) {
    const key = codeKey(code);
    if (!origins.has(key)) origins.set(key, stage);
  }
}

/** The grid and the legend at one moment. */
export interface Snapshot {
  codes: CellCodes;
  legend: Legend;
}

export const takeSnapshot = ({ grid, legend }: RecognitionRun): Snapshot => ({
  codes: [...grid.codes],
  legend: { ...legend.declared },
});

/** Which cells and quantities are others than before: the first question when a chart comes out wrong. */
export function changesSince(before: Snapshot, run: RecognitionRun): string[] {
  const { codes, legend } = takeSnapshot(run);
  const { cols } = run.grid.loc;
  const cells = before.codes.flatMap((code, i) =>
    code === codes[i]
      ? []
      : [`cell ${i % cols},${Math.floor(i / cols)}: ${code ?? 'empty'} → ${codes[i] ?? 'empty'}`],
  );
  const quantities = Object.keys({ ...before.legend, ...legend }).flatMap((code) =>
    code in before.legend && code in legend && before.legend[code] === legend[code]
      ? []
      : [`legend ${code}: ${before.legend[code] ?? 'none'} → ${legend[code] ?? 'none'}`],
  );
  return [...cells, ...quantities];
}

import { codeKey } from '../colour/codes.ts';
import type { Legend, LegendSource } from '../legend/legend.ts';
import type { RecognitionRun } from './state.ts';

/*
 * Stages change the grid and the legend through these functions only. So a diagnosis can tell which stage gave a cell
 * its code, which is the first question when a chart comes out wrong.
 */

/** Gives a cell another code, or empties it. */
export function recode(run: RecognitionRun, cell: number, code: string | null): void {
  const { codes, loc } = run.grid;
  if (codes[cell] === code) return;
  const place = `${cell % loc.cols},${Math.floor(cell / loc.cols)}`;
  run.changes?.push(`${run.stage}: cell ${place} ${codes[cell]} → ${code}`);
  codes[cell] = code;
}

/** Enters a code's quantity into the legend. */
export function declare(run: RecognitionRun, code: string, quantity: number | null): void {
  run.legend.declared ??= {};
  const { declared } = run.legend;
  if (code in declared && declared[code] === quantity) return;
  run.changes?.push(`${run.stage}: legend ${code} ${declared[code] ?? '–'} → ${quantity}`);
  declared[code] = quantity;
}

/** Takes a code out of the legend. */
export function withdraw(run: RecognitionRun, code: string): void {
  const { declared } = run.legend;
  if (!declared || !(code in declared)) return;
  run.changes?.push(`${run.stage}: legend ${code} ${declared[code]} → out`);
  delete declared[code];
}

/** Exchanges the whole legend. Later stages tell by the record itself whether it is still the one that they know. */
export function replaceLegend(
  run: RecognitionRun,
  legend: Legend | null,
  source: LegendSource | string | null,
): void {
  run.changes?.push(`${run.stage}: legend of ${Object.keys(legend ?? {}).length} codes`);
  run.legend.declared = legend;
  run.legend.source = source;
}

/** Remembers for each code that is new in the legend which stage it came from. */
export function noteOrigins({ legend: { declared, origins }, stage }: RecognitionRun): void {
  if (!origins) return;
  for (const code of Object.keys(declared ?? {})) {
    const key = codeKey(code);
    if (!origins.has(key)) origins.set(key, stage);
  }
}

import { type CellCodes, countCells } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import { hueApart } from '../colour/hue.ts';
import type { Rgb } from '../colour/lab.ts';
import { isNearWhite } from '../colour/shade.ts';
import type { EngineContext } from '../core/context.ts';
import { dropKey, type LegendState } from '../legend/legend.ts';

/**
 * Marks quantities as unsure that are far from the number of cells, and takes codes that no cell has out of the key.
 * When many have none, the grid was misread and proves nothing against them; nor does it against what was surely read.
 */
export function judgeQuantities(
  { setting }: EngineContext,
  codes: CellCodes,
  legend: LegendState,
  isWatermarked: boolean,
): void {
  const { declared, unverified, printed, trusted } = legend;
  if (!declared || setting('QVG_OFF')) return;
  const counts = countCells(codes);
  const keys = Object.keys(declared);
  const empty = keys.filter((key) => !counts.has(codeKey(key))).length;
  const limit = setting('LEG_QVG_ZS') ? setting('QVG_ZERO_MAX') : 0;
  const mayRemove = !isWatermarked && empty < keys.length && !(limit > 0 && empty >= limit * keys.length);
  for (const key of keys) {
    const code = codeKey(key);
    if (unverified.has(code) || printed.has(code)) continue;
    const count = counts.get(code) ?? 0;
    const quantity = declared[key] ?? 0;
    const isTooHigh = !setting('OQH_OFF') && quantity > setting('OCR_QTY_HI') * count;
    if (count && !isTooHigh && quantity >= setting('WM_OCR_TRUST') * count) continue;
    if (!count && mayRemove && !trusted.has(code)) dropKey(legend, key);
    else {
      unverified.add(code);
      trusted.delete(code);
    }
  }
}

const SAME_HUE = 30;

/** Adds codes of the grid that the key lacks, with their number of cells, when blocks or colours speak for them. */
export function addMissedColours(
  { setting }: EngineContext,
  codes: CellCodes,
  { declared, unverified, blockOf }: LegendState,
  anchors: ReadonlyMap<string, Rgb>,
): void {
  if (!declared || setting('OBF_OFF')) return;
  const known = new Set(Object.keys(declared).map(codeKey));
  const isEndorsed = (code: string, count: number): boolean => {
    const anchor = anchors.get(code);
    const apart = anchor ? hueApart(anchor, code) : null;
    if (apart !== null) return apart <= SAME_HUE;
    const block = blockOf?.[code];
    return (!!block && !isNearWhite(block)) || count >= setting('OBF_HI');
  };
  for (const [code, count] of countCells(codes)) {
    if (known.has(code) || count < setting('OBF_MIN')) continue;
    if (setting('OBF_ENDORSE') && !isEndorsed(code, count)) continue;
    declared[code] = count;
    unverified.add(code);
  }
}

/** Letters that charts hardly use, but misreadings often have. */
const RARE = /^[LPQRTYZ]\d+$/;

/** Takes codes out of the key that misreadings bring: rare ones that key and grid don't both show, and small late ones. */
export function pruneKeys({ setting }: EngineContext, legend: LegendState, codes: CellCodes): void {
  const { declared, printed, origins, read } = legend;
  if (!declared) return;
  const counts = countCells(codes);
  const isBorneOut = (code: string) => printed.has(code) || (read?.has(code) && counts.has(code));
  const limits: Record<string, number | undefined> = {
    redecode: setting('LEG_TP_CDEC'),
    carb: setting('LEG_TP_CARB'),
    'strip-embed': setting('LEG_TP_STRIP'),
    route: setting('LEG_TP_ROUTE'),
  };
  for (const key of Object.keys(declared)) {
    const code = codeKey(key);
    const limit = limits[origins?.get(code) ?? ''];
    const isRare = setting('LEG_RARE_DROP') && RARE.test(code) && !isBorneOut(code);
    if (isRare || (limit !== undefined && (declared[key] ?? 0) <= limit)) dropKey(legend, key);
  }
}

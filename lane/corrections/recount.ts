import { bucketsOf } from '../cells/buckets.ts';
import { type CellCodes, countCells } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import { nearestTwo } from '../colour/mard.ts';
import type { EngineContext } from '../core/context.ts';
import type { Legend } from '../legend/legend.ts';
import { tally } from '../math/group.ts';
import { quantitiesOf } from './quantities.ts';

const MIN_CODES = 3;
const MIN_CELLS = 3;

export interface Recounted {
  moved: number;
  /** Cells by "A1→A2". */
  movMap: Record<string, number>;
}

/**
 * For a key whose codes are beyond doubt: gives cells of other codes to the declared one that clearly has their colour,
 * and the key the grid's counts. Null when the grid shows too few declared codes.
 */
export function recountWithinKey(
  { setting }: EngineContext,
  codes: CellCodes,
  legend: Legend,
  colours: readonly Rgb[],
): Recounted | null {
  const declared = quantitiesOf(legend);
  const anchors = [...bucketsOf(codes, colours).values()].flatMap(({ code, cells, colour }) =>
    declared.has(code) && cells.length >= MIN_CELLS ? [[code, colour] as const] : [],
  );
  if (setting('RC_OFF') || declared.size < MIN_CODES || anchors.length < MIN_CODES) return null;

  const movMap: Record<string, number> = {};
  let moved = 0;
  for (const [i, code] of codes.entries()) {
    if (code === null || declared.has(codeKey(code))) continue;
    const nearest = nearestTwo(anchors, (anchor) => colourDistance(anchor, colours[i]));
    if (!nearest || nearest.distance >= setting('RC_TOL')) continue;
    if (nearest.second - nearest.distance < setting('RC_MARGIN')) continue;
    tally(movMap, `${codeKey(code)}→${nearest.code}`);
    codes[i] = nearest.code;
    moved++;
  }
  recount(legend, codes);
  return { moved, movMap };
}

/** Gives declared codes the number of their cells; those without any keep their quantity. */
export function recount(legend: Legend, codes: CellCodes, isMeant = (_code: string) => true): void {
  const counts = countCells(codes);
  for (const key of Object.keys(legend)) {
    const count = counts.get(codeKey(key));
    if (count !== undefined && isMeant(codeKey(key))) legend[key] = count;
  }
}

/** Smaller differences than this, and than this share, may be cells still misread. */
const FEW = 4;
const SLACK = 0.12;

/** Brings quantities that rest on earlier counts of the grid up to its present ones, where they are far off. */
export function refreshQuantities(legend: Legend, codes: CellCodes, rests: (code: string) => boolean): void {
  const counts = countCells(codes);
  for (const [key, quantity] of Object.entries(legend)) {
    const count = counts.get(codeKey(key));
    if (!count || !rests(codeKey(key))) continue;
    const tolerance = Math.max(FEW, Math.ceil(SLACK * (quantity ?? 0)));
    if (Math.abs(count - (quantity ?? 0)) > tolerance) legend[key] = count;
  }
}

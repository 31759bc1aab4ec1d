import { codeKey, normCode } from '../../colour/codes.ts';
import { gateDistance } from '../../colour/gate-distance.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { LegendState } from '../../legend/legend.ts';
import type { ScannedItem } from '../../legend/scan/scan.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { ReadCells } from '../redecode.ts';

/** One row of so many chips; further ones are another kind of legend. */
const ROW = { fewest: 8, most: 40, spread: 2 };
const MOSTLY_READ = 0.8;
const MOST_ADDED = 10;
const FEWEST_CELLS = 8;
const APART = { bead: 35, cells: 25, known: 20 };
/** Beads with less colour than this can't be told by it. */
const COLOURFUL = 15;

/** Adds codes of a row of small chips that were read nearly surely, when the grid has cells of the chip's colour. */
export function addCapsuleKeys(
  { setting }: EngineContext,
  { codes, colours }: Pick<ReadCells, 'codes' | 'colours'>,
  legend: LegendState,
): void {
  const { declared, scan, unverified } = legend;
  const items = scan?.itemsArr ?? [];
  const chips = items.filter(({ hi64 }) => hi64);
  if (!setting('LEG_CAPKEY') || !declared || !isRow(chips)) return;
  if (Object.keys(declared).length >= MOSTLY_READ * chips.length) return;
  const known = new Set(Object.keys(declared).map(codeKey));
  let added = 0;
  for (const chip of chips) {
    const code = nearlyRead(chip);
    if (!code || known.has(code)) continue;
    const isAlike = (i: number) => gateDistance(colours[i], chip.cc) <= APART.cells;
    const count = codes.filter((other, i) => other !== null && isAlike(i)).length;
    if (count < FEWEST_CELLS || isDeclared(legend, chip.cc, count)) continue;
    declared[code] = count;
    unverified.add(code);
    known.add(code);
    if (++added === MOST_ADDED) return;
  }
}

/** The code that most readings of a chip agree on, unless its colour or quantity speaks against it. */
function nearlyRead({ hi64, num, cc }: ScannedItem): string | null {
  const code = hi64 && normCode(hi64.code);
  if (!code || hi64.conf || hi64.votes < 3 || hi64.gap < 1) return null;
  if (num !== null && num < FEWEST_CELLS) return null;
  const bead = MARD.get(code);
  const isColourful = bead && Math.max(...bead) - Math.min(...bead) >= COLOURFUL;
  return isColourful && gateDistance(cc, bead) > APART.bead ? null : code;
}

/** Whether the key has a code of that colour already, with about as many beads. */
const isDeclared = ({ declared, stats }: LegendState, colour: Rgb, count: number): boolean =>
  Object.entries(declared ?? {}).some(([key, quantity]) => {
    const anchor = stats?.anchors.get(codeKey(key));
    const isAlike = anchor && gateDistance(anchor, colour) <= APART.known;
    return isAlike && Math.abs((quantity ?? 0) - count) <= Math.max(8, 0.25 * count);
  });

function isRow(chips: readonly ScannedItem[]): boolean {
  if (chips.length < ROW.fewest || chips.length > ROW.most) return false;
  const centres = chips.map(({ box }) => (box.y0 + box.y1) / 2);
  const height = upperMedian(chips.map(({ box }) => box.y1 - box.y0)) || 1;
  return Math.max(...centres) - Math.min(...centres) <= ROW.spread * height;
}

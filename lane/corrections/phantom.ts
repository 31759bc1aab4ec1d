import { type ColourGroup, cellsByCode, groupByColour } from '../cells/buckets.ts';
import type { CellCodes } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import { MARD, nearestTwo } from '../colour/mard.ts';
import type { EngineContext } from '../core/context.ts';
import type { Legend } from '../legend/legend.ts';
import { tally } from '../math/group.ts';
import { insists } from './print-scores.ts';
import { recount } from './recount.ts';
import type { ReadCells } from './redecode.ts';
import { type Spread, spreadOf } from './spread.ts';

/** How far a code's cells may lie from their mean colour to count as near it. */
const NEAR = 15;
const MIN_KEPT = 8;

export interface Swept {
  moved: number;
  /** Cells by "A1→A2". */
  movMap: Record<string, number>;
  /** Codes that left the key. */
  dropped: string[];
  /** Per suspect code the cells that belong together and to it. */
  kept: Record<string, number>;
  /** Codes that left the key although its colour bars show them. */
  toUnverified: string[];
}

interface CodeCells extends Spread {
  code: string;
  cells: number[];
  /** The share of cells near the mean. */
  near: number;
}

interface Cluster extends Spread {
  cells: number[];
  fromBead: number;
}

/**
 * A misreading that the model makes again and again collects cells of several beads under one code, which the key may
 * even declare with the same misreading. Such a code's cells don't have one colour: those that do, and have the bead's,
 * stay, and so do those that insist on their print: a photograph's light changes colours as much. The others go to the
 * code whose colour they have. Null when no code is suspect.
 */
export function dissolvePhantoms(
  ctx: EngineContext,
  { codes, colours, logits }: ReadCells,
  legend: Legend,
  trusted: ReadonlySet<string>,
  endorsed: ReadonlySet<string> = new Set(),
): Swept | null {
  const { setting } = ctx;
  if (setting('PH_OFF')) return null;
  const all = codesOf(codes, colours).filter(({ cells }) => cells.length >= setting('PH_MIN'));
  const suspects = all.filter((bucket) => isScattered(ctx, bucket));
  const healthy = all.filter((bucket) => !suspects.includes(bucket));
  if (!suspects.length || !healthy.length) return null;
  const homes = healthy.map(({ code, mean }) => [code, mean] as const);

  const swept: Swept = { moved: 0, movMap: {}, dropped: [], kept: {}, toUnverified: [] };
  const touched = new Set(suspects.map(({ code }) => code));
  const phantoms = new Set<string>();
  for (const { code, cells } of suspects) {
    const clusters = clustersOf(ctx, code, cells, colours);
    const isProtected = protects(ctx, clusters[0], cells.length);
    if (!isProtected && !trusted.has(code)) phantoms.add(code);
    if (endorsed.has(code)) continue;
    const kept = clusters.filter(isProtected ? hasBeadColour(ctx) : isRealBead(ctx));
    const meanOf = new Map(kept.flatMap(({ cells, mean }) => cells.map((i) => [i, mean] as const)));
    swept.kept[code] = meanOf.size;
    for (const i of cells) {
      const home = nearestTwo(homes, (mean) => colourDistance(mean, colours[i]));
      if (!home || insists(ctx, logits, i, code, home.code)) continue;
      const mean = meanOf.get(i);
      const leaves = mean
        ? isProtected && home.distance + setting('PH_EX_MARGIN') < colourDistance(colours[i], mean)
        : isClear(ctx, home) || (!isProtected && !kept.length);
      if (!leaves) continue;
      tally(swept.movMap, `${code}→${home.code}`);
      swept.moved++;
      codes[i] = home.code;
      touched.add(home.code);
    }
  }

  recount(legend, codes, (code) => (setting('PHQ_ALL') || touched.has(code)) && !trusted.has(code));
  swept.dropped = dropPhantoms(legend, codes, phantoms, endorsed);
  swept.toUnverified = swept.dropped.filter((code) => endorsed.has(code));
  return swept;
}

/** Takes codes out of the key that lost all their cells, or whose cells were left alone because colour bars show them. */
function dropPhantoms(
  legend: Legend,
  codes: CellCodes,
  phantoms: ReadonlySet<string>,
  endorsed: ReadonlySet<string>,
): string[] {
  const left = cellsByCode(codes);
  const keys = Object.keys(legend).filter((key) => {
    const code = codeKey(key);
    return phantoms.has(code) && (!left.has(code) || endorsed.has(code));
  });
  for (const key of keys) delete legend[key];
  return keys.map(codeKey);
}

const codesOf = (codes: CellCodes, colours: readonly Rgb[]): CodeCells[] =>
  [...cellsByCode(codes)].map(([code, cells]) => {
    const spread = spreadOf(cells, colours);
    const near = cells.filter((i) => colourDistance(colours[i], spread.mean) <= NEAR).length / cells.length;
    return { code, cells, ...spread, near };
  });

function isScattered({ setting }: EngineContext, { deviation, near }: CodeCells): boolean {
  return (
    (deviation > setting('PH_STD') && near < setting('PH_NEAR')) ||
    near < setting('PH_NEAR2') ||
    (deviation > setting('PH_STDH') && near < setting('PH_NEARC'))
  );
}

/** The cells of a code parted by colour, the largest part first. */
function clustersOf(
  { setting }: EngineContext,
  code: string,
  cells: readonly number[],
  colours: readonly Rgb[],
): Cluster[] {
  const bead = MARD.get(code);
  return groupByColour(cells, colours, setting('PH_KEEP_STD'))
    .map((group: ColourGroup) => ({
      cells: group.cells,
      ...spreadOf(group.cells, colours),
      fromBead: bead ? colourDistance(group.mean, bead) : Number.POSITIVE_INFINITY,
    }))
    .sort((a, b) => b.cells.length - a.cells.length);
}

/** A large part of one colour proves a real bead with misreadings among its cells. */
const protects = ({ setting }: EngineContext, largest: Cluster, cells: number): boolean =>
  largest.deviation <= setting('PH_KEEP_STD') &&
  largest.cells.length >= MIN_KEPT &&
  largest.cells.length >= setting('PH_KEEP_RATIO') * cells &&
  largest.fromBead <= setting('PH_KEEP_HEX2');

/** Which parts of a protected code's cells are its own. */
const hasBeadColour =
  ({ setting }: EngineContext) =>
  ({ fromBead }: Cluster): boolean =>
    fromBead <= setting('PH_KEEP_HEX2');

/** Which parts of any other code's cells may stay: those that a bead by itself would look like. */
const isRealBead =
  ({ setting }: EngineContext) =>
  ({ cells, deviation, fromBead }: Cluster, place: number): boolean =>
    (place === 0 || !!setting('PH_SUBKEEP')) &&
    deviation <= setting('PH_KEEP_STD') &&
    cells.length >= MIN_KEPT &&
    fromBead <= setting('PH_KEEP_HEX');

/** Whether a cell has the colour of one code alone. */
const isClear = (
  { setting }: EngineContext,
  { distance, second }: { distance: number; second: number },
): boolean => distance < setting('PH_TOL') || second - distance >= setting('PH_MARGIN');

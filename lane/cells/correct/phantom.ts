import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { Legend } from '../../legend/legend.ts';
import { type ColourGroup, groupByColour } from '../buckets.ts';
import type { CellCodes } from '../cell-codes.ts';
import { insists } from './declared.ts';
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
export function phantomBucketSweep(
  ctx: EngineContext,
  { codes, colours, logits }: ReadCells,
  legend: Legend,
  trusted: ReadonlySet<string>,
  endorsed: ReadonlySet<string> = new Set(),
): Swept | null {
  const { setting } = ctx;
  if (setting('PH_OFF')) return null;
  const all = cellsByCode(codes, colours).filter(({ cells }) => cells.length >= setting('PH_MIN'));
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
    if (!isProtected) phantoms.add(code);
    if (endorsed.has(code)) continue;
    const kept = isProtected ? keptByColour(clusters) : keptOfPhantom(clusters);
    const clusterOf = new Map(kept.flatMap((cluster) => cluster.cells.map((i) => [i, cluster] as const)));
    swept.kept[code] = clusterOf.size;
    for (const i of cells) {
      const home = nearestTwo(homes, (mean) => colourDistance(mean, colours[i]));
      if (!home || insists(ctx, logits, i, code, home.code)) continue;
      if (leaves(i, home, clusterOf.get(i), isProtected, clusterOf.size === 0)) move(i, home.code);
    }
  }

  recount(legend, codes, (code) => (setting('PHQ_ALL') || touched.has(code)) && !trusted.has(code));
  const left = new Set(codes.map((code) => code && codeKey(code)));
  for (const key of Object.keys(legend)) {
    const code = codeKey(key);
    if (!phantoms.has(code) || trusted.has(code) || (left.has(code) && !endorsed.has(code))) continue;
    delete legend[key];
    swept.dropped.push(code);
    if (endorsed.has(code)) swept.toUnverified.push(code);
  }
  return swept;

  function keptByColour(clusters: readonly Cluster[]): Cluster[] {
    return clusters.filter(({ fromBead }) => fromBead <= setting('PH_KEEP_HEX2'));
  }

  function keptOfPhantom(clusters: readonly Cluster[]): Cluster[] {
    const candidates = setting('PH_SUBKEEP') ? clusters : clusters.slice(0, 1);
    return candidates.filter(
      ({ cells, deviation, fromBead }) =>
        deviation <= setting('PH_KEEP_STD') && cells.length >= MIN_KEPT && fromBead <= setting('PH_KEEP_HEX'),
    );
  }

  function leaves(
    cell: number,
    home: { distance: number; second: number },
    cluster: Cluster | undefined,
    isProtected: boolean,
    isEmptied: boolean,
  ): boolean {
    if (cluster) {
      const own = colourDistance(colours[cell], cluster.mean);
      return isProtected && home.distance + setting('PH_EX_MARGIN') < own;
    }
    const isClear = home.distance < setting('PH_TOL') || home.second - home.distance >= setting('PH_MARGIN');
    return isClear || (!isProtected && isEmptied);
  }

  function move(cell: number, to: string): void {
    const way = `${codeKey(codes[cell] ?? '')}→${to}`;
    swept.movMap[way] = (swept.movMap[way] ?? 0) + 1;
    swept.moved++;
    codes[cell] = to;
    touched.add(to);
  }
}

function cellsByCode(codes: CellCodes, colours: readonly Rgb[]): CodeCells[] {
  const cellsOf = new Map<string, number[]>();
  for (const [i, code] of codes.entries()) {
    if (code === null) continue;
    const cells = cellsOf.get(codeKey(code));
    if (cells) cells.push(i);
    else cellsOf.set(codeKey(code), [i]);
  }
  return [...cellsOf].map(([code, cells]) => {
    const spread = spreadOf(cells, colours);
    const near = cells.filter((i) => colourDistance(colours[i], spread.mean) <= NEAR).length / cells.length;
    return { code, cells, ...spread, near };
  });
}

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

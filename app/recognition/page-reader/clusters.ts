import type { ReadCell } from './cells.ts';
import { apart, CHART_BEADS, type ChartBead, chartBead, nearest, type Rgb, rounded } from './palette.ts';

/** Cells of one colour. */
export interface Cluster {
  colour: Rgb;
  cells: number[];
}

/** Colours nearer to a cluster's first one belong to it. */
const SAME = 20;
const FEW = 3;
/** One or two cells join a larger cluster this near; others are accents of their own. */
const ABSORBED = 30;

export function clustersOf(cells: readonly ReadCell[]): Cluster[] {
  const found: { seed: Rgb; cells: number[] }[] = [];
  cells.forEach(({ colour }, i) => {
    if (!colour) return;
    const near = nearest(found, ({ seed }) => seed, colour);
    if (near && near.distance < SAME) near.thing.cells.push(i);
    else found.push({ seed: colour, cells: [i] });
  });
  const clusters = found.map(({ cells: members }) => ({
    cells: members,
    colour: mean(members.map((i) => ({ colour: cells[i].colour as Rgb, weight: 1 }))),
  }));
  const large = clusters.filter(({ cells: members }) => members.length >= FEW);
  const alone = clusters.filter((small) => {
    if (small.cells.length >= FEW) return false;
    const near = nearest(large, ({ colour }) => colour, small.colour);
    if (!near || near.distance > ABSORBED) return true;
    const { thing } = near;
    thing.colour = mean([thing, small].map(({ colour, cells: { length: weight } }) => ({ colour, weight })));
    thing.cells.push(...small.cells);
    return false;
  });
  return [...large, ...alone];
}

function mean(parts: { colour: Rgb; weight: number }[]): Rgb {
  const total = parts.reduce((sum, { weight }) => sum + weight, 0);
  const channel = (at: 0 | 1 | 2) =>
    parts.reduce((sum, { colour, weight }) => sum + colour[at] * weight, 0) / total;
  return [channel(0), channel(1), channel(2)];
}

const ANCHORED = 45;
const VOTED = { least: 2, distance: 72, small: 50 };

export interface Name {
  bead: ChartBead;
  /** Its cells' own codes gave the name. */
  isVoted: boolean;
}

/** Names a cluster by the chart's colour key, else by the codes in its cells, else by its colour. */
export function nameOf(
  cluster: Cluster,
  cells: readonly ReadCell[],
  anchors: ReadonlyMap<string, Rgb>,
): Name {
  const colour = rounded(cluster.colour);
  const anchor = nearest(anchors, ([, rgb]) => rgb, colour);
  const anchored = anchor && anchor.distance < ANCHORED && chartBead(anchor.thing[0]);
  if (anchored) return { bead: anchored, isVoted: false };
  const voted = votedBead(cluster, colour, cells);
  if (voted) return { bead: voted, isVoted: true };
  return {
    bead: (nearest(CHART_BEADS, ({ rgb }) => rgb, colour) as { thing: ChartBead }).thing,
    isVoted: false,
  };
}

function votedBead(cluster: Cluster, colour: Rgb, cells: readonly ReadCell[]): ChartBead | null {
  const [pool, lead] = cluster.cells.length < VOTED.small ? [12, 1.5] : [20, 2];
  const candidates = new Set(
    CHART_BEADS.toSorted((one, other) => apart(one.rgb, colour) - apart(other.rgb, colour)).slice(0, pool),
  );
  const votes = new Map<ChartBead, number>();
  for (const i of cluster.cells) {
    const bead = chartBead(cells[i].code);
    if (bead && candidates.has(bead)) votes.set(bead, (votes.get(bead) ?? 0) + 1);
  }
  const [first, second] = [...votes].sort(([, one], [, other]) => other - one);
  if (!first || first[1] < VOTED.least || first[1] < lead * (second?.[1] ?? 0)) return null;
  return apart(first[0].rgb, colour) <= VOTED.distance ? first[0] : null;
}

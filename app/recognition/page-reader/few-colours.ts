import { type ChartBead, nearest } from './palette.ts';

/** A cell's bead, and whether its own code has named it: those stay. */
export interface NamedCell {
  bead: ChartBead;
  isVoted: boolean;
}

const countOf = (cells: readonly (NamedCell | null)[]): Map<ChartBead, number> => {
  const counts = new Map<ChartBead, number>();
  for (const cell of cells) if (cell) counts.set(cell.bead, (counts.get(cell.bead) ?? 0) + 1);
  return counts;
};

/** Folds colours with few cells into near ones with many until the pattern has no more than `most`. */
export function mergeRareColours(cells: (NamedCell | null)[], most: number): void {
  let counts = countOf(cells);
  const { size } = counts;
  const last = Math.round(0.55 * size);
  for (let least = Math.max(5, Math.round(0.35 * size)); counts.size > most && least <= last; least += 2) {
    const target = targetsOf(counts, least);
    for (const cell of cells) if (cell && !cell.isVoted) cell.bead = target(cell.bead);
    counts = countOf(cells);
  }
}

/** Where each colour goes. Without any that has enough cells, two can be each other's nearest: the larger one stays. */
function targetsOf(counts: ReadonlyMap<ChartBead, number>, least: number): (bead: ChartBead) => ChartBead {
  const beads = [...counts.keys()];
  const common = beads.filter((bead) => (counts.get(bead) ?? 0) >= least);
  const next = (bead: ChartBead): ChartBead => {
    if (common.includes(bead)) return bead;
    const others = common.length > 0 ? common : beads.filter((other) => other !== bead);
    return nearest(others, ({ rgb }) => rgb, bead.rgb)?.thing ?? bead;
  };
  return (bead) => {
    const way = [bead];
    for (;;) {
      const following = next(way[way.length - 1]);
      const seen = way.indexOf(following);
      if (seen < 0) way.push(following);
      else
        return way
          .slice(seen)
          .reduce((best, one) => ((counts.get(one) ?? 0) > (counts.get(best) ?? 0) ? one : best));
    }
  };
}

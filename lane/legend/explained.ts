/** A reading that names the codes of so many of the grid's beads is the chart's key. */
export const EXPLAINS = 0.5;

/** The share of the grid's beads whose code is among `codes`; `counts` says how often the grid shows each. */
export function explained(codes: readonly string[], counts: ReadonlyMap<string, number>): number {
  const total = [...counts.values()].reduce((sum, count) => sum + count, 0);
  const named = [...new Set(codes)].reduce((sum, code) => sum + (counts.get(code) ?? 0), 0);
  return total ? named / total : 0;
}

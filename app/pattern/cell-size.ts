const CELL_SIZES = [
  [32, 14],
  [48, 12],
  [64, 10],
  [96, 8],
  [120, 6],
  [160, 5],
  [200, 4],
] as const;

/** Canvas pixels a cell for a pattern of `long` cells on its long side. */
export function getCellSize(long: number): number {
  return CELL_SIZES.find(([upTo]) => long <= upTo)?.[1] ?? 3;
}

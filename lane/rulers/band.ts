/** How many runs of set entries among the first `n` are `lo` to `hi` long: glyph-sized ink in a projection. */
export function rulerRuns(on: ArrayLike<number>, n: number, lo: number, hi: number): number {
  let count = 0;
  let length = 0;
  for (let i = 0; i <= n; i++) {
    if (i < n && on[i]) length++;
    else {
      if (length && length >= lo && length <= hi) count++;
      length = 0;
    }
  }
  return count;
}

/** Whether a ruler found at the bottom may correct the grid's lower edge; `h` is the image's height. */
export function rulerCredible(gridBot: number, rl: { ytopPx: number | null } | null, h: number): boolean {
  if (!rl || rl.ytopPx === null) return false;
  const gap = (gridBot - rl.ytopPx) / h;
  // The lattice ran on over the ruler, by no more than a legend's height.
  if (gap >= -0.02) return gap <= 0.25;
  // Or it ended far too early; a band just below a sound grid is a legend's row.
  return gridBot < 0.75 * h || gap < -0.12;
}

/** What profiles have in common, with a mean of 0 and a length of 1. */
export function inCommon(profiles: readonly ArrayLike<number>[], size: number): Float64Array {
  const sum = new Float64Array(size);
  for (const profile of profiles) for (let k = 0; k < size; k++) sum[k] += profile[k] ?? 0;
  return normalised(sum);
}

export function normalised(values: Float64Array): Float64Array {
  const mean = values.reduce((a, b) => a + b, 0) / values.length;
  const norm = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0)) || 1;
  return values.map((value) => (value - mean) / norm);
}

/** How much a stretch of values looks like a normalised profile: 1 when it runs just the same, 0 when it has nothing of it. */
export function likenessAt(values: ArrayLike<number>, from: number, profile: Float64Array): number {
  let [sum, squares, product] = [0, 0, 0];
  for (let k = 0; k < profile.length; k++) {
    const value = values[from + k];
    sum += value;
    squares += value * value;
    product += value * profile[k];
  }
  return product / Math.sqrt(Math.max(1, squares - (sum * sum) / profile.length));
}

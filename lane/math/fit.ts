type Numbers = ArrayLike<number>;

export interface Line {
  slope: number;
  intercept: number;
}

/** The straight line nearest to the points, each counted by its weight; null when all `xs` are the same. */
export function fitLine(xs: Numbers, ys: Numbers, weights?: Numbers): Line | null {
  let total = 0;
  let meanX = 0;
  let meanY = 0;
  for (let i = 0; i < xs.length; i++) {
    const weight = weights ? weights[i] : 1;
    total += weight;
    meanX += xs[i] * weight;
    meanY += ys[i] * weight;
  }
  meanX /= total;
  meanY /= total;

  let spread = 0;
  let slope = 0;
  for (let i = 0; i < xs.length; i++) {
    const offset = (xs[i] - meanX) * (weights ? weights[i] : 1);
    spread += offset * (xs[i] - meanX);
    slope += offset * (ys[i] - meanY);
  }
  if (!(spread > 1e-9)) return null;
  slope /= spread;
  return { slope, intercept: meanY - slope * meanX };
}

/** How far beside the middle one of three neighbouring values the parabola through them is highest. */
export function summitBeside(before: number, here: number, after: number): number {
  const bend = before - 2 * here + after;
  return Math.abs(bend) > 1e-12 ? (0.5 * (before - after)) / bend : 0;
}

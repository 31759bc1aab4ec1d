import { colourDistance, type Rgb } from '../colour/lab.ts';

export interface Spread {
  mean: Rgb;
  /** The standard deviation from it. */
  deviation: number;
}

/** How the colours of some cells lie about their mean. */
export function spreadOf(cells: readonly number[], colours: readonly Rgb[]): Spread {
  const channelMean = (channel: 0 | 1 | 2) =>
    cells.reduce((sum, i) => sum + colours[i][channel], 0) / cells.length;
  const mean: Rgb = [channelMean(0), channelMean(1), channelMean(2)];
  const squares = cells.reduce((sum, i) => sum + colourDistance(colours[i], mean) ** 2, 0);
  return { mean, deviation: Math.sqrt(squares / cells.length) };
}

/*
 * Sorts cells into groups of like colour in two rounds. The first goes through the cells in order
 * and compares each with the groups' first colours; the second folds tiny groups into large ones
 * nearby. Large clusters come first in the result, and cells without a colour are in none.
 */
import type { Rgb } from '../../../lane/colour/lab.ts';
import { nearest } from './palette.ts';

/** Cells of one colour. */
export interface Cluster {
  colour: Rgb;
  cells: number[];
}

/** Colours nearer to a cluster's first one belong to it. */
const SAME = 5;
const FEW = 3;
/** One or two cells join a larger cluster this near; others are accents of their own. */
const ABSORBED = 18;

export function clustersOf(colours: readonly (Rgb | null)[]): Cluster[] {
  const found: { seed: Rgb; cells: number[] }[] = [];
  colours.forEach((colour, i) => {
    if (!colour) return;
    // Compared with the seed, not a running mean, so a gradual change of shade can't drag a
    // cluster along.
    const near = nearest(found, ({ seed }) => seed, colour);
    if (near && near.distance < SAME) near.thing.cells.push(i);
    else found.push({ seed: colour, cells: [i] });
  });
  const clusters = found.map(({ cells }) => ({
    cells,
    colour: mean(cells.map((i) => ({ colour: colours[i] as Rgb, weight: 1 }))),
  }));
  const large = clusters.filter(({ cells }) => cells.length >= FEW);
  const alone = clusters.filter((small) => {
    if (small.cells.length >= FEW) return false;
    const near = nearest(large, ({ colour }) => colour, small.colour);
    if (!near || near.distance > ABSORBED) return true;
    const { thing } = near;
    // Must come before the push, since the weights are the cell counts before joining: nine cells
    // at 100 and one at 110 give 101.
    thing.colour = mean([thing, small].map(({ colour, cells }) => ({ colour, weight: cells.length })));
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

import { colourDistance, type Rgb } from '../../../lane/colour/lab.ts';
import { CHART_BEADS, type ChartBead } from './palette.ts';
import type { Print } from './print.ts';
import { codeCosts } from './words.ts';

/** Beads of further colours can't be meant. */
const FURTHEST = 72;
const CANDIDATES = 20;
/** What a step between two colours weighs beside the likeness of print. */
const COLOUR_WEIGHT = 0.004;
/** Print that is less like a code than this tells nothing. */
const MOST_COST = 0.6;
const [LEAST_INK, MOST_INK] = [0.01, 0.6];

export interface Name {
  bead: ChartBead;
  /** How unlike its code the print is; `MOST_COST` without print. */
  cost: number;
}

/** The bead that a place shows: what is printed there, in one of some views, decides between those of about its colour. */
export function nameOf(colour: Rgb, prints: readonly Print[]): Name {
  const near = CHART_BEADS.map((bead) => ({ bead, distance: colourDistance(bead.rgb, colour) }))
    .sort((one, other) => one.distance - other.distance)
    .filter(({ distance }, rank) => rank === 0 || (rank < CANDIDATES && distance <= FURTHEST));
  const codes = near.map(({ bead }) => bead.name);
  const costs = prints
    .filter(({ share }) => share >= LEAST_INK && share <= MOST_INK)
    .map((print) => codeCosts(print, codes));
  const [best] = near
    .map(({ bead, distance }) => {
      const cost = Math.min(MOST_COST, ...costs.map((seen) => seen.get(bead.name) ?? MOST_COST));
      return { bead, cost, score: cost + COLOUR_WEIGHT * distance };
    })
    .sort((one, other) => one.score - other.score);
  return best;
}

export const isLegible = ({ cost }: Name, most = 0.5): boolean => cost <= most;

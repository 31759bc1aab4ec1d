import { fitLine, type Line } from '../math/fit.ts';

/** Something printed at a place along a ruler, with the number of the cell it stands in, counted from the phase. */
export interface Tooth {
  cell: number;
  place: number;
}

const PHASES = 60;

/** The first phase at which the most places lie within `reach` periods of a regular comb, and those places. */
export function bestComb(
  places: readonly number[],
  period: number,
  reach: number,
): { phase: number; teeth: Tooth[] } {
  const fitting = (phase: number): Tooth[] =>
    places.flatMap((place) => {
      const cell = Math.round((place - phase) / period);
      return Math.abs(place - phase - cell * period) <= reach * period ? { cell, place } : [];
    });
  let best = { phase: 0, teeth: fitting(0) };
  for (let step = 1; step < PHASES; step++) {
    const phase = (step * period) / PHASES;
    const teeth = fitting(phase);
    if (teeth.length > best.teeth.length) best = { phase, teeth };
  }
  return best;
}

/** Where the teeth really stand: the slope is their pitch. */
export const fitTeeth = (teeth: readonly Tooth[]): Line | null =>
  fitLine(
    teeth.map(({ cell }) => cell),
    teeth.map(({ place }) => place),
  );

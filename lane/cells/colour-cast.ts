import type { Rgb } from '../colour/lab.ts';
import { solve } from '../math/solve.ts';

/** A colour in the picture and where on the chart it was seen, both ways from −0.5 to 0.5. */
export interface Seen {
  colour: Rgb;
  across: number;
  down: number;
}

/**
 * What screen, light and camera make of a chart's colours: each channel gets some of all three, some light of its own,
 * and more or less of itself towards the right and the lower side.
 */
export type Cast = readonly (readonly number[])[];

export const IN_THE_MIDDLE = { across: 0, down: 0 };

export const NO_SHIFT: Rgb = [0, 0, 0];

/** A cast that gives each channel a share of itself, and some light. */
const evenCast = (share: number, light: number): Cast =>
  [0, 1, 2].map((own) => [...[0, 1, 2].map((channel) => (channel === own ? share : 0)), light, 0, 0]);

export const UNCHANGED_CAST = evenCast(1, 0);

/** Most photographs show colours a little paler than they are. */
export const USUAL_CAST = evenCast(0.8, 20);

const DIM_CAST = evenCast(0.55, 15);

/** Beads that are drawn as rings or tints show little of their colour. */
const PALE_CAST = evenCast(0.3, 140);

/** A black-and-white printer leaves but their brightness. */
const GREY_CAST: Cast = [0, 1, 2].map(() => [0.24, 0.47, 0.09, 20, 0, 0]);

/** Codes on bare paper, or with little of a bead's colour beside them, all have the same ground. */
const BARE_CAST = evenCast(0, 200);

export const COLOURED_CASTS = [USUAL_CAST, DIM_CAST, PALE_CAST];
export const COLOURLESS_CASTS = [GREY_CAST, BARE_CAST];

/** What lies between the blocks of a chart's key and its cells: the same light shines on both. */
export const KEY_CASTS = [UNCHANGED_CAST, PALE_CAST, BARE_CAST];

const partsOf = (bead: Rgb, own: number, { across, down }: Seen): number[] => [
  ...bead,
  1,
  across * bead[own],
  down * bead[own],
];

/** How bright a channel of a bead's colour looks at a place of the chart. */
export function shownIn(
  channel: number,
  cast: Cast,
  bead: Rgb,
  { across, down }: Pick<Seen, 'across' | 'down'>,
): number {
  const shares = cast[channel];
  const mixed = shares[0] * bead[0] + shares[1] * bead[1] + shares[2] * bead[2] + shares[3];
  return mixed + (shares[4] * across + shares[5] * down) * bead[channel];
}

/** What a bead's colour looks like in the middle of the chart. */
export const shownAs = (cast: Cast, bead: Rgb): Rgb => [
  shownIn(0, cast, bead, IN_THE_MIDDLE),
  shownIn(1, cast, bead, IN_THE_MIDDLE),
  shownIn(2, cast, bead, IN_THE_MIDDLE),
];

/** How far a colour lies from what a bead looks like there, give or take the bead's own shift. */
export function distanceFrom(cast: Cast, bead: Rgb, seen: Seen, shift: Rgb = NO_SHIFT): number {
  let squares = 0;
  for (let i = 0; i < 3; i++) squares += (seen.colour[i] - shift[i] - shownIn(i, cast, bead, seen)) ** 2;
  return Math.sqrt(squares);
}

/** A colour that was seen where a bead of some colour lies, and how much that counts. */
export interface Match {
  seen: Seen;
  bead: Rgb;
  weight: number;
}

/** How firmly a channel is held to the expected cast: in its own share and light, in that of the others, in its evenness. */
const HOLD = [0.03, 0.2, 0.03];
const BRIGHT = 128;

/** How firmly a channel is held to each of its shares. */
const holdOf = (own: number): number[] =>
  [0, 1, 2, 3, 4, 5].map((i) => HOLD[i > 3 ? 2 : Number(i < 3 && i !== own)] * (i === 3 ? 1 : BRIGHT ** 2));

/** How far a cast was drawn away from the expected one, as the square of a distance between colours. */
export const strainOf = (cast: Cast, expected: Cast): number =>
  cast.reduce(
    (sum, shares, own) =>
      holdOf(own).reduce((all, held, i) => all + held * (shares[i] - expected[own][i]) ** 2, sum),
    0,
  );

/** The cast that fits most matches; those that are further off than `spread` by the last one count less and less. */
export function fitCast(matches: readonly Match[], last: Cast, spread: number, expected: Cast): Cast {
  const weights = matches.map(
    ({ seen, bead, weight }) => weight / (1 + (distanceFrom(last, bead, seen) / (2 * spread)) ** 2),
  );
  const total = weights.reduce((all, weight) => all + weight, 1);
  return expected.map((shares, own) => {
    const rows = holdOf(own).map((held, i) => {
      const row = new Float64Array(7);
      row[i] = held * total;
      row[6] = row[i] * shares[i];
      return row;
    });
    for (const [at, { seen, bead }] of matches.entries()) {
      const parts = partsOf(bead, own, seen);
      for (const [i, row] of rows.entries()) {
        const weighed = weights[at] * parts[i];
        for (let j = 0; j < 6; j++) row[j] += weighed * parts[j];
        row[6] += weighed * seen.colour[own];
      }
    }
    return solve(rows);
  });
}

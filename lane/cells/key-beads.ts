import { printedCode } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import { distanceFrom, fitCast, IN_THE_MIDDLE, shownAs, UNCHANGED_CAST, USUAL_CAST } from './colour-cast.ts';
import { BEADS } from './model.ts';

/** What a chart's printed key says by itself, whatever is in the grid. */
export interface PrintedKey {
  named: readonly { code: string; colour: Rgb | null; quantity: number | null }[];
  /** The colours of blocks whose code can't be read. */
  unnamed: readonly Rgb[];
}

/** A bead that a chart may hold. */
export interface PossibleBead {
  letter: number;
  number: number;
  colour: Rgb;
  /** How probable it is, as a logarithm, before a cell was looked at. */
  chance: number;
  /** How many cells hold it; null where that isn't known. */
  quantity: number | null;
}

export const ANY_BEAD: readonly PossibleBead[] = BEADS.map((bead) => ({
  ...bead,
  chance: 0,
  quantity: null,
}));

/** Some of a key may have been missed, or misread. */
const UNNAMED = -5;
const MAYBE_NAMED = -1;
/** So near to an unnamed block's colour, a bead may be that one's. */
const NEAR = 40;
/** A block further from what the others let expect was measured beside its colour. */
const FAR = 60;
const SPREAD = 30;

/** The beads of a chart with a key, in the colours that printer, light and camera gave them there. */
export function beadsInKey({ named, unnamed }: PrintedKey): PossibleBead[] {
  const entries = new Map(named.map((entry) => [entry.code, entry]));
  const beads = BEADS.map((bead) => ({
    bead,
    entry: entries.get(printedCode(bead.letter, bead.number, false)),
  }));
  const matches = beads.flatMap(({ bead, entry }) =>
    entry?.colour ? [{ seen: { colour: entry.colour, ...IN_THE_MIDDLE }, bead: bead.colour, weight: 1 }] : [],
  );
  const cast = fitCast(matches, USUAL_CAST, SPREAD, UNCHANGED_CAST);
  return beads.map(({ bead, entry }) => {
    const block = entry?.colour;
    const isOwn = block && distanceFrom(cast, bead.colour, { colour: block, ...IN_THE_MIDDLE }) < FAR;
    const colour = isOwn ? block : shownAs(cast, bead.colour);
    const mayBeNamed = unnamed.some((other) => colourDistance(other, colour) < NEAR);
    const chance = entry ? 0 : mayBeNamed ? MAYBE_NAMED : UNNAMED;
    return { ...bead, colour, chance, quantity: entry?.quantity || null };
  });
}

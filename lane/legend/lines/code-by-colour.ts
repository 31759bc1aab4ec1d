import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';

/** Tinted or badly lit paper shifts a block's colour by that much at most, but not nearer to other beads. */
const FARTHEST = 64;

/** Whether a block may show a code's bead. */
export function hasColourOf(code: string, colour: Rgb): boolean {
  const bead = MARD.get(code);
  return bead !== undefined && colourDistance(bead, colour) <= FARTHEST;
}

/** Of codes that differ from what was read in the letter or in the number, a block's colour tells the right one. */
export function codeOfColour(read: string, colour: Rgb, codes: readonly string[]): string | null {
  const isLike = (code: string) => code === read || code[0] === read[0] || code.slice(1) === read.slice(1);
  const beads = [read, ...codes].flatMap((code) => {
    const bead = isLike(code) && MARD.get(code);
    return bead ? [[code, bead] as const] : [];
  });
  const nearest = nearestTwo(beads, (bead) => colourDistance(bead, colour));
  if (!nearest || nearest.code === read || nearest.distance > FARTHEST) return null;
  return nearest.distance < 0.5 * nearest.second ? nearest.code : null;
}

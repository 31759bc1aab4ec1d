import { barHueDh, barHueOf } from '../../colour/hue.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';

const spreadOf = (colour: Rgb): number => Math.max(...colour) - Math.min(...colour);

/** Whether a code's few beads have a colour that can't be its own; unknown colours pass. */
export function contradicts(colour: Rgb | undefined, code: string): boolean {
  const bead = MARD.get(code);
  if (!colour || !bead) return false;
  if (spreadOf(bead) >= 150 && barHueOf(colour) === null) return true;
  return (barHueDh(colour, code) ?? 0) > 12 && colourDistance(colour, bead) > 70;
}

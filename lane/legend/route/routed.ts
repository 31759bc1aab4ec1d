import { hueApart, hueDegrees } from '../../colour/hue.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { chromaOf } from '../../colour/shade.ts';

/** Whether a code's few beads have a colour that can't be its own; unknown colours pass. */
export function contradicts(colour: Rgb | undefined, code: string): boolean {
  const bead = MARD.get(code);
  if (!colour || !bead) return false;
  if (chromaOf(bead) >= 150 && hueDegrees(colour) === null) return true;
  return (hueApart(colour, code) ?? 0) > 12 && colourDistance(colour, bead) > 70;
}

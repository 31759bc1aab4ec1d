import type { CellPatch } from '../image/types.ts';
import { isBlank } from './crop.ts';

/** Enough printed cells to judge all by. */
export const SAMPLE = 48;
/** Cells looked at for so many that hold print. */
const LOOKS = 400;
const GOLDEN = (Math.sqrt(5) - 1) / 2;

/** Some of the cells that hold print, spread evenly over all `count`. */
export function samplePrinted(count: number, cut: (index: number) => CellPatch): CellPatch[] {
  const printed: CellPatch[] = [];
  for (let look = 0; look < LOOKS && printed.length < SAMPLE; look++) {
    const cell = cut(Math.floor(((look * GOLDEN) % 1) * count));
    if (!isBlank(cell)) printed.push(cell);
  }
  return printed;
}

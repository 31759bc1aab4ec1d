import { codeKey } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import { mean } from '../math/numeric.ts';
import type { CellCodes } from './cell-codes.ts';

/** Charts from a black-and-white printer, and codes on white paper, tell nothing of colours. */
const GREY = 40;
const ALIKE = 25;
/** Under any light the colours of beads and of their codes go together by 0.9, of half misread ones by 0.4, of others hardly. */
const TOGETHER = 0.3;

/** Whether beads have the colours that their codes stand for. Other makers' codes, numbers and signs are read as some, too. */
export function haveOwnColours(codes: CellCodes, colours: readonly Rgb[]): boolean {
  const beads = codes.flatMap((code, i) => {
    const own = code === null ? undefined : MARD.get(codeKey(code));
    return own ? [{ seen: colours[i], own }] : [];
  });
  if (mean(beads.map(({ seen }) => Math.max(...seen) - Math.min(...seen))) < GREY) return true;
  const seen = deviations(beads.map(({ seen }) => seen));
  const own = deviations(beads.map(({ own }) => own));
  if (dot(seen, seen) <= ALIKE ** 2 * beads.length) return true;
  return dot(seen, own) >= TOGETHER * Math.sqrt(dot(seen, seen) * dot(own, own));
}

/** By how much each colour's channels differ from their mean. */
function deviations(colours: readonly Rgb[]): number[] {
  const middle = [0, 1, 2].map((channel) => mean(colours.map((colour) => colour[channel])));
  return colours.flatMap((colour) => colour.map((value, channel) => value - middle[channel]));
}

const dot = (one: readonly number[], other: readonly number[]): number =>
  one.reduce((sum, value, i) => sum + value * other[i], 0);

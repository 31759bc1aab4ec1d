import { cropCell } from '../cells/crop.ts';
import { readMargin } from '../cells/logits.ts';
import { blankProbability, codeOf, scoreCells } from '../cells/model.ts';
import { CELL } from '../cells/patch.ts';
import { samplePrinted } from '../cells/sample.ts';
import { codeKey } from '../colour/codes.ts';
import { MARD } from '../colour/mard.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';
import { type Box, copyBox, type Lattice, other, SIDES } from './axis.ts';
import { geometryOf } from './geometry.ts';

/** Gives back what a smaller box cut off on each side where beads' codes can be read. */
export async function keepCodes(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  whole: Box,
  smaller: Box,
): Promise<Box> {
  const loc = geometryOf(lattice);
  const kept = copyBox(smaller);
  for (const { axis, end } of SIDES) {
    const lines = Math.abs(whole[axis][end] - smaller[axis][end]);
    if (!lines) continue;
    const first = end ? smaller[axis][1] + 1 : whole[axis][0];
    const [from, to] = smaller[other(axis)];
    const length = to - from + 1;
    const printed = samplePrinted(lines * length, (i) => {
      const line = first + Math.floor(i / length);
      const along = from + (i % length);
      const index = axis === 'X' ? along * loc.cols + line : line * loc.cols + along;
      return cropCell(image, loc, index);
    });
    if (printed.length >= 4 && (await holdsCodes(model, printed))) kept[axis][end] = whole[axis][end];
  }
  return kept;
}

async function holdsCodes(model: ModelSession, cells: readonly CellPatch[]): Promise<boolean> {
  const scores = await scoreCells(model, cells, CELL);
  const isCode = (_: CellPatch, i: number): boolean =>
    (blankProbability(scores, i) ?? 0) < 0.5 &&
    readMargin(scores.letter, scores.num, i) >= 2 &&
    MARD.has(codeKey(codeOf(scores, i)));
  return cells.filter(isCode).length >= 0.4 * cells.length;
}

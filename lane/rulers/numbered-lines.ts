import { scoreAlike } from '../cells/alike.ts';
import { cropPlace, isPlain } from '../cells/crop.ts';
import { blankProbability, NUMBER_CLASSES } from '../cells/model.ts';
import { cellMedian } from '../cells/patch.ts';
import type { ModelSession } from '../core/sessions.ts';
import { type Axis, other, strides } from '../geometry/axis.ts';
import { type GridGeometry, gridOf } from '../geometry/lattice.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';
import { type CellPrint, type Count, countCells } from './count-cells.ts';

/** A ruler along a line of a lattice's cells. */
export interface NumberedLine extends Count {
  /** Which row of cells holds the numbers of columns, or which column those of rows. */
  line: number;
}

/** How often the model sees each last digit where no number stands. */
const CHANCE = [0.09, 0.14, 0.12, 0.1, 0.1, 0.1, 0.08, 0.11, 0.07, 0.09];
/** A single cell says no more for or against a number, as logarithms. */
const MOST = 2;
const LEAST = -1.5;
/** How much of a cell may lie outside the picture. */
const CUT_OFF = 0.2;
/** Cells beyond a grid's ends that are looked at, too, and how many where the ruler has others: an 11 looks like a 1. */
const BEYOND = 2;
const FAR_BEYOND = 12;

/**
 * The ruler along a line of cells. The model that reads beads' codes sees digits through moiré, shadows and blur that hide
 * them from whoever looks for their strokes; of two, it is best at the last one. All cells together tell how they count.
 * To find out whether there is a ruler at all, one in `every` few cells will do.
 */
export async function readNumberedLine(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  axis: Axis,
  line: number,
  { every = 1, beyond = BEYOND } = {},
): Promise<NumberedLine | null> {
  const { [axis]: along, [other(axis)]: across } = gridOf(loc);
  const { size, acrossSize } = strides(axis, image.w, image.h);
  const start = across.origin + line * across.pitch;
  if (start < -CUT_OFF * across.pitch || start + (1 - CUT_OFF) * across.pitch > acrossSize) return null;
  const first = Math.max(-beyond, Math.ceil(-along.origin / along.pitch - CUT_OFF));
  const end = Math.min(along.count + beyond, Math.floor((size - along.origin) / along.pitch + CUT_OFF));
  const patches = Array.from({ length: end - first }, (_, i) => {
    if (i % every) return null;
    return axis === 'X' ? cropPlace(image, loc, first + i, line) : cropPlace(image, loc, line, first + i);
  });
  const cells = await lookAt(model, patches);
  const count = cells && countCells(cells, [-first, along.count - 1 - first]);
  if (!count) return null;
  const ends: Count['ends'] = [count.ends[0] + first, count.ends[1] + first];
  const isAsFound = ends[0] === 0 && ends[1] === along.count - 1;
  if (every > 1 || (!isAsFound && beyond < FAR_BEYOND))
    return readNumberedLine(model, image, loc, axis, line, { beyond: FAR_BEYOND });
  return { ...count, line, ends };
}

const UNSEEN: CellPrint = { digits: new Float32Array(10), blank: 1 };
const PLAIN: CellPrint = { digits: new Float32Array(10).fill(LEAST), blank: 1 };

/** What cells show; null where nothing is printed in any of them. */
async function lookAt(
  model: ModelSession,
  patches: readonly (CellPatch | null)[],
): Promise<CellPrint[] | null> {
  const isPrinted = (patch: CellPatch | null): patch is CellPatch =>
    patch !== null && !isPlain(patch, cellMedian(patch));
  const printed = patches.filter(isPrinted);
  if (!printed.length) return null;
  const scores = await scoreAlike(model, printed);
  const prints = printed.map((_, i) => ({
    digits: lastDigits(scores.numbers, i),
    blank: blankProbability(scores, i) ?? 0,
  }));
  let at = 0;
  return patches.map((patch) => (patch === null ? UNSEEN : patch === printed[at] ? prints[at++] : PLAIN));
}

/** By how much a cell's print is likelier to end with each digit than by chance. */
function lastDigits(scores: Float32Array, cell: number): Float32Array {
  const numbers = scores.subarray(cell * NUMBER_CLASSES, (cell + 1) * NUMBER_CLASSES);
  const highest = Math.max(...numbers);
  const shares = new Float32Array(10);
  let sum = 0;
  for (const [number, score] of numbers.entries()) {
    const share = Math.exp(score - highest);
    shares[number % 10] += share;
    sum += share;
  }
  return shares.map((share, digit) => Math.max(LEAST, Math.min(MOST, Math.log(share / sum / CHANCE[digit]))));
}

import { printedCode } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import { readMargin, topProbability } from './logits.ts';
import { bestClass, LETTER_CLASSES, NUMBER_CLASSES } from './model.ts';
import type { CellRead } from './read.ts';

/** Cells whose colours differ by less are taken for one bead. */
const SAME_COLOUR = 6;
const MIN_CELLS = 4;
/** Above this lead, in raw scores, a cell keeps the code that it was read with. */
const SURE_LEAD = 8;
/** No single cell rules a code out for all. */
const MIN_LOG = -6;

/**
 * Lets cells of one colour agree on their code. Small or blurred print leaves many cells in doubt, but rarely all of a
 * bead's cells about the same thing. A cell in doubt takes over what all think, scores included.
 */
export function voteByColour({ codes, medians, logits }: CellRead): void {
  if (!logits) return;
  const { L, N } = logits;
  const read = [...codes.keys()].filter((i) => codes[i] !== null);
  for (const cells of groupByColour(read, medians)) {
    if (cells.length < MIN_CELLS) continue;
    const letters = meanScores(L, LETTER_CLASSES, cells);
    const numbers = meanScores(N, NUMBER_CLASSES, cells);
    const letter = bestClass(letters, 0, LETTER_CLASSES);
    const number = bestClass(numbers, 0, NUMBER_CLASSES);
    const agreed = readMargin(letters, numbers, 0);
    for (const i of cells) {
      const against = leadOver(L, LETTER_CLASSES, i, letter) + leadOver(N, NUMBER_CLASSES, i, number);
      if (against >= SURE_LEAD || (against === 0 && readMargin(L, N, i) >= agreed)) continue;
      L.set(letters, i * LETTER_CLASSES);
      N.set(numbers, i * NUMBER_CLASSES);
      if (against > 0) codes[i] = printedCode(letter, number, false);
    }
  }
}

/** By how much a cell prefers its own best class to another. */
const leadOver = (scores: Float32Array, classes: number, cell: number, other: number): number =>
  scores[cell * classes + bestClass(scores, cell * classes, classes)] - scores[cell * classes + other];

/** How probable each class is to the cells on average, as a logarithm. */
function meanScores(scores: Float32Array, classes: number, cells: readonly number[]): Float32Array {
  const mean = new Float32Array(classes);
  for (const cell of cells) {
    const start = cell * classes;
    const top = scores[start + bestClass(scores, start, classes)];
    const topLog = Math.log(topProbability(scores, start, classes));
    for (let i = 0; i < classes; i++) {
      mean[i] += Math.max(MIN_LOG, scores[start + i] - top + topLog) / cells.length;
    }
  }
  return mean;
}

/** Each cell joins the group whose mean colour is nearest, or starts one. */
function groupByColour(cells: readonly number[], colours: readonly Rgb[]): number[][] {
  const groups: { mean: number[]; cells: number[] }[] = [];
  for (const cell of cells) {
    const colour = colours[cell];
    let nearest: (typeof groups)[number] | undefined;
    let apart = SAME_COLOUR;
    for (const group of groups) {
      const [red, green, blue] = group.mean;
      const distance = Math.hypot(colour[0] - red, colour[1] - green, colour[2] - blue);
      if (distance < apart) [nearest, apart] = [group, distance];
    }
    if (!nearest) {
      groups.push({ mean: [...colour], cells: [cell] });
      continue;
    }
    nearest.cells.push(cell);
    for (const channel of [0, 1, 2]) {
      nearest.mean[channel] += (colour[channel] - nearest.mean[channel]) / nearest.cells.length;
    }
  }
  return groups.map((group) => group.cells);
}

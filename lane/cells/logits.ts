import {
  bestClass,
  type CellScores,
  copyClasses,
  LENGTH_CLASSES,
  LETTER_CLASSES,
  NUMBER_CLASSES,
} from './model.ts';

/** The model's scores for every cell of a chart, kept so that a cell can be decoded again without the model. */
export interface CellLogits {
  /** Per cell a score for each letter. */
  L: Float32Array;
  /** Per cell a score for each number. */
  N: Float32Array;
  /** Per cell a score for one digit and for two. */
  K: Float32Array;
  /** Per cell the probability that it is empty. */
  B: Float32Array;
}

export const createLogits = (cells: number): CellLogits => ({
  L: new Float32Array(cells * LETTER_CLASSES),
  N: new Float32Array(cells * NUMBER_CLASSES),
  K: new Float32Array(cells * LENGTH_CLASSES),
  B: new Float32Array(cells),
});

export const copyOf = ({ L, N, K, B }: CellLogits): CellLogits => ({
  L: L.slice(),
  N: N.slice(),
  K: K.slice(),
  B: B.slice(),
});

/** Stores what a batch says about its entry `from` as cell `to`; a model that doesn't judge blanks leaves `B` alone. */
export function storeScores(
  logits: CellLogits,
  to: number,
  scores: CellScores,
  from: number,
  blank: number | null,
): void {
  copyClasses(scores.letter, from, logits.L, to, LETTER_CLASSES);
  copyClasses(scores.num, from, logits.N, to, NUMBER_CLASSES);
  copyClasses(scores.len, from, logits.K, to, LENGTH_CLASSES);
  if (blank !== null) logits.B[to] = blank;
}

/** As far as a letter and a number lead that are printed large and clear. */
const SURE = 12;

/** Stores what is known of a cell without the model. */
export function storeKnown({ L, N, B }: CellLogits, cell: number, letter: number, number: number): void {
  L.fill(0, cell * LETTER_CLASSES, (cell + 1) * LETTER_CLASSES)[cell * LETTER_CLASSES + letter] = SURE;
  N.fill(0, cell * NUMBER_CLASSES, (cell + 1) * NUMBER_CLASSES)[cell * NUMBER_CLASSES + number] = SURE;
  B[cell] = 0;
}

/** How far the best class leads, for the letter or the number, whichever is less sure. */
export function readMargin(letters: Float32Array, numbers: Float32Array, cell: number): number {
  return Math.min(
    lead(letters, cell * LETTER_CLASSES, LETTER_CLASSES),
    lead(numbers, cell * NUMBER_CLASSES, NUMBER_CLASSES),
  );
}

function lead(scores: Float32Array, start: number, classes: number): number {
  const best = bestClass(scores, start, classes);
  let second = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < classes; i++) if (i !== best && scores[start + i] > second) second = scores[start + i];
  return scores[start + best] - second;
}

/** The probability that a softmax gives the best class. */
export function topProbability(scores: Float32Array, start: number, classes: number): number {
  const best = scores[start + bestClass(scores, start, classes)];
  let sum = 0;
  for (let i = 0; i < classes; i++) sum += Math.exp(scores[start + i] - best);
  return 1 / sum;
}

/** How probable the best letter or number is, whichever is less so. */
export const readProbability = (letters: Float32Array, numbers: Float32Array, cell: number): number =>
  Math.min(
    topProbability(letters, cell * LETTER_CLASSES, LETTER_CLASSES),
    topProbability(numbers, cell * NUMBER_CLASSES, NUMBER_CLASSES),
  );

/** The scores of some cells only, in their new order. */
export function pickCells(logits: CellLogits, cells: readonly number[]): CellLogits {
  const picked = createLogits(cells.length);
  for (const [to, from] of cells.entries()) {
    copyClasses(logits.L, from, picked.L, to, LETTER_CLASSES);
    copyClasses(logits.N, from, picked.N, to, NUMBER_CLASSES);
    copyClasses(logits.K, from, picked.K, to, LENGTH_CLASSES);
    picked.B[to] = logits.B[from];
  }
  return picked;
}

/** No single cell rules a code out for all. */
export const MIN_LOG = -6;

/** Lets a class lead the others by at least so much. */
export function raise(scores: Float32Array, winner: number, lead: number): void {
  let next = Number.NEGATIVE_INFINITY;
  for (const [i, score] of scores.entries()) if (i !== winner && score > next) next = score;
  scores[winner] = Math.max(scores[winner], next + lead);
}

/** By how much a cell prefers its own best class to another. */
export const leadOver = (scores: Float32Array, classes: number, cell: number, other: number): number =>
  scores[cell * classes + bestClass(scores, cell * classes, classes)] - scores[cell * classes + other];

/** How probable each class is to the cells on average, as a logarithm. */
export function meanScores(
  scores: Float32Array,
  classes: number,
  cells: readonly number[],
  least = MIN_LOG,
): Float32Array {
  const mean = new Float32Array(classes);
  for (const cell of cells) {
    const start = cell * classes;
    const top = scores[start + bestClass(scores, start, classes)];
    const topLog = Math.log(topProbability(scores, start, classes));
    for (let i = 0; i < classes; i++) {
      mean[i] += Math.max(least, scores[start + i] - top + topLog) / cells.length;
    }
  }
  return mean;
}

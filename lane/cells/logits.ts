import {
  bestClass,
  type CellScores,
  type CodeClasses,
  type CodeScores,
  classesOf,
  copyPrintScores,
  createPrintScores,
  LETTER_CLASSES,
  NUMBER_CLASSES,
  type PrintScores,
} from './model.ts';

/** The model's scores for every cell of a chart, kept so that a cell can be decoded again without the model. */
export interface CellLogits extends PrintScores {
  /** How probably each cell is empty. */
  emptiness: Float32Array;
}

export const createLogits = (cells: number): CellLogits => ({
  ...createPrintScores(cells),
  emptiness: new Float32Array(cells),
});

export const copyOf = ({ letters, numbers, lengths, emptiness }: CellLogits): CellLogits => ({
  letters: letters.slice(),
  numbers: numbers.slice(),
  lengths: lengths.slice(),
  emptiness: emptiness.slice(),
});

/** Stores what a batch says about its entry `from` as cell `to`; a model that doesn't judge blanks leaves `emptiness` alone. */
export function storeScores(
  logits: CellLogits,
  to: number,
  scores: CellScores,
  from: number,
  blank: number | null,
): void {
  copyPrintScores(scores, from, logits, to);
  if (blank !== null) logits.emptiness[to] = blank;
}

/** As far as a letter and a number lead that are printed large and clear. */
const SURE = 12;

/** Stores what is known of a cell without the model. */
export function storeKnown(logits: CellLogits, cell: number, letter: number, number: number): void {
  const store = (scores: Float32Array, classes: number, known: number) => {
    scores.fill(0, cell * classes, (cell + 1) * classes)[cell * classes + known] = SURE;
  };
  store(logits.letters, LETTER_CLASSES, letter);
  store(logits.numbers, NUMBER_CLASSES, number);
  logits.emptiness[cell] = 0;
}

/** How far the best class leads, for the letter or the number, whichever is less sure. */
export function readMargin({ letters, numbers }: CodeScores, cell: number): number {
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
export const readProbability = ({ letters, numbers }: CodeScores, cell: number): number =>
  Math.min(
    topProbability(letters, cell * LETTER_CLASSES, LETTER_CLASSES),
    topProbability(numbers, cell * NUMBER_CLASSES, NUMBER_CLASSES),
  );

/** The scores of some cells only, in their new order. */
export function pickCells(logits: CellLogits, cells: readonly number[]): CellLogits {
  const picked = createLogits(cells.length);
  for (const [to, from] of cells.entries()) {
    copyPrintScores(logits, from, picked, to);
    picked.emptiness[to] = logits.emptiness[from];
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

/** By how much a cell prefers what it reads as to another code. */
export function leadOver(scores: CodeScores, cell: number, other: CodeClasses): number {
  const { letters, numbers } = scores;
  const { letter, number } = classesOf(scores, cell);
  const [first, last] = [cell * LETTER_CLASSES, cell * NUMBER_CLASSES];
  return (
    letters[first + letter] -
    letters[first + other.letter] +
    (numbers[last + number] - numbers[last + other.number])
  );
}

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

/*
 * Turns the cut-out print of a strip's items into code scores and quantities, by two routes. One
 * runs all pieces through a cell model at once, the other reads whole stretches as lines. Both
 * give one entry per item in the order of the items, null where nothing was read, so that callers
 * can match them by index.
 */
import { topProbability } from '../../cells/logits.ts';
import { type CodeScores, classesOf, LETTER_CLASSES, NUMBER_CLASSES } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import { LETTERS } from '../../colour/codes.ts';
import type { FloatTensor, ModelSession } from '../../core/sessions.ts';
import { toPlanes } from '../../image/planes.ts';
import type { PixelImage } from '../../image/types.ts';
import { readLines, withMargin } from '../lines/line-model.ts';
import { wordsOf } from '../lines/wording.ts';
import type { StripItem } from './item.ts';

/** What a single code's print says, and the quantity beside it. */
export interface ItemReading extends CodeScores {
  quantity: number | null;
}

/**
 * The model's output is flat, one run of classes after another for each cell.
 */
export const scoresAt = ({ letter, num }: Record<string, FloatTensor>, cell: number): CodeScores => ({
  letters: letter.data.slice(cell * LETTER_CLASSES, (cell + 1) * LETTER_CLASSES),
  numbers: num.data.slice(cell * NUMBER_CLASSES, (cell + 1) * NUMBER_CLASSES),
});

export const letterSure = ({ letters }: CodeScores): number => topProbability(letters, 0, LETTER_CLASSES);

/** The scores of a code that is beyond doubt. */
export function sureScores(code: string): CodeScores {
  // A code read as text has no scores of its own; these let it pass wherever a model's scores are
  // expected.
  const scores = {
    letters: new Float32Array(LETTER_CLASSES).fill(-8),
    numbers: new Float32Array(NUMBER_CLASSES).fill(-8),
  };
  scores.letters[LETTERS.indexOf(code[0])] = 8;
  scores.numbers[Number(code.slice(1))] = 8;
  return scores;
}

/** Reads codes and digits that were cut out piece by piece, all in one run; null where there are no such pieces. */
export async function readPieces(
  model: ModelSession,
  items: readonly StripItem[],
): Promise<(ItemReading | null)[]> {
  const parts = items.flatMap((item) => item.parts ?? []);
  if (!parts.length) return items.map(() => null);
  const faint = parts.flatMap(({ faintCode }) => faintCode ?? []);
  // The order of this batch and the three counters below belong together. With three items and one
  // faint code, the codes are cells 0 to 2, the faint one is 3 and the digits start at 4.
  const cells = [...parts.map(({ code }) => code), ...faint, ...parts.flatMap(({ digits }) => digits)];
  const scores = await model.run({ img: toPlanes(cells, CELL) });
  let nextCode = 0;
  let nextFaint = parts.length;
  let nextDigit = parts.length + faint.length;
  return items.map(({ parts: own }) => {
    if (!own) return null;
    const first = scoresAt(scores, nextCode++);
    const second = own.faintCode && scoresAt(scores, nextFaint++);
    // The faint version wins only if its letter is surer; on a tie the first stays.
    const chosen = second && letterSure(second) > letterSure(first) ? second : first;
    const digits = own.digits.map(() => classesOf(scoresAt(scores, nextDigit++), 0).number);
    // Digits 1, 1, 8 make 118. A class of 10 or more spoils the whole number, and no digits give
    // 0; both end as null.
    const quantity = digits.every((digit) => digit < 10) ? Number(digits.join('')) : 0;
    return { ...chosen, quantity: quantity || null };
  });
}

/** Reads the print of each colour as a line; null where that doesn't say a code. */
export async function readWhole(
  model: ModelSession,
  image: PixelImage,
  items: readonly StripItem[],
): Promise<(ItemReading | null)[]> {
  const stretches = items.flatMap(({ print }) => print);
  const lines = await readLines(model, image, stretches.map(withMargin));
  // An item has one or two stretches, so lines are counted on across items rather than found by
  // the item's index.
  let next = 0;
  return items.map(({ print }) => {
    const text = print.map(() => lines[next++].text).join(' ');
    const { code, quantity } = wordsOf(text);
    return code ? { ...sureScores(code), quantity: quantity || null } : null;
  });
}

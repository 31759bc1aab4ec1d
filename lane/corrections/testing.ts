import { createLogits } from '../cells/logits.ts';
import { LETTERS } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import { modelCode } from './print-scores.ts';
import type { ReadCells } from './redecode.ts';

/** So many cells of a bead, by the code that was read in them. */
export interface Lot {
  read: string;
  cells: number;
  colour: Rgb;
  /** What the print looks like almost as much, and by how much less. */
  doubt?: [code: string, lead: number];
}

/** A chart's cells as read, lot after lot; print without a doubt leads any other by 20. */
export function readLots(lots: readonly Lot[]): ReadCells {
  const cells = lots.flatMap((lot) => Array.from({ length: lot.cells }, () => lot));
  const logits = createLogits(cells.length);
  for (const [i, { read, doubt }] of cells.entries()) {
    const mark = (text: string, score: number) => {
      const code = modelCode(text);
      if (!code) return;
      logits.letters[i * LETTERS.length + code.letter] = Math.max(
        logits.letters[i * LETTERS.length + code.letter],
        score,
      );
      logits.numbers[i * 100 + code.number] = Math.max(logits.numbers[i * 100 + code.number], score);
    };
    if (doubt) mark(doubt[0], 10 - doubt[1]);
    mark(read, 10);
  }
  return { codes: cells.map(({ read }) => read), colours: cells.map(({ colour }) => colour), logits };
}

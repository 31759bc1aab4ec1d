import { LETTERS } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { CellPatch } from '../image/types.ts';

/** What a test's model answers for one cell. */
export interface Reading {
  code: string;
  /** By how much the best letter and number lead. */
  margin?: number;
  /** The probability that the cell is empty. */
  blank?: number;
}

/**
 * A cell of a colour with strokes on it, and a name of its own in its first pixel for `readingModel` to know it by. Cells of
 * different names look different.
 */
export function inkedCell(name: number, colour: Rgb = [200, 60, 60]): CellPatch {
  const cell = emptyCell(colour);
  for (let y = 6; y < 26; y++) cell.fill(20, (y * 32 + 12) * 3, (y * 32 + 18) * 3);
  for (let y = 4; y < 24; y++) {
    // A column of dots for the name's lower bits, and one for the others.
    const bit = Math.floor(y / 4) - 1;
    if ((name >> bit) & 1) cell.fill(20, (y * 32 + 20) * 3, (y * 32 + 24) * 3);
    if ((name >> (bit + 5)) & 1) cell.fill(20, (y * 32 + 24) * 3, (y * 32 + 28) * 3);
  }
  cell.set([name >> 8, name & 255, 0]);
  return cell;
}

export const emptyCell = (colour: Rgb = [250, 250, 250]): CellPatch =>
  Uint8Array.from({ length: 3072 }, (_, i) => colour[i % 3]);

/** A cell model that answers from a table, of 32 or 64 pixels. `batches` collects the sizes of its runs. */
export function readingModel(read: (name: number) => Reading, batches: number[] = []): ModelSession {
  return {
    async run({ img }) {
      const [n, , size] = img.dims;
      batches.push(n);
      const outputs = { letter: 16, num: 100, len: 2, blank: 2 };
      const scores = Object.fromEntries(
        Object.entries(outputs).map(([name, classes]) => [
          name,
          { data: new Float32Array(n * classes), dims: [n, classes] },
        ]),
      );
      for (let i = 0; i < n; i++) {
        const pixel = i * 3 * size * size;
        const name =
          Math.round(img.data[pixel] * 255) * 256 + Math.round(img.data[pixel + size * size] * 255);
        const { code, margin = 8, blank = 0.01 } = read(name);
        const number = code.slice(1);
        scores.letter.data[i * 16 + LETTERS.indexOf(code[0])] = margin;
        scores.num.data[i * 100 + Number(number)] = margin;
        scores.len.data[i * 2 + Number(number.length > 1)] = 1;
        scores.blank.data[i * 2 + 1] = Math.log(blank / (1 - blank));
      }
      return scores;
    },
  };
}

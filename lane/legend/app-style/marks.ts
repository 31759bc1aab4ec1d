import { topProbability } from '../../cells/logits.ts';
import { bestClass, LENGTH_CLASSES, LETTER_CLASSES } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import { LETTERS } from '../../colour/codes.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { centred, paint, whiteCell } from '../../glyph/glyph-cell.ts';
import type { InkMask } from '../../glyph/ink.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import { toPlanes } from '../../image/planes.ts';
import type { CellPatch } from '../../image/types.ts';

/** What a model makes of one cell: as a letter, as a number and as a single digit, each with its probability. */
export interface Mark {
  letter: string;
  letterSure: number;
  number: number;
  numberSure: number;
  hasTwoDigits: boolean;
  digit: number;
  digitSure: number;
}

const DIGITS = 10;

export async function readMarks(model: ModelSession, cells: readonly CellPatch[]): Promise<Mark[]> {
  if (!cells.length) return [];
  const { letter, num, len } = await model.run({ img: toPlanes(cells, CELL) });
  const numbers = num.data.length / cells.length;
  return cells.map((_, i) => ({
    letter: LETTERS[bestClass(letter.data, i * LETTER_CLASSES, LETTER_CLASSES)],
    letterSure: topProbability(letter.data, i * LETTER_CLASSES, LETTER_CLASSES),
    number: bestClass(num.data, i * numbers, numbers),
    numberSure: topProbability(num.data, i * numbers, numbers),
    // Models for digits don't tell.
    hasTwoDigits: len ? bestClass(len.data, i * LENGTH_CLASSES, LENGTH_CLASSES) === 1 : false,
    digit: bestClass(num.data, i * numbers, DIGITS),
    digitSure: topProbability(num.data, i * numbers, DIGITS),
  }));
}

/** Print as the models know single glyphs: pure black, as large as `width` × 24 pixels and `most` times its size allow. */
export function blackGlyph({ ink, w }: InkMask, glyph: PixelBox, width: number, most: number): CellPatch {
  const size = boxSize(glyph);
  const drawn = centred(size.w, size.h, Math.min(24 / size.h, width / size.w, most));
  const cell = whiteCell();
  for (let ty = 0; ty < drawn.height; ty++) {
    const y = glyph.y0 + Math.floor((ty * size.h) / drawn.height);
    for (let tx = 0; tx < drawn.width; tx++) {
      const x = glyph.x0 + Math.floor((tx * size.w) / drawn.width);
      if (ink[y * w + x]) paint(cell, drawn.left + tx, drawn.top + ty, 0);
    }
  }
  return cell;
}

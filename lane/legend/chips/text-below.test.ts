/*
 * Draws coloured blocks with strokes below them and checks which of them `readQuantitiesBelow`
 * returns. The model's answer is fixed, so the cases test where print is looked for and which rows
 * count, not how well digits are read. `page` gives the picture together with the boxes that match
 * it.
 */
import { createCanvas } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { pixelsOf } from '../../../training/charts/pixels.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { CodeBox } from './quantity.ts';
import { readQuantitiesBelow } from './text-below.ts';

/** Says 7 to every digit. */
const model: ModelSession = {
  // Ten scores for each cell, with the highest at index 7.
  async run({ img }) {
    const cells = img.dims[0];
    const data = Float32Array.from({ length: 10 * cells }, (_, i) => (i % 10 === 7 ? 9 : 0));
    return { num: { data, dims: [cells, 10] } };
  },
};

interface Row {
  blocks: number;
  /** Of the blocks. */
  height: number;
  /** How many of them have a number below, and how high that is printed. */
  numbers: number;
  text?: number;
}

/** Rows of coloured blocks, each with two strokes for digits on the paper below. */
function page(rows: readonly Row[]) {
  const ctx = createCanvas(500, 150 * rows.length + 10).getContext('2d');
  ctx.fillStyle = '#fff';
  ctx.fillRect(0, 0, 500, 1000);
  const boxes = rows.flatMap(({ blocks, height, numbers, text = 14 }, row) =>
    Array.from({ length: blocks }, (_, i): CodeBox => {
      const [x, y] = [10 + i * 80, 5 + row * 150];
      ctx.fillStyle = '#c03030';
      ctx.fillRect(x, y, 60, height);
      ctx.fillStyle = '#111';
      // Strokes go to the first blocks of a row, so the expected result can be a slice from the
      // front of `boxes`.
      for (const digit of i < numbers ? [0, 1] : [])
        ctx.fillRect(x + 20 + 10 * digit, y + height + 20, 6, text);
      return {
        code: `A${10 * row + i}`,
        box: { x0: x, x1: x + 59, y0: y, y1: y + height - 1 },
        quantity: null,
      };
    }),
  );
  return { image: pixelsOf(ctx), boxes };
}

// For five blocks, ceil(0.6 × 5) = 3 numbers are needed. Under a block 40 high, print may take
// round(0.8 × 40) = 32 rows of pixels, and 33 is one too many.
test.each<[string, Row[], number]>([
  [
    'a row of five is read, one of two is not',
    [
      { blocks: 5, height: 40, numbers: 5 },
      { blocks: 2, height: 40, numbers: 2 },
    ],
    5,
  ],
  ['low boxes are no blocks', [{ blocks: 5, height: 39, numbers: 5 }], 0],
  ['most blocks of a row have a number', [{ blocks: 5, height: 40, numbers: 3 }], 3],
  ['too few have one', [{ blocks: 5, height: 40, numbers: 2 }], 0],
  ['print may be nearly as high as its block', [{ blocks: 3, height: 40, numbers: 3, text: 32 }], 3],
  ['higher print is no quantity', [{ blocks: 3, height: 40, numbers: 3, text: 33 }], 0],
])('%s', async (_, rows, count) => {
  const { image, boxes } = page(rows);
  const found = await readQuantitiesBelow(image, model, boxes);
  expect(found.map(({ code, digits }) => [code, digits.map(({ digit }) => digit)])).toEqual(
    boxes.slice(0, count).map(({ code }) => [code, [7, 7]]),
  );
});

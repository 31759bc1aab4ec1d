/*
 * Runs the pairing of codes with quantities, the search for gaps and the matching of earlier
 * readings on made-up layouts, with no real text reader. texts builds the positioned words,
 * reading a fake run over them, and quantities reduces the paired entries to code and number.
 */
import { expect, test } from 'vitest';
import { matchLegendAuditFields } from './audit-fields.ts';
import { type LegendText, wordsIn } from './legend-texts.ts';
import { emptyPlaces, parseEntry } from './self-read-gaps.ts';
import { pairRows } from './self-read-pairs.ts';
import type { LegendRun } from './self-read-run.ts';

/** Texts as they stand printed, 20 pixels high. */
const texts = (...printed: [x: number, y: number, text: string][]): LegendText[] =>
  printed.map(([cx, cy, text]) => {
    const box = { x0: cx - 15, x1: cx + 15, y0: cy - 10, y1: cy + 10 };
    return { text, conf: 0.9, cx, cy, box, ...wordsIn(text) };
  });

/** Reads in each window the quantity that stands in it. */
const reading = (all: readonly LegendText[]) =>
  ({
    top: 0,
    image: { rgb: new Uint8Array(), w: 400, h: 400 },
    // A window gets the first text whose centre lies in it, or an empty string. pairRows takes no
    // more from the picture than its size, so the raster can be empty.
    readBoxes: async (boxes) =>
      boxes.map(({ x0, x1, y0, y1 }) => {
        const seen = all.find(({ cx, cy }) => cx >= x0 && cx <= x1 && cy >= y0 && cy <= y1);
        return { text: seen?.text ?? '', conf: 0.9 };
      }),
  }) as LegendRun;

const quantities = async (all: LegendText[]) =>
  Object.fromEntries([...(await pairRows(reading(all), all))].map(([code, { qty }]) => [code, qty]));

// In the first case the lone 1 at 50 makes no row of quantities, as that takes two, so the row at
// 80 is read. In the second, codes are 3 of 5 texts, below the 0.7 needed, and each takes the
// quantity right after it; A2 has none.
test.each([
  [
    'below their codes, under a watermark',
    texts(
      [50, 20, 'A1'],
      [150, 20, 'B02'],
      [250, 20, 'C3'],
      [60, 50, '1'],
      [50, 80, 'x12'],
      [150, 80, '7'],
      [250, 80, '(30)'],
    ),
    { A1: 12, B2: 7, C3: 30 },
  ],
  [
    'behind them',
    texts([30, 20, 'A1'], [80, 20, '12'], [150, 20, 'A2'], [220, 20, 'A3'], [270, 20, '7']),
    { A1: 12, A2: null, A3: 7 },
  ],
  ['in one text with them', texts([50, 20, 'A1(12)'], [150, 20, 'B2×7']), { A1: 12, B2: 7 }],
])('quantities are found %s', async (_, all, expected) => {
  expect(await quantities(all)).toEqual(expected);
});

test('entries are looked for where their rhythm has a gap', () => {
  expect(emptyPlaces([100, 200, 370], 100, 420)).toEqual([300]);
  expect(emptyPlaces([100, 200, 360], 100, 420)).toEqual([]);
});

test('an entry glued together is parted where a bead’s code ends', () => {
  expect(parseEntry('B1253')).toEqual({ code: 'B12', qty: 53 });
  expect(parseEntry('C3452')).toEqual({ code: 'C3', qty: 452 });
});

test('texts read before are known again, but not in a box that holds two of them', () => {
  const box = (x: number, y: number, w = 30) => ({ x0: x, x1: x + w, y0: y, y1: y + 20 });
  const field = (x: number) => ({
    code: 'A1',
    qty: 12,
    conf: 0.9,
    codeBoxes: [box(x, 0), box(x + 1, 1)] as const,
    qtyBoxes: [box(x, 40), box(x + 1, 41)] as const,
  });
  // The third box is 90 wide where the field's is 30, so it stays unmatched, and so does the
  // fourth, though it fits that field's quantity place.
  const found = matchLegendAuditFields(
    [box(0, 0), box(0, 40), box(100, 0, 90), box(100, 40)],
    [field(0), field(100)],
  );
  expect([...found].map(([i, { text }]) => [i, text])).toEqual([
    [0, 'A1'],
    [1, 'x12'],
  ]);
});

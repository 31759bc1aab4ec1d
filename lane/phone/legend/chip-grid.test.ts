/*
 * Feeds painted rows of five chips to the chip reader, with texts looked up by position instead of
 * recognised. What is tested is therefore the finding of slots, the parting of code and quantity
 * and the coverage rule. The last test matches a shortened code against known chips without any
 * image.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { paint, WHITE } from '../../lattice/testing.ts';
import { type ChipReader, chipGridRead, confirmedChipWithMissingDigit } from './chip-grid.ts';

const COLOURS: Rgb[] = [
  [250, 200, 40],
  [40, 160, 80],
  [60, 110, 200],
  [140, 60, 150],
  [230, 60, 60],
];
const [WIDTH, STEP] = [60, 76];

/** A row of chips, each with a few dark strokes for its text; `gone` is one that is hardly coloured. */
const chips = (gone = -1) =>
  paint(STEP * 5 + 10, 60, (x, y) => {
    const [chip, within] = [Math.floor((x - 10) / STEP), (x - 10) % STEP];
    if (x < 10 || within >= WIDTH || y < 15 || y > 45) return WHITE;
    const isInk = within > 15 && within < 45 && within % 5 < 2 && y > 24 && y < 36;
    if (isInk) return [20, 20, 20];
    // A pale chip keeps only its first nine columns of colour, besides the strokes.
    return chip === gone && within > 8 ? WHITE : COLOURS[chip];
  });

/** Reads the text of the chip that a box lies in. */
const reading =
  (texts: readonly string[]): ChipReader =>
  async (boxes, scales) =>
    boxes.flatMap(({ x0, x1 }) => {
      // The middle of a box decides its chip, so a widened box still gets the same text; 10 is the
      // left margin.
      const text = texts[Math.floor(((x0 + x1) / 2 - 10) / STEP)];
      return scales.map(() => ({ text, conf: 0.9 }));
    });

/**
 * C34(52) is parted again into C3 with 452, still within the 500 allowed, and a reading repaired
 * like this gets no `confirmedChip`.
 */
const TEXTS = ['A5(36)', 'B2(120)', 'C34(52)', 'D4(7)', 'F5(11)'];

test.each([false, true])(
  'every chip gives its code, quantity and colour (read together: %s)',
  async (isBatched) => {
    const found = await chipGridRead(chips(), { X: 30, Y: 30 }, 500, reading(TEXTS), { isBatched });
    expect(found?.codeToks).toEqual(['A5', 'B2', 'C3', 'D4', 'F5']);
    expect(found?.pairs).toMatchObject({
      A5: { qty: 36, sw: COLOURS[0], confirmedChip: expect.anything() },
      C3: { qty: 452, sw: COLOURS[2] },
    });
    expect(Boolean(found?.pairs.C3.confirmedChip)).toBe(false);
  },
);

test('a chip too pale to be seen is read where the others’ rhythm wants one', async () => {
  const found = await chipGridRead(chips(2), { X: 30, Y: 30 }, 500, reading(TEXTS), { isBatched: false });
  expect(Object.keys(found?.pairs ?? {})).toContain('C3');
});

test('a legend of which too little can be read is left to others', async () => {
  // Three of five chips are readable: 0.6 is under the required 0.7, and three pairs are fewer
  // than the four needed.
  const texts = ['A5(36)', '', 'C3(52)', '', 'F5(11)'];
  expect(await chipGridRead(chips(), { X: 30, Y: 30 }, 500, reading(texts), { isBatched: false })).toBeNull();
});

test('a code read without a digit is found on the one chip that it can stand on', () => {
  const chip = { x0: 10, x1: 70, y0: 15, y1: 45 };
  const seen = { qty: 26, conf: 1, cbox: { x0: 20, x1: 30, y0: 25, y1: 35 } };
  const F19 = { qty: 26, conf: 1, confirmedChip: chip };
  expect(confirmedChipWithMissingDigit('F9', seen, { F19 })).toBe('F19');
  // Both 19 and 29 contain the 9 and share quantity and place, so neither can be chosen.
  expect(confirmedChipWithMissingDigit('F9', seen, { F19, F29: F19 })).toBeNull();
});

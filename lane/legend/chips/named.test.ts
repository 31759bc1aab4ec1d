/*
 * Checks the naming of chips by colour alone on a synthetic picture, in which `stripOf` paints
 * flat squares side by side and describes them as the strip that a search would have found. No
 * print is drawn, so colours and the grid's counts are all there is to go by.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import type { Chip } from './find-strip.ts';
import { chipPaletteLegend, countNamedChips } from './named.ts';

const SIDE = 20;

/** One row of plain chips. */
function stripOf(colours: readonly Rgb[]) {
  const w = colours.length * SIDE;
  const rgb = new Uint8Array(w * SIDE * 3);
  for (let i = 0; i < w * SIDE; i++) rgb.set(colours[Math.floor((i % w) / SIDE)], i * 3);
  // Both ends of a chip are inclusive: the first spans 0 to 19, the second 20 to 39.
  const chips = colours.map((_, i): Chip => [i * SIDE, (i + 1) * SIDE - 1, 0]);
  const strip = { rows: [{ by0: 0, by1: SIDE - 1, chips }], chipCount: chips.length, medTextH: 8 };
  return { image: { rgb, w, h: SIDE }, strip };
}

const bead = (code: string) => MARD.get(code) as Rgb;

test('chips are named by their colour; where two beads share it, the grid tells which one it is', () => {
  // Q4 and R11 have one colour.
  const { image, strip } = stripOf([bead('A4'), bead('C5'), bead('F5'), bead('H7'), bead('R11')]);
  const read = (counts: [string, number][]) =>
    chipPaletteLegend(testContext(), image, strip, new Map(counts)).codes;
  // Without counts the last chip stays unnamed, as its nearest bead doesn't lead the next by
  // `CLEAR`.
  expect(read([])).toEqual(['A4', 'C5', 'F5', 'H7']);
  expect(read([['R11', 3]])).toEqual(['A4', 'C5', 'F5', 'H7', 'R11']);
  // This count never looks at the grid, so the ambiguous chip is only in `total`.
  expect(countNamedChips(image, strip)).toEqual({ matched: 4, total: 5 });
});

test('a row in which most colours are no beads is no legend', () => {
  const { image, strip } = stripOf([
    bead('A4'),
    bead('C5'),
    bead('F5'),
    bead('H7'),
    ...Array(4).fill([120, 255, 0]),
  ]);
  expect(chipPaletteLegend(testContext(), image, strip, new Map()).codes).toBeNull();
});

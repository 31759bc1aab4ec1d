/*
 * Runs the merging of rare colours on one-row patterns written as strings, a letter a bead.
 * `rareColours` picks the colours, `nearestOther` a target for each, and `recolour` moves the
 * beads.
 */
import { expect, test } from 'vitest';
import { hexToRgb, rgbToLab } from '../../lane/colour/lab.ts';
import { countBead } from './counts.ts';
import { nearestOther, rareColours, recolour } from './merge.ts';
import type { ColorMap, PixelData } from './types.ts';

/**
 * "A" has code 65, doubled 130, hence "#828282"; "a" gives "#c2c2c2".
 */
const grey = (letter: string) => `#${(letter.charCodeAt(0) * 2).toString(16).repeat(3)}`;

/** One row of greys: the nearer in the alphabet, the nearer the colours. A small letter measures like its capital. */
function pattern(beads: string): PixelData {
  const colorMap: ColorMap = new Map();
  const row = [...beads].map((name) => {
    const hex = grey(name);
    const capital = grey(name.toUpperCase());
    return hex === capital ? { name, hex } : { name, hex, lab: rgbToLab(...hexToRgb(capital)) };
  });
  for (const bead of row) countBead(colorMap, bead);
  return { pixelColors: [row], colorMap, cols: row.length, rows: 1, cellSize: 14 };
}

// In the first case A joins B, which grows to 3, and E joins C; B was listed with 2 beads and
// still goes. In the second, c and C are equally far from B, and c entered first.
test.each([
  ['the rare go first, and one that grew meanwhile still goes', 'ABBECCCCC', 3, 'CCCCCCCCC'],
  ['of equally near colours the first of the pattern takes them', 'AAAccBCCC', 2, 'AAAcccCCC'],
])('%s', (_case, beads, threshold, expected) => {
  const merged = pattern(beads);
  for (const rare of rareColours(merged.colorMap, threshold)) {
    const target = nearestOther(merged.colorMap, rare);
    if (target) recolour(merged, rare.hex, target);
  }
  const names = merged.pixelColors[0].map((bead) => bead?.name);
  expect(names.join('')).toBe(expected);
  // The colour map must keep the right counts, in the order of first appearance.
  expect([...merged.colorMap.values()].map(({ name, count }) => [name, count])).toEqual(
    [...new Set(names)].map((name) => [name, names.filter((other) => other === name).length]),
  );
});

/*
 * Checks the bead palettes and the searches in them: the size of each brand, how
 * `buildActivePalette` shrinks or grows a palette, and which bead is found for a colour.
 */
import { expect, test } from 'vitest';
import { ciede2000, hexToRgb, rgbToLab } from '../../lane/colour/lab.ts';
import { buildActivePalette } from './active-palette.ts';
import { findInPool, nearestIn } from './colour.ts';
import { BRAND_PALETTES } from './palettes.ts';
import type { PaletteEntry } from './types.ts';

const names = (entries: PaletteEntry[]) => entries.map((entry) => entry.name).join(' ');

test('the brands have all their beads', () => {
  expect(Object.entries(BRAND_PALETTES).map(([brand, entries]) => [brand, entries.length])).toEqual([
    ['perler', 117],
    ['hama', 89],
    ['artkal', 176],
    ['mard', 291],
  ]);
});

test('a small palette keeps colours that lie far apart, and pure white and black', () => {
  // The order of the names counts as well as the choice.
  expect(names(buildActivePalette('mard', 24))).toBe(
    'C2 H20 C5 C16 D15 D8 D6 D10 D13 E12 R2 F7 F5 T1 H7 G7 Y2 R13 P17 Q3 B17 B2 B12 B6',
  );
  // Here only two codes must be present, in either order.
  expect(names(buildActivePalette('artkal', 24))).toMatch(/\bS01\b.*\bS13\b|\bS13\b.*\bS01\b/);
});

test.each(['mard', 'artkal', 'perler', 'hama'] as const)(
  '%s grows to 295 colours that all differ from each other',
  (brand) => {
    const grown = buildActivePalette(brand, 295);
    expect(grown).toHaveLength(295);
    // Colours added beyond a brand's own carry a trailing "*": mard with 291 beads needs 4, hama
    // with 89 needs 206.
    const invented = grown.filter((entry) => entry.name.endsWith('*'));
    expect(invented).toHaveLength(295 - BRAND_PALETTES[brand].length);
    expect(new Set(invented.map((entry) => entry.hex)).size).toBe(invented.length);
  },
);

test.each([
  ['#FFFFFF', 'T1'],
  ['#000000', 'H7'],
  ['#FFEBFA', 'Q4'],
])('%s is the bead %s', (hex, name) => {
  expect(findInPool(...hexToRgb(hex), BRAND_PALETTES.mard).name).toBe(name);
});

test('the quick search finds what a search through the whole palette finds', () => {
  // A fixed seed gives the same colours in each run, so a failure can be repeated. The first step
  // makes 337897, whose low byte is 233. The products stay far below 2^53 and thus exact.
  let seed = 7;
  const channel = () => {
    seed = (seed * 48271) % 2147483647;
    return seed & 255;
  };
  for (const pool of [BRAND_PALETTES.artkal, buildActivePalette('mard', 295)]) {
    // One search is built per pool and serves all its 2000 colours.
    const nearest = nearestIn(pool);
    for (let round = 0; round < 2000; round++) {
      const [red, green, blue] = [channel(), channel(), channel()];
      const lab = rgbToLab(red, green, blue);
      const plain = pool.reduce((best, entry) =>
        ciede2000(lab, entry.lab) < ciede2000(lab, best.lab) ? entry : best,
      );
      // `toBe` wants the very same entry. The plain search replaces its best only by a strictly
      // nearer one, so on a tie the quick search must also return the earlier entry.
      expect(nearest(red, green, blue)).toBe(plain);
    }
  }
});

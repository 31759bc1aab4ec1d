/*
 * Checks the steps from picture to beads on inputs small enough to work out by hand. Grid sizes
 * and pixel spans come first, then mean colours and the beads made from them, canvas cell sizes,
 * and last the background search, whose pictures are drawn as text.
 */
import { expect, test } from 'vitest';
import { getCellSize } from './cell-size.ts';
import {
  beadsFromSamples,
  type CellSamples,
  cellSpan,
  gridFor,
  plainBackground,
  sampleRow,
} from './conversion.ts';
import { MARD_PALETTE } from './palettes.ts';

// A short side of 2 in 300 gives 240 × 2 / 300 = 1.6, rounded to 2 rows. One of 1 in 1000 gives
// 0.24, which rounds to 0 and is lifted to 1.
test.each([
  [1000, 500, 32, '32×16'],
  [500, 1000, 32, '16×32'],
  [640, 640, 32, '32×32'],
  [300, 2, 240, '240×2'],
  [1000, 1, 240, '240×1'],
])('a %d × %d picture at %d cells is %s', (width, height, long, expected) => {
  const { cols, rows } = gridFor(width, height, long);
  expect(`${cols}×${rows}`).toBe(expected);
});

test('cells wider than the picture has pixels share them', () => {
  expect([0, 1, 2, 3].map((cell) => cellSpan(cell, 4, 2))).toEqual([
    [0, 1],
    [0, 1],
    [1, 2],
    [1, 2],
  ]);
});

test('a cell has the mean colour of all its pixels, and where the picture is transparent there is no bead', () => {
  const pixels: Record<string, number[]> = { '#': [0, 0, 0, 255], o: [200, 100, 50, 255], ' ': [0, 0, 0, 0] };
  const band = ['##  ', 'oo  ', 'oo  ', '##  '].flatMap((row) => [...row].flatMap((pixel) => pixels[pixel]));
  const samples = new Uint8ClampedArray(2 * 4);
  // The cast holds because `sampleRow` reads only width, height and data. The left cell averages
  // eight pixels, four of them black, so 200 becomes 100.
  sampleRow({ width: 4, height: 4, data: Uint8ClampedArray.from(band) } as ImageData, 2, samples, 0);
  expect([...samples]).toEqual([100, 50, 25, 255, 0, 0, 0, 0]);

  const conversion = beadsFromSamples(samples, { cols: 2, rows: 1 }, MARD_PALETTE, new Set());
  // The conversion is the generator's return value, which a for-of loop would drop.
  let step = conversion.next();
  while (!step.done) step = conversion.next();
  const { pattern } = step.value;
  expect(pattern.pixelColors[0].map((bead) => bead !== null)).toEqual([true, false]);
  expect(pattern.colorMap.size).toBe(1);
});

test('cells on the canvas shrink as patterns grow', () => {
  expect([32, 33, 200, 201, 240].map(getCellSize)).toEqual([14, 12, 4, 3, 3]);
});

test('only what hangs together with the corners is background', () => {
  const shades: Record<string, number[]> = {
    '#': [40, 40, 40, 255],
    o: [240, 240, 240, 255],
    '-': [210, 210, 210, 255],
    ' ': [0, 0, 0, 0],
  };
  const remove = (rows: string[], protectLight = false) => {
    const samples: CellSamples = Uint8ClampedArray.from([...rows.join('')].flatMap((cell) => shades[cell]));
    const found = plainBackground(
      samples,
      { cols: rows[0].length, rows: rows.length },
      { margin: 22, protectLight },
    );
    return rows.map((row, y) =>
      [...row].map((cell, x) => (found.has(y * row.length + x) ? '.' : cell)).join(''),
    );
  };
  // The `o` enclosed by `#` stays: diagonal neighbours do not connect.
  expect(remove(['oooo', 'o##o', 'o#o#', 'oo#o'])).toEqual(['....', '.##.', '.#o#', '..#.']);
  // The last solid corner sets the reference, here 210. With a margin of 22 everything from 188 up
  // is like it, so the 240 of the top row goes too.
  expect(remove(['oooo', '####', '----'])).toEqual(['....', '####', '....']);
  expect(remove(['oooo', '####', '----'], true)).toEqual(['oooo', '####', '....']);
  // A single solid corner is not enough to start a search.
  expect(remove(['o   ', 'ooo ', '    '])).toEqual(['o   ', 'ooo ', '    ']);
});

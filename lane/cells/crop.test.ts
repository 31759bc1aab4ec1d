import { expect, test } from 'vitest';
import type { GridGeometry } from '../geometry/lattice.ts';
import { cropBox, cropCells, cropCode, isBlank } from './crop.ts';

/** An image whose red tells the column, green the row. */
const image = (w: number, h: number) =>
  Uint8Array.from({ length: w * h * 3 }, (_, i) => {
    const pixel = Math.floor(i / 3);
    return [pixel % w, Math.floor(pixel / w), 0][i % 3];
  });

const lattice = (part: Partial<GridGeometry>): GridGeometry => ({
  originX: 0,
  originY: 0,
  pitchX: 20,
  pitchY: 20,
  cols: 1,
  rows: 1,
  ...part,
});

/** The columns that the outermost pixels of each patch show. */
const span = (patch: Uint8Array) => [patch[0], patch[31 * 3]];

test.each<[string, Partial<GridGeometry>, number[][]]>([
  [
    'neighbours share a line, halves go to the even pixel',
    { originX: 0.5, cols: 2 },
    [
      [2, 17],
      [22, 37],
    ],
  ],
  [
    'a cell that the edge cuts is narrower',
    { originX: -10, cols: 2 },
    [
      [0, 7],
      [12, 27],
    ],
  ],
  [
    'small ones lose less, so that their codes stay whole',
    { pitchX: 12, pitchY: 12, cols: 2 },
    [
      [1, 10],
      [13, 22],
    ],
  ],
  ['of wide ones the middle', { pitchX: 60 }, [[17, 42]]],
  ['a pitch of 2 leaves nothing', { pitchX: 2, pitchY: 2 }, [[0, 0]]],
  ['beyond the image there is nothing', { originX: 200 }, [[0, 0]]],
])('cells are cut inside their lines: %s', (_, part, columns) => {
  expect(cropCells({ rgb: image(60, 40), w: 60, h: 40 }, lattice(part)).map(span)).toEqual(columns);
});

test('a box of the patch’s own size is copied, and its last pixel leans a thousandth inwards', () => {
  const white = new Uint8Array(32 * 32 * 3).fill(255);
  white.fill(0, 32 * 32 * 3 - 3);
  const patch = cropBox({ rgb: white, w: 32 }, { x0: 0, x1: 32, y0: 0, y1: 32 }, 32);
  expect(patch.at(-1)).toBe(1);
  expect(patch.subarray(0, -3).every((value) => value === 255)).toBe(true);
});

test('one column at the image’s very end is repeated', () => {
  const patch = cropBox({ rgb: image(60, 40), w: 60 }, { x0: 59, x1: 60, y0: 39, y1: 40 }, 32);
  expect(new Set(patch)).toEqual(new Set([59, 39, 0]));
});

test.each([
  [17, true],
  [18, false],
])('a cell with ink in %i rows and channels is blank: %s', (pairs, blank) => {
  const cell = new Uint8Array(3072).fill(255);
  for (let pair = 0; pair < pairs; pair++) {
    const row = Math.floor(pair / 3) * 96;
    for (let x = 0; x < 5; x++) cell[row + x * 3 + (pair % 3)] = 0;
  }
  expect(isBlank(cell)).toBe(blank);
});

test('a code that drifted from its bead is cut where it stands', () => {
  const drifting = lattice({ cols: 2, rows: 2, codeDrift: [0.25, -0.1] });
  const corners = [0, 1, 2, 3].map((i) => [
    ...cropCode({ rgb: image(60, 40), w: 60, h: 40 }, drifting, i).subarray(0, 2),
  ]);
  expect(corners).toEqual([
    [2, 2],
    [27, 2],
    [2, 20],
    [27, 20],
  ]);
});

test.each([
  ['the part that holds its code', 4, 2],
  ['that part at its other end', 38, 2],
  ['all, where it holds several codes', 4, 4],
])('of a wide cell is cut: %s', (_, left, count) => {
  const isInk = (x: number, y: number) =>
    y > 5 && y < 15 && (x - left) % 16 < 2 && x >= left && x < left + 16 * count;
  const rgb = Uint8Array.from({ length: 60 * 20 * 3 }, (_, i) => {
    const pixel = Math.floor(i / 3);
    return isInk(pixel % 60, Math.floor(pixel / 60)) ? 0 : 255;
  });
  const [patch] = cropCells({ rgb, w: 60, h: 20 }, lattice({ pitchX: 60 }));
  const strokes = Array.from({ length: 32 }, (_, x) => patch[3 * (16 * 32 + x)] < 160).filter(
    (isDark, x, row) => isDark && !row[x - 1],
  );
  expect(strokes).toHaveLength(count);
});

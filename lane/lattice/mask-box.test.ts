import { expect, test } from 'vitest';
import { GC, GR } from './features.ts';
import { boundaryFromMask, findMaskBox, NOWHERE } from './mask-box.ts';

/** A mask whose cells left of and above the given sizes are inside the grid. */
const block = (columns: number, rows: number, isInside = (_x: number, _y: number) => true) =>
  Float32Array.from({ length: GC * GR }, (_, i) => {
    const [x, y] = [i % GC, Math.floor(i / GC)];
    return x < columns && y < rows && isInside(x, y) ? 3 : -3;
  });

test.each<[string, Float32Array, object | null]>([
  ['a plain grid', block(40, 30), { X: [0, 39], Y: [0, 29] }],
  ['an earring', block(5, 5), { X: [0, 4], Y: [0, 4] }],
  ['too few rows', block(40, 4), null],
  ['one full row', block(GC, 1), null],
  ['a gap inside', block(40, 30, (x) => x !== 20), { X: [0, 39], Y: [0, 29] }],
  ['weak columns beside it', block(42, 40, (x, y) => x < 40 || y < 15), { X: [0, 41], Y: [0, 39] }],
  ['columns too weak', block(42, 40, (x, y) => x < 40 || y < 14), { X: [0, 39], Y: [0, 39] }],
])('the box of %s', (_, mask, box) => {
  expect(boundaryFromMask(mask)).toEqual(box);
});

test('rows and columns are surely inside where most of their cells are', () => {
  const box = { X: [0, 39], Y: [0, 29] };
  const faint = block(40, 30);
  expect(findMaskBox(faint)).toMatchObject({ box, surest: NOWHERE });
  const clearMiddle = faint.map((score, i) => (score > 0 && i % GC >= 2 && i % GC < 37 ? 9 : score));
  expect(findMaskBox(clearMiddle)).toMatchObject({ box, surest: { X: [2, 36], Y: [0, 29] } });
});

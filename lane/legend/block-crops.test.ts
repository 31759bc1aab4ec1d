/*
 * Checks crop geometry on synthetic one-colour pictures, with no model.
 */
import { expect, test } from 'vitest';
import { blockCrops } from './block-crops.ts';

test('a block keeps its proportions on a field of its colour, and is cut five times', () => {
  const rgb = new Uint8Array(100 * 60 * 3).fill(200);
  const crops = blockCrops({ rgb, w: 100, h: 60 }, { x0: 20, x1: 52, y0: 10, y1: 26 }, [9, 9, 9]);
  expect(crops).toHaveLength(5);
  // Scale is 64 / 32 = 2, so 16 rows become 32, leaving 16 of field on either side.
  const rows = Array.from({ length: 64 }, (_, y) => crops[0][(y * 64 + 30) * 3]);
  expect(rows).toEqual([...Array(16).fill(9), ...Array(32).fill(200), ...Array(16).fill(9)]);
});

test('a block at the edge of the picture is cut where enough of it is left', () => {
  const image = { rgb: new Uint8Array(40 * 40 * 3), w: 40, h: 40 };
  // Moved right by 2, the box is clamped to 32..39: 7 wide, below the required 8.
  expect(blockCrops(image, { x0: 30, x1: 38, y0: 0, y1: 20 }, [0, 0, 0])).toHaveLength(4);
});

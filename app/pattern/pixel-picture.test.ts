/*
 * Checks on made-up pictures that the block size is found and that each block gets the right
 * colour.
 */
import { expect, test } from 'vitest';
import { blockColours, findBlockSize } from './pixel-picture.ts';

/** Blocks of changing colours, RGBA; what is left at the right and at the bottom belongs to cut blocks. */
function blocks(width: number, height: number, size: number): ImageData {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let pixel = 0; pixel < width * height; pixel++) {
    // Dividing by the block size gives all pixels of a block the same column and row, and so one
    // colour.
    const [x, y] = [Math.floor((pixel % width) / size), Math.floor(pixel / width / size)];
    data.set([(x * 97 + y * 31) % 256, (x * 41 + y * 83) % 256, (x * y * 59) % 256, 255], pixel * 4);
  }
  return { data, width, height } as ImageData;
}

// A 7 × 7 picture is too small for any size above 1 to be tried. Sides above 1200 skip the search:
// the answer is 8, or 6 for a strip 6 high.
test.each([
  [320, 320, 10, 10],
  [128, 96, 4, 4],
  [100, 100, 8, 8],
  [7, 7, 1, 1],
  [1300, 800, 10, 8],
  [1300, 6, 6, 6],
])('%i × %i pixels in blocks of %i are read in blocks of %i', (width, height, size, found) => {
  expect(findBlockSize(width, height, () => blocks(width, height, size).data)).toBe(found);
});

test('a block takes its most frequent solid colour, the first of equals, and none when it is transparent', () => {
  const [red, blue, faint] = [
    [255, 0, 0, 255],
    [0, 0, 255, 255],
    [0, 255, 0, 40],
  ];
  // In blocks of 2, the first has one solid pixel, red; the second has two of each and meets blue
  // first; the third is all faint. The seventh column fills no block.
  const rows = [
    [faint, red, blue, red, faint, faint, red],
    [faint, faint, red, blue, faint, faint, red],
  ];
  const data = new Uint8ClampedArray(rows.flat(2));
  expect(blockColours({ data, width: 7, height: 2 } as ImageData, 2)).toEqual([0xff0000, 0x0000ff, null]);
});

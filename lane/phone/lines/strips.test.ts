import { expect, test } from 'vitest';
import { STRIP_ROWS, stripsInput } from './strips.ts';

test('strips hold exact means, whichever way they run', () => {
  const [w, h] = [250, 90];
  const rgb = new Uint8Array(w * h * 3);
  for (let i = 0; i < w * h; i++) rgb.set([i % w, Math.floor(i / w), 9], i * 3);
  const L = 100;
  const columns = stripsInput({ rgb, w, h }, 'X', L);
  const value = (input: Float32Array, strip: number, channel: number, row: number, j: number) =>
    255 * input[((strip * 3 + channel) * STRIP_ROWS + row) * L + j];
  // Pixels 25 and 26 and half of 27
  expect(value(columns, 2, 0, 5, 10)).toBeCloseTo((25 + 26 + 27 / 2) / 2.5, 4);
  // The first strip is cut short by the picture's edge and reaches from 0 to 45.4: its rows are 2.8375 pixels high.
  expect(value(columns, 0, 1, 8, 50)).toBeCloseTo((0.3 * 22 + 23 + 24 + 0.5375 * 25) / 2.8375, 4);
  const turned = new Uint8Array(w * h * 3);
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++)
      turned.set(rgb.subarray((y * w + x) * 3, (y * w + x) * 3 + 3), (x * h + y) * 3);
  }
  expect(stripsInput({ rgb: turned, w: h, h: w }, 'Y', L)).toEqual(columns);
});

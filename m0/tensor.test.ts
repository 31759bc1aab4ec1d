/*
 * Checks both base64 directions, with Node's Buffer as the measure.
 */
import { expect, test } from 'vitest';
import { fromBase64, toBase64 } from './tensor.ts';

test.each([0, 1, 2, 3, 4, 5, 256])('%i bytes cross as text', (count) => {
  // 77 is odd, so 256 bytes take every value once.
  const bytes = Uint8Array.from({ length: count }, (_, i) => i * 77);
  expect(toBase64(bytes)).toBe(Buffer.from(bytes).toString('base64'));
  expect(fromBase64(toBase64(bytes))).toEqual(bytes);
});

/*
 * Checks the transform on inputs whose spectrum is known exactly.
 */
import { expect, test } from 'vitest';
import { fftInPlace } from './fft.ts';

// A wave turning the positive way must land in bin 5, unscaled at 64; with the opposite sign it
// would land in bin 59.
test('the transform finds a wave’s frequency and sign', () => {
  const re = Float64Array.from({ length: 64 }, (_, i) => Math.cos((2 * Math.PI * 5 * i) / 64));
  const im = Float64Array.from({ length: 64 }, (_, i) => Math.sin((2 * Math.PI * 5 * i) / 64));
  fftInPlace(re, im);
  re.forEach((value, i) => {
    expect(value, `bin ${i}`).toBeCloseTo(i === 5 ? 64 : 0, 10);
    expect(im[i]).toBeCloseTo(0, 10);
  });
  const impulse = [new Float64Array([1, 0, 0, 0]), new Float64Array(4)] as const;
  fftInPlace(...impulse);
  expect(impulse).toEqual([new Float64Array(4).fill(1), new Float64Array(4)]);
});

import { expect, test } from 'vitest';
import { emptyScore } from './watermark.ts';

test('an average cell of a watermarked chart is no blank', () => {
  const usual = { blank: 0.017, ink: 0.4758, white: 0.0953, pink: 0.2662 };
  expect(emptyScore(usual)).toBeCloseTo(0.0352, 4);
  expect(emptyScore({ ...usual, blank: 0.017 + 2 * 0.0665 })).toBeGreaterThan(0.5);
});

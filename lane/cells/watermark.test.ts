import { expect, test } from 'vitest';
import { emptyScore } from './watermark.ts';

test('an average cell of a watermarked chart is no blank', () => {
  expect(emptyScore(0.017, 0.4758, 0.0953, 0.2662)).toBeCloseTo(0.0352, 4);
  expect(emptyScore(0.017 + 2 * 0.0665, 0.4758, 0.0953, 0.2662)).toBeGreaterThan(0.5);
});

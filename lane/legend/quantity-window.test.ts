/*
 * Checks windows of rows against the legend's rows and their surroundings.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { mayHoldQuantities } from './quantity-window.ts';

test('quantities are read only near the legend’s own', () => {
  const ctx = testContext();
  expect(mayHoldQuantities(ctx, 133, 823)).toBe(true);
  // These rows reach 153 further each way, so 1036 to 1495 count.
  ctx.run.qtyRegion = { y0: 1189, y1: 1342, n: 5 };
  expect(mayHoldQuantities(ctx, 1100, 1150)).toBe(true);
  expect(mayHoldQuantities(ctx, 133, 823)).toBe(false);
});

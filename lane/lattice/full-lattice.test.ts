import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { rescueStrip } from './full-lattice.ts';
import { scanAxis } from './scan.ts';
import { paint, WHITE } from './testing.ts';

test('a pitch found right is not doubled with that of the other axis because one line is missing', () => {
  const isLine = (at: number) => at % 40 < 2;
  const image = paint(1600, 1600, (x, y) =>
    isLine(x) || (isLine(y) && Math.floor(y / 40) !== 15) ? [90, 90, 90] : WHITE,
  );
  const scans = { X: scanAxis(image, 'X'), Y: scanAxis(image, 'Y') };
  const { X, Y } = rescueStrip(testContext(), scans, { X: [80, 1], Y: [40, 1] });
  expect([X[0], Y[0]]).toEqual([40, 40]);
});

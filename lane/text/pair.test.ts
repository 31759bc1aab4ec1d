/*
 * Checks how codes are paired with quantities: by layout alone when no options are given, then
 * with declared totals that decide where a glued token is parted. Both tables compare quantities
 * only, leaving out confidence and boxes.
 */
import { expect, test } from 'vitest';
import { ppPairTokens, type Token } from './pair.ts';

const at = (text: string, x = 0, y = 0): Token => ({
  text,
  conf: 0.9,
  box: { x0: x, x1: x + 30, y0: y, y1: y + 12 },
});
const quantities = (pairs: ReturnType<typeof ppPairTokens>) =>
  pairs && Object.fromEntries(Object.entries(pairs).map(([code, { qty }]) => [code, qty]));

test.each<[string, Token[], object]>([
  ['on one token', [at('A16 x23'), at('H7(1,20)', 90), at('E18267', 180)], { A16: 23, H7: 120, E18: 267 }],
  ['below their codes', [at('A1'), at('B2', 60), at('x12', 0, 20), at('34', 60, 20)], { A1: 12, B2: 34 }],
  ['right of their codes', [at('A1'), at('12', 40), at('B2', 0, 40), at('34', 40, 40)], { A1: 12, B2: 34 }],
  ['left of their codes', [at('12'), at('A1', 40)], {}],
  ['with a point that parts no thousands', [at('A1'), at('1.2.3', 40)], {}],
])('quantities %s', (_, tokens, expected) => {
  expect(quantities(ppPairTokens(tokens))).toEqual(expected);
});

test.each([
  [500, { A1: 100, B2: 133, E18: 267 }],
  [8500, { A1: 100, B2: 133, E1: 8267 }],
  [600, null],
])('a code glued to its quantity is parted as %i beads in 3 colours want it', (total, expected) => {
  // The first two tokens fix 233 beads. E18267 adds 267 as E18 or 8267 as E1, which makes 500 or
  // 8500; 600 fits neither, so the answer is null.
  const tokens = [at('A1 x100'), at('B2 x133', 60), at('E18267', 120)];
  expect(quantities(ppPairTokens(tokens, { total, colors: 3 }))).toEqual(expected);
});

import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import { haveOwnColours } from './own-colours.ts';

const CODES = ['A4', 'B5', 'C8', 'D13', 'E4', 'F5', 'G8', 'H7'];
const BEADS = CODES.map((code) => MARD.get(code) as Rgb);

test.each<[string, Rgb[], boolean]>([
  ['by lamplight', BEADS.map(([red, green, blue]) => [0.8 * red + 30, 0.6 * green + 20, 0.3 * blue]), true],
  ['of another maker, whose codes mean other colours', [...BEADS.slice(3), ...BEADS.slice(0, 3)], false],
  ['drawn as white cells', BEADS.map(() => [250, 250, 248]), true],
  ['from a black-and-white printer', BEADS.map(([, green]) => [green, green, green]), true],
])('beads %s', (_, colours, expected) => {
  expect(haveOwnColours(CODES, colours)).toBe(expected);
});

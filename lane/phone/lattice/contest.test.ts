import { expect, test } from 'vitest';
import { testContext } from '../../core/testing.ts';
import { testRun } from '../testing.ts';
import { contest } from './contest.ts';

test('a measured lattice whose edges show no code at all is not taken, however good the key', async () => {
  const codes = new Set(['A1', 'A2', 'A3', 'A4', 'A5', 'A6']);
  const loc = { originX: 0, originY: 0, pitchX: 10, pitchY: 10, cols: 10, rows: 10 };
  const picture = { rgb: new Uint8Array(100 * 100 * 3).fill(255), w: 100, h: 100 };
  const run = testRun({ picture, loc, key: { ...testRun().key, codes, sum: 80 } });
  const measured = { ...loc, tag: 'LSD', mayShift: false };
  expect(await contest(testContext(), run, [measured])).toBeNull();
});

import { expect, test } from 'vitest';
import { testContext } from '../../core/testing.ts';
import { chooseRows } from './cut-strip.ts';

test.each([
  ['two rows', [14, 14], {}, 28],
  ['two rows with more colours than keys have', [18, 20], {}, 20],
  ['the same, when only whole keys are wanted', [18, 20], { LEG_BARPOOL: '1' }, 0],
  ['two rows, when only one is wanted', [14, 13], { LEG_BARSPLIT: '0' }, 14],
  ['a row of two', [2], {}, 0],
])('%s', (_, lengths, env, expected) => {
  const rows = lengths.map((length) => Array<number>(length).fill(length));
  expect(chooseRows(testContext(env), rows)).toHaveLength(expected);
});

/*
 * Four blocks in one row, of which only the first has a readable code, go through the composing of
 * entries and then the naming by colour.
 */
import { expect, test } from 'vitest';
import { MARD } from '../../colour/mard.ts';
import { composeEntries } from './entries.ts';
import { nameUnreadBlocks } from './unread-blocks.ts';
import type { Wording } from './wording.ts';

const block = (code: string, x0: number) => ({
  x0,
  x1: x0 + 49,
  y0: 0,
  y1: 14,
  colour: MARD.get(code) ?? ([0, 0, 0] as const),
});
const line = (text: string, on: Wording['on'], chances: Record<string, number> = {}): Wording => ({
  text,
  sure: 0.5,
  // A text that isn't listed has no chance at all.
  chanceOf: (other) => chances[other] ?? 0,
  on,
  x0: (on?.x0 ?? 0) + 4,
  x1: (on?.x0 ?? 0) + 40,
  y0: 3,
  y1: 11,
});

test('a block whose code can’t be read has the one code of the grid that its colour tells', () => {
  const blocks = [block('A4', 0), block('F5', 60), block('C8', 120), block('A4', 180)];
  // The empty line still yields an entry for C8, with null as its quantity.
  const wordings = [line('A4 (7)', blocks[0]), line('?5(9', blocks[1], { '(90)': 0.1 }), line('', blocks[2])];
  const counts = new Map([
    ['A4', 7],
    ['F5', 90],
    ['C8', 12],
  ]);
  // The second A4 block comes last, when all three codes are taken, so it gets no entry.
  const named = nameUnreadBlocks(composeEntries(wordings, blocks, counts), blocks, wordings, counts);
  expect(named.map(({ code, quantity }) => [code, quantity])).toEqual([
    ['F5', 90],
    ['C8', null],
  ]);
});

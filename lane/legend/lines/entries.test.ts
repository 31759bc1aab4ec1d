/*
 * Runs made-up lines of print, coloured blocks and grid counts through `composeEntries` and checks
 * the legend that comes out. Positions decide which block and quantity belong to a code, while
 * counts and block colours settle misread codes, doubtful quantities and repeated entries. The
 * cases share one row of three blocks and vary copies of it.
 */
import { expect, test } from 'vitest';
import { composeEntries } from './entries.ts';
import type { Wording } from './wording.ts';

/** Blocks of 60 × 30 pixels in a row, 80 apart, with their codes on them. */
const blocks = [0, 1, 2].map((i) => ({
  x0: i * 80,
  x1: i * 80 + 59,
  y0: 0,
  y1: 29,
  colour: [90, 90, 90] as const,
}));
const line = (text: string, x0: number, y0: number, on: Wording['on'] = null): Wording => ({
  text,
  sure: 1,
  // Any other text has no chance at all, so the grid's counts can't talk a line into another
  // reading unless a test replaces this function.
  chanceOf: (other) => Number(other === text),
  on,
  x0,
  x1: x0 + 25,
  y0,
  y1: y0 + 13,
});
const codes = ['A1', 'B2', 'C3'].map((code, i) => line(code, i * 80 + 17, 8, blocks[i]));
/**
 * H1 has no block or line among the shared ones; it serves the test of a code printed on bare
 * paper.
 */
const counts = new Map([
  ['A1', 5],
  ['B2', 6],
  ['C3', 7],
  ['H1', 8],
]);

// In the second case the codes are on no block, so each must find its own to the left: the block
// ends at 25 and the code starts at 32, well within twice the line's height.
test.each([
  ['on its block', 'under the block', blocks, codes, [17, 36]],
  [
    'beside its block',
    'under the code',
    blocks.map((block) => ({ ...block, x1: block.x0 + 25 })),
    codes.map((code) => ({ ...code, on: null, x0: code.x0 + 15, x1: code.x1 + 15, y0: 0, y1: 13 })),
    [32, 16],
  ],
])('a code %s gets the quantity %s', (_code, _quantity, own, names, [x, y]) => {
  const quantities = ['x5', 'x6', 'x7'].map((text, i) => line(text, i * 80 + x, y));
  // It stands in the third block's column but far below, and must not displace the 7 of C3.
  const pageNumber = line('12', 170, 90);
  const entries = composeEntries([...names, ...quantities, pageNumber], own, counts);
  expect(entries.map(({ code, quantity }) => [code, quantity])).toEqual([
    ['A1', 5],
    ['B2', 6],
    ['C3', 7],
  ]);
});

const narrow = blocks.map((block) => ({ ...block, x1: block.x0 + 30 }));
/**
 * Near-white boxes without a code are treated as paper, so their quantities are placed as if they
 * were on no block.
 */
const boxes = blocks.map((block) => ({ ...block, x0: block.x0 + 31, colour: [254, 255, 254] as const }));

// In the first case no code has a block, so being in the grid is enough to keep it. In the last
// one the first quantity lacks `of` and must be matched by its place.
test.each([
  [
    'on the block above its code',
    codes.map((code) => ({ ...code, on: null, y0: 36, y1: 49 })),
    blocks.map((block, i) => line(`${i + 5}`, i * 80 + 17, 8, block)),
  ],
  [
    'in a white box beside its code',
    narrow.map((block, i) => line(codes[i].text, i * 80 + 3, 8, block)),
    boxes.map((box, i) => line(`${i + 5}`, i * 80 + 33, 8, box)),
  ],
  [
    'under its block, where a second look found most others',
    codes,
    codes.map((of, i) => ({ ...line(`${i + 5}`, i * 80 + 17, 36), ...(i > 0 && { of }) })),
  ],
])('a quantity stands %s', (_, names, quantities) => {
  const entries = composeEntries([...names, ...quantities], [...blocks, ...boxes], counts);
  expect(entries.map(({ quantity }) => quantity)).toEqual([5, 6, 7]);
});

test('a code on paper belongs to a legend when it stands in its row and in the grid', () => {
  // The block before it ends at 219, 38 pixels away and too far to be taken for its own. H1 stays
  // because it is in the counts and level with the other codes.
  const pale = line('H1', 257, 8);
  const paperSize = line('A4 x1', 20, 120);
  const entries = composeEntries([...codes, pale, paperSize], blocks, counts);
  expect(entries.map(({ code }) => code)).toEqual(['A1', 'B2', 'C3', 'H1']);
});

test('the parts of a colour that has several entries add up, unless one of them says it all', () => {
  const found = (quantities: number[]) => {
    const entries = quantities.map((quantity, i) => line(`B2 (${quantity})`, i * 80 + 17, 8, blocks[i]));
    return composeEntries(entries, blocks, counts).map(({ code, quantity }) => [code, quantity]);
  };
  // The grid counts 6, and the sum 5 is nearer to it than 2 or 3 is. Below, 6 matches the count by
  // itself, so nothing is added.
  expect(found([2, 3])).toEqual([['B2', 5]]);
  expect(found([6, 3])).toEqual([['B2', 6]]);
});

test.each([
  ['seen twice at one place is one, and as sure as it was read', 'B2 (9)', 1],
  ['that one of two looks at a place missed counts, however sure that one was of the code', 'B2', 0.9],
])('a quantity %s', (_, surer, sure) => {
  const looks = [line(surer, 97, 8, blocks[1]), { ...line('B2 (9)', 97, 9, blocks[1]), sure: 0.9 }];
  // The count of 7 differs from the 9 that was read, so neither look wins by agreeing with the
  // grid.
  const [entry, ...others] = composeEntries(looks, blocks, new Map([['B2', 7]]));
  expect([entry.quantity, entry.quantitySure, others.length]).toEqual([9, sure, 0]);
});

test('a part whose code was misread still counts when its block has the colour of the others', () => {
  const brown = blocks.slice(0, 2).map((block) => ({ ...block, colour: [183, 113, 74] as const }));
  const parts = [line('G13 (2)', 17, 8, brown[0]), line('C13 (3)', 97, 8, brown[1])];
  // C13 isn't in the grid and shares its number with G13, whose colour the block has. Once it is
  // renamed, 2 and 3 add up to the count of 5.
  const [entry, ...others] = composeEntries(parts, brown, new Map([['G13', 5]]));
  expect([entry.code, entry.quantity, others.length]).toEqual(['G13', 5, 0]);
});

test.each([
  ['whose colour only one bead of the grid has, with the same number', 'C13', [183, 113, 74], 'G13'],
  ['that has its own bead’s colour, though the grid lacks it', 'C13', [1, 166, 209], 'C13'],
  ['that has no bead’s colour', 'C13', [90, 90, 90], 'C13'],
] as const)('a code %s', (_, read, colour, code) => {
  // G5 differs from C13 in both letter and number, so it is no candidate, whatever the block's
  // colour.
  const grid = new Map([...counts, ['G13', 4], ['G5', 2]]);
  const block = { ...blocks[2], x0: 240, x1: 299, colour };
  const entries = composeEntries([...codes, line(read, 257, 8, block)], [...blocks, block], grid);
  expect(entries.at(-1)?.code).toBe(code);
});

// A chance of 0.2 is enough against a reading of 1, since ten times it is 2; 0.01 gives only 0.1.
// The 4 is contained in 40, so it is kept but with no certainty.
test.each([
  ['the grid’s count, which it is as like', 'x49', { x40: 0.2 }, 40, 1],
  ['no number that it isn’t like', 'x49', { x40: 0.01 }, 49, 1],
  ['nothing surely when a digit was lost', 'x4', {}, 4, 0],
])('a doubtful quantity says %s', (_, text, chances: Record<string, number>, quantity, sure) => {
  const doubtful = { ...line(text, 17, 36), chanceOf: (other: string) => chances[other] ?? 0 };
  // The later pair replaces the shared count of 5 for A1.
  const [entry] = composeEntries([...codes, doubtful], blocks, new Map([...counts, ['A1', 40]]));
  expect([entry.quantity, entry.quantitySure]).toEqual([quantity, sure]);
});

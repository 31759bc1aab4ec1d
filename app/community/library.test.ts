/*
 * Checks the library's placing, choosing, ages and preview sizes on small inputs with results
 * worked out by hand.
 */
import { expect, test } from 'vitest';
import { ago } from './ago.ts';
import type { CommunityItem } from './item.ts';
import { chosenItems, layOut } from './list/waterfall.ts';
import { previewCell } from './publish/preview.ts';

/**
 * The cast lets a test name just the fields it needs; the others are absent, not undefined.
 */
const pattern = (id: string, more: Partial<CommunityItem> = {}) =>
  ({ id, imgUrl: 'x', ...more }) as CommunityItem;

// With width 112 and a gap of 12 a column is 50 wide, so `tall` ends at 2 × 50 + 63 = 163 and the
// next card there starts at 175.
test('each card goes below the shorter column, on a tie to the left', () => {
  const { cards, height } = layOut(
    [
      pattern('tall', { w: 10, h: 20 }),
      pattern('square', { size: 10 }),
      pattern('wide', { w: 20, h: 10 }),
      pattern('tie', { w: 100, h: 94 }),
      pattern('last', { size: 10 }),
    ],
    112,
  );
  expect(cards.map(({ item, column, top, bottom }) => [item.id, column, top, bottom])).toEqual([
    ['tall', 0, 0, 163],
    ['square', 1, 0, 113],
    ['wide', 1, 125, 213],
    ['tie', 0, 175, 285],
    ['last', 1, 225, 338],
  ]);
  // The last card ends at 338; the height still counts the gap of 12 below it.
  expect(height).toBe(350);
});

// Under `hot`, `a` and `d` both count as 0 and keep their given order.
test('blocked authors vanish from every theme and order; what has no time or fame comes last', () => {
  const items = [
    pattern('a', { theme: 'animal' }),
    pattern('b', { theme: 'text', ts: 5, hot: 1, authorKey: 'bad' }),
    pattern('c', { theme: 'text', ts: 3, hot: 9 }),
    pattern('d', { theme: 'animal', ts: 4 }),
  ];
  const ids = (theme: string, sort: 'rec' | 'new' | 'hot') =>
    chosenItems(items, theme, sort, ['bad'])
      .map(({ id }) => id)
      .join('');
  expect([ids('all', 'rec'), ids('all', 'new'), ids('all', 'hot'), ids('animal', 'new')]).toEqual([
    'acd',
    'dca',
    'cad',
    'da',
  ]);
});

test.each([
  [undefined, '—'],
  [-5_000, '刚刚'],
  [59_999, '刚刚'],
  [3_599_000, '59 分钟前'],
  [29.96 * 86_400_000, '29 天前'],
  [30 * 86_400_000, '1 个月前'],
])('%s ms ago is "%s"', (age, text) => {
  // An undefined age stays undefined instead of becoming NaN.
  expect(ago(age && Date.now() - age)).toBe(text);
});

test('previews are as large as their cells allow', () => {
  const sizes = [
    [40, 40],
    [100, 50],
    [400, 400],
  ].map(([w, h]) => [w * previewCell(w, h), h * previewCell(w, h)]);
  // 720 / 40 = 18 is held to 16, 720 / 100 gives 7, and 720 / 400 gives 1, raised to 2.
  expect(sizes).toEqual([
    [640, 640],
    [700, 350],
    [800, 800],
  ]);
});

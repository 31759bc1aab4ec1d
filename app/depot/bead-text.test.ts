/*
 * Checks how pasted text turns into bead amounts and unmatched codes, and how codes are sorted.
 */
import { expect, test } from 'vitest';
import { parseBeadText } from './bead-text.ts';
import { naturalCodeCompare } from './beads.ts';

// Grams become beads by brand, so 10 g of mard at 2.8 make 28. Unknown codes are listed before
// those without an amount: in the last row BCD12 comes ahead of A10.
test.each([
  ['A1 10g B9 20g', 'mard-A1 28, mard-B9 56', ''],
  ['A1 B9 各10g', 'mard-A1 28, mard-B9 28', ''],
  ['各 A1 B9 10克', 'mard-A1 28, mard-B9 28', ''],
  ['A1 1000粒，B9 5颗 A1 1', 'mard-A1 1001, mard-B9 5', ''],
  ['A1 2.5', 'mard-A1 3', ''],
  ['A1 200 G5 100', 'mard-A1 200, mard-G5 100', ''],
  ['A1 0.4', '', ''],
  ['P01 10g', 'perler-P01 27', ''],
  ['a1 10', '', 'a1'],
  ['10g A1', '', 'A1'],
  ['A1 B9 10g', 'mard-B9 28', 'A1'],
  ['A10g ABCD12 4', '', 'BCD12 A10'],
])('%s', (text, amounts, unmatched) => {
  const parsed = parseBeadText(text);
  expect(parsed.items.map(({ id, qty }) => `${id} ${qty}`).join(', ')).toBe(amounts);
  expect(parsed.unmatched.join(' ')).toBe(unmatched);
});

test('codes are ordered as people count them', () => {
  expect(['ZG1', 'A10', 'Y5', 'A2', 'B1', 'A', 'A1'].sort(naturalCodeCompare).join(' ')).toBe(
    'A A1 A2 A10 B1 Y5 ZG1',
  );
});

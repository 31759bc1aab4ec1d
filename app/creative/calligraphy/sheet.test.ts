/*
 * Checks of the sheet layout alone, without a canvas: how many characters fit, and where each cell
 * stands for both directions and with blank cells.
 */
import { expect, test } from 'vitest';
import { layOutSheet } from './sheet.ts';

const write = (text: string, dir: 'h' | 'v', ltr: 'ltr' | 'rtl', perLine: number, withBlanks = false) =>
  layOutSheet({ text, dir, ltr }, { perLine, withBlanks });

// With 8 a line a cell is 1180 / 8 = 147.5 wide. The 620 across hold four such lines, so 32
// characters, or two lines each with its blank one, so 16.
test.each([
  [4, 8, 4],
  [8, 32, 16],
  [12, 72, 36],
])('%i a line: %i characters find room, %i with blank cells', (perLine, plain, withBlanks) => {
  const text = '字'.repeat(84);
  for (const dir of ['h', 'v'] as const) {
    expect(write(text, dir, 'ltr', perLine).cells).toHaveLength(plain);
    expect(write(text, dir, 'ltr', perLine, true).cells).toHaveLength(2 * withBlanks);
  }
});

test('characters go their way, each blank cell beside its own', () => {
  const columnsAndRows = (sheet: ReturnType<typeof write>) =>
    sheet.cells.map(({ x, y, character }) => [
      character,
      Math.round((x - 50) / sheet.side),
      Math.round((y - 50) / sheet.side),
    ]);
  expect(columnsAndRows(write('永 和\n九年𠀀', 'h', 'rtl', 4))).toEqual([
    ['永', 3, 0],
    ['和', 2, 0],
    ['九', 1, 0],
    ['年', 0, 0],
    ['𠀀', 3, 1],
  ]);
  // The ninth character begins the second column. With blanks that is column 2, and its empty cell
  // stands in column 3.
  const columns = write('一二三四五六七八九', 'v', 'ltr', 8, true);
  expect(columnsAndRows(columns).slice(-2)).toEqual([
    ['九', 2, 0],
    [null, 3, 0],
  ]);
  const fromRight = write('永', 'v', 'rtl', 8, true);
  expect(fromRight.cells.map(({ x }) => x)).toEqual([670 - fromRight.side, 670 - 2 * fromRight.side]);
});

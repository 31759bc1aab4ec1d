/*
 * Checks the geometry of the helper grids by recording the calls made on a fake context, so that
 * no real canvas is needed.
 */
import { expect, test } from 'vitest';
import { type GridSheet, paintHelperGrid, sheetHeight } from './grid-sheet.ts';

/** Where lines begin and squares lie. */
function paint(sheet: Partial<GridSheet>) {
  const lines: number[][] = [];
  const squares: number[][] = [];
  const context = {
    beginPath() {},
    stroke() {},
    lineTo() {},
    moveTo: (...point: number[]) => lines.push(point),
    strokeRect: (...square: number[]) => squares.push(square),
  };
  const whole = { type: 'mi', columns: 8, rows: 6, lineScale: 1, colour: '#cc0000', ...sheet } as GridSheet;
  paintHelperGrid(context as unknown as CanvasRenderingContext2D, whole, 3);
  return { lines, squares, height: sheetHeight(whole) };
}

test('squares fill the width, lines the sheet', () => {
  const mi = paint({});
  // Eight columns share 1120 pixels, 140 each; six rows and two margins of 60 make 960. Each
  // square has four inner lines.
  expect([mi.height, mi.squares.length, mi.lines.length]).toEqual([960, 48, 4 * 48]);
  expect([mi.squares[0], mi.squares[47]]).toEqual([
    [60, 60, 140, 140],
    [1040, 760, 140, 140],
  ]);
  expect(paint({ type: 'kou', columns: 3 }).height).toBe(2360);
  const across = paint({ type: 'hline', columns: 20 }).lines.map(([, y]) => y);
  // Twenty lines leave 19 gaps in the 1634 pixels between the margins, so they lie 86 apart.
  expect([across.length, across[0], across[1], across[19]]).toEqual([20, 60, 146, 1694]);
  const down = paint({ type: 'vline', columns: 6 }).lines.map(([x]) => x);
  // Six lines leave five gaps of 224.
  expect(down).toEqual([60, 284, 508, 732, 956, 1180]);
});

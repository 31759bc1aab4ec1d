/*
 * Works the editing tools with strokes and presses on a 16 × 16 pattern and reads the outcome from
 * the colour list. The tests share one app and depend on their order, as each goes on with the
 * beads and undo steps that the one before left. The photo has four blocks of 8 × 8 cells, two
 * white, one black and one red, hence T1 128, H7 64 and A14 64.
 */
import { beforeAll, expect, test } from 'vitest';
import { chooseFile, drag, drawnPicture, eventually, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('tools');
const { find, press, load, openPhoto } = inPage(app);
/** Bead codes with their counts, as the list shows them. */
const colours = () =>
  [...app.document.querySelectorAll('#colorList .colour')].map(
    (row) =>
      `${row.querySelector('b')?.textContent} ${Number.parseInt(row.lastElementChild?.textContent ?? '', 10)}`,
  );

/** The middle of a cell of the 16 × 16 pattern, which lies in the middle of its frame. */
function cell(x: number, y: number): [number, number] {
  const { left, top, width, height } = find('#pixelCanvas').getBoundingClientRect();
  // The frame can be longer one way than the pattern, so the shorter side gives the cell size and
  // positions are counted from the centre. Cell 0 has its middle 7.5 cells before the centre, cell
  // 15 as far behind it.
  const side = Math.min(width, height) / 16;
  return [left + width / 2 + (x - 7.5) * side, top + height / 2 + (y - 7.5) * side];
}

beforeAll(async () => {
  find<HTMLSelectElement>('#sizeSelect').value = '16';
  await openPhoto(['ww', 'kr']);
});

test('a brush whose colour was never chosen changes nothing', async () => {
  press('#replacePixelBtn');
  // Cancelling leaves the brush active but without a colour, and useToolOn then paints nothing.
  press('#colorPickerCancel');
  await drag(cell(0, 0), cell(15, 0));
  expect(colours()).toEqual(['T1 128', 'H7 64', 'A14 64']);
});

test('a finger paints without gaps in the colour it picked up, and undo takes back whole strokes', async () => {
  press('#eyedropperBtn');
  // The stroke starts on black, picks it and paints on with the brush. It turns 8 white cells in
  // column 0 and 15 more in the top row black: 128 − 23 = 105 and 64 + 23 = 87.
  await drag(cell(0, 15), cell(0, 0), cell(15, 0));
  expect(colours()).toEqual(['T1 105', 'H7 87', 'A14 64']);
  press('#eraserBtn');
  // Erases the 8 red cells at the right of the bottom row, so 64 becomes 56.
  await drag(cell(15, 15), cell(8, 15));
  expect(colours()).toEqual(['T1 105', 'H7 87', 'A14 56']);
  press('#replacePixelBtn');
  await drag(cell(15, 15), cell(8, 15)); // empty slots stay empty
  expect(colours()).toEqual(['T1 105', 'H7 87', 'A14 56']);
  // As many presses as this test made strokes. The counts of the opened photo come back, so a
  // press takes back more than a single cell.
  for (let step = 0; step < 3; step++) press('#retainBtn');
  expect(colours()).toEqual(['T1 128', 'H7 64', 'A14 64']);
});

/** A part of the row of a bead code. */
function inRow(code: string, part: string): HTMLElement | null | undefined {
  // Takes the first row whose text contains the code. The result is undefined without such a row
  // and null when the row lacks the part.
  const rows = [...app.document.querySelectorAll('#colorList .row')];
  return rows.find((row) => row.textContent?.includes(code))?.querySelector<HTMLElement>(part);
}
const pressIn = (code: string, button: string) => inRow(code, button)?.click();

test('a colour is replaced or merged away, and its highlight goes with it', () => {
  pressIn('H7', '.colour');
  expect(find('#statSelected').textContent).toBe('64');
  pressIn('H7', '[title=替换为指定颜色]');
  const swatches = [...app.document.querySelectorAll<HTMLElement>('#colorPickerGrid .swatch')];
  const codes = swatches.map((swatch) => swatch.textContent?.trim());
  // The picker doesn't offer the colour that is being replaced.
  expect(codes).not.toContain('H7');
  swatches[codes.indexOf('B2')].click();
  expect(colours()).toEqual(['T1 128', 'A14 64', 'B2 64']);
  expect(find('#statSelected').textContent).toBe('—');

  press('#mergeLessBtn');
  find<HTMLInputElement>('#mergeThresholdInput').value = '100';
  press('#mergeDialogConfirm');
  expect(colours()).toEqual(['T1 256']);
  // Merging A14 and B2 into T1 takes two presses to undo. B2 is still listed afterwards, so the
  // earlier replacement of H7 isn't touched.
  press('#retainBtn');
  press('#retainBtn');
  expect(colours()).toEqual(['T1 128', 'A14 64', 'B2 64']);
});

test('fifty changes can be undone, also over a conversion, and none of them in the next picture', async () => {
  // Fingers are slower: the list takes two quick presses for one.
  const { mergeColour } = await load<typeof import('../canvas/recolour.ts')>('/app/canvas/recolour.ts');
  // The first soft part of a row is the upper-case hex value, by which mergeColour is told the
  // colour.
  const merge = (code: string) => mergeColour(inRow(code, '.soft')?.textContent ?? '');
  // These 51 calls are one step more than is kept. The oldest, the merge of B2, drops out, so even
  // 60 presses end at T1 128 + 64 = 192 and B2 doesn't return.
  for (const code of ['B2', 'A14', ...Array(49).fill('T1')]) merge(code);
  expect(colours()).toEqual(['T1 256']);
  for (let step = 0; step < 60; step++) press('#retainBtn');
  expect(colours()).toEqual(['T1 192', 'A14 64']);

  merge('A14');
  find('#sizeSelect').dispatchEvent(new Event('change'));
  await eventually(() => expect(colours()).toEqual(['T1 128', 'H7 64', 'A14 64']));
  // The first press takes back the conversion, the second the merge of A14 before it.
  press('#retainBtn');
  expect(colours()).toEqual(['T1 256']);
  press('#retainBtn');
  expect(colours()).toEqual(['T1 192', 'A14 64']);

  await openPhoto(['wr', 'kr']);
  const opened = colours();
  press('#retainBtn');
  expect(colours()).toEqual(opened);
});

test('a pixel picture is read block by block and shows what is edited', async () => {
  // Even rows alternate black and red, odd rows white and black: black gets 8 beads in each of 16
  // rows, red and white 8 in each of 8 rows.
  const rows = Array.from({ length: 16 }, (_, y) => (y % 2 ? 'wk' : 'kr').repeat(8));
  const picture = await drawnPicture(rows, 5);
  chooseFile(find('#pixelFileInput'), picture);
  await eventually(() => expect(colours()).toEqual(['H7 128', 'A14 64', 'T1 64']));
  expect(getComputedStyle(find('#basicSettings')).display).toBe('none');
  const canvas = find<HTMLCanvasElement>('#pixelCanvas');
  // 16 blocks of 5 pixels each.
  expect([canvas.width, canvas.height]).toEqual([80, 80]);

  press('#eraserBtn');
  await eventually(() => expect(find('#loadingOverlay').className).not.toContain('active'));
  await drag(cell(0, 0), cell(1, 0));
  expect(colours()).toEqual(['H7 127', 'T1 64', 'A14 63']);
  // Pixel 7, 2 is the middle of the second cell, which has just been erased and shows white.
  expect([...(canvas.getContext('2d')?.getImageData(7, 2, 1, 1).data ?? [])]).toEqual([255, 255, 255, 255]);
});

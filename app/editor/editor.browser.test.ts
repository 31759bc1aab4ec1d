/*
 * Drives the editor page in a real browser, from choosing a photo to reading single canvas pixels.
 * The tests share one opened app and depend on their order: the pattern that the first one leaves
 * is what the other two expect to find unchanged.
 */
import { expect, test, vi } from 'vitest';
import { chooseFile, drawnPicture, eventually, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('editor');
const { find, openPhoto } = inPage(app);
const text = (selector: string) => find(selector).textContent;
/**
 * Red, green and blue of one canvas pixel, without alpha. A missing context gives an empty array,
 * which fails the comparison.
 */
const colourAt = (x: number, y: number) =>
  [...(find<HTMLCanvasElement>('#pixelCanvas').getContext('2d')?.getImageData(x, y, 1, 1).data ?? [])].slice(
    0,
    3,
  );

test('a photo becomes a pattern that can be highlighted and converted again', async () => {
  expect(getComputedStyle(find('.header')).display).toBe('none');
  await openPhoto(['wwwk', 'rrrw']);

  expect(getComputedStyle(find('.header')).display).not.toBe('none');
  // The 4 × 2 blocks of the photo become 32 × 16 cells, so each block covers 8 × 8 cells and the
  // whole pattern has 512 beads.
  expect([text('#statTotal'), text('#statColors'), text('#statSize')]).toEqual(['512', '3', '32×16 (14px)']);
  // With cells of 14 pixels this is the middle of column 28 in the top row, inside the black block
  // of columns 24 to 31.
  expect(colourAt(7 + 14 * 28, 7)).toEqual([0, 0, 0]);

  const rows = () => [...app.document.querySelectorAll<HTMLElement>('#colorList .colour')];
  expect(rows().map((row) => row.querySelector('b')?.textContent)).toEqual(['T1', expect.any(String), 'H7']);
  rows()[2].click();
  // Black is a single block, hence 8 × 8 = 64 beads. The white cell in the corner isn't H7 and is
  // dimmed.
  expect(text('#statSelected')).toBe('64');
  expect(colourAt(7, 7)).toEqual([0x4e, 0x4e, 0x4e]);

  find<HTMLSelectElement>('#sizeSelect').value = '48';
  find('#sizeSelect').dispatchEvent(new Event('change'));
  await eventually(() => expect(text('#statSize')).toBe('48×24 (12px)'));
  // The highlight outlives the conversion; 6 is now the middle of the first cell, which is 12
  // pixels wide.
  expect(colourAt(6, 6)).toEqual([0x4e, 0x4e, 0x4e]);
  find('#clearHighlight').click();
  expect(colourAt(6, 6)).toEqual([255, 255, 255]);

  find<HTMLSelectElement>('#paletteSelect').value = '24';
  find('#paletteSelect').dispatchEvent(new Event('change'));
  // The overlay is put up while the change event is handled, so this wait can't end before the
  // conversion has begun.
  await eventually(() => expect(find('#loadingOverlay').className).not.toContain('active'));
  expect(rows().map((row) => row.querySelector('b')?.textContent)).toContain('F5');
});

test('a damaged picture is named at once and leaves the pattern as it was', async () => {
  const alert = vi.spyOn(app, 'alert').mockImplementation(() => {});
  const before = text('#statSize');
  chooseFile(find('#fileInput'), new File(['no picture'], 'broken.png', { type: 'image/png' }));
  await eventually(() => expect(alert).toHaveBeenCalledWith('图片加载失败，请换一张试试'));
  expect(find('#loadingOverlay').className).not.toContain('active');
  expect(text('#statSize')).toBe(before);
});

test('the back key leaves a picture that still loads, and the pattern as it was', async () => {
  const before = text('#statSize');
  chooseFile(find('#fileInput'), await drawnPicture(['r'], 64));
  expect(find('#loadingOverlay').className).toContain('active');
  app.__appHandleBack?.();
  expect(find('#loadingOverlay').className).not.toContain('active');
  await new Promise((resolve) => setTimeout(resolve, 500)); // it would have come up by then
  expect(text('#statSize')).toBe(before);
});

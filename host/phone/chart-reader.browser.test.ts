/*
 * Checks what chart-reader.ts and readable-picture.ts make of pictures in awkward formats. One
 * test follows a WebP through a whole reading by watching the page's fetch, the other converts a
 * JPEG directly; both expect a PNG.
 */
import { expect, test, vi } from 'vitest';
import { readChart } from './chart-reader.ts';
import { readable } from './readable-picture.ts';

test('a WebP chart on clear ground reaches the engine as a PNG on white', async () => {
  const canvas = new OffscreenCanvas(2, 1);
  // Only the left pixel is painted, in the canvas's default black. The right one stays clear and
  // shows what becomes of transparency.
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1);
  const address = URL.createObjectURL(await canvas.convertToBlob({ type: 'image/webp' }));
  const fetched = vi.spyOn(window, 'fetch');
  await readChart(address, () => {});
  // The first request fetches the picture from its own address; the second one carries it to the
  // engine as its body.
  const sent = fetched.mock.calls[1][1]?.body as Blob;
  expect(sent.type).toBe('image/png');
  const context = new OffscreenCanvas(2, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(await createImageBitmap(sent), 0, 0);
  // Four bytes a pixel: black stays black, and the clear pixel has become opaque white.
  expect([...context.getImageData(0, 0, 2, 1).data]).toEqual([0, 0, 0, 255, 255, 255, 255, 255]);
});

test('so does a JPEG in a printer’s colours', async () => {
  const red = `data:image/jpeg;base64,/9j/7gAOQWRvYmUAZAAAAAAC/9sAQwAQCwwODAoQDg0OEhEQExgoGhgWFhgxIyUdKDozPTw5Mzg3QEhcTkBEV0U3OFBtUVdfYmdoZz5NcXlwZHhcZWdj/9sAQwEREhIYFRgvGhovY0I4QmNjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2Nj/8AAFAgACAAIBAEiAAIRAQMRAQQiAP/EABYAAQEBAAAAAAAAAAAAAAAAAAAFB//EABQQAQAAAAAAAAAAAAAAAAAAAAD/xAAVAQEBAAAAAAAAAAAAAAAAAAAFBv/EABQRAQAAAAAAAAAAAAAAAAAAAAD/2gAOBAEAAhEDEQQAAD8AtAFEG0AB/9k=`;
  const sent = await readable(await (await fetch(red)).blob());
  expect(sent.type).toBe('image/png');
});

/*
 * Runs the whole recognizer on drawn colour lists and compares its legend with what the generator
 * says it printed. The first test takes lists as they are drawn; the second hides one quantity and
 * expects a count of one together with a note of the code.
 */
import { expect, test } from 'vitest';
import { css } from '../../../training/charts/colours.ts';
import { colourLists } from '../../../training/charts/legend-charts.ts';
import { canvasOf, pixelsOf } from '../../../training/charts/pixels.ts';
import { testContext } from '../../core/testing.ts';
import { recognize } from '../../driver/run.ts';
import type { PixelImage } from '../../image/types.ts';
import { nodeHost } from '../../node/host.ts';
import type { ReadChart } from '../../result.ts';

/**
 * The decoders ignore their input and return the picture, so empty bytes will do.
 */
function read(picture: PixelImage): Promise<ReadChart> {
  const decode = () => picture;
  const decoders = { png: decode, jpeg: decode, libvips: async () => null };
  return recognize(testContext({}, { ...nodeHost, decoders }), new Uint8Array()) as Promise<ReadChart>;
}

test('a picture of nothing but a colour list is answered with that list, white beads and all', async () => {
  for (const { picture, truth } of colourLists('clean', 4, 1)) {
    const printed = truth.legend.map(({ code, count }) => [code, count] as const);
    const { legend, legendUnverified, ...answer } = await read(picture);
    expect(legendUnverified).toBeUndefined();
    expect(answer).toMatchObject({
      route: 'strip',
      cols: 0,
      grid: [],
      legendTrimmed: false,
      lowConfidence: false,
    });
    // Comparing entries instead of objects checks the order of the codes too.
    expect(Object.entries(legend ?? {})).toEqual(printed);
  }
});

test('quantities that can’t be read count as one, and are named', async () => {
  const [{ picture, truth }] = colourLists('clean', 1, 1);
  const { code, colour, box, glyphs } = truth.legend[1];
  const covered = canvasOf(picture).getContext('2d');
  // The cover starts behind the code and has the badge's own colour, so the badge and its code
  // remain while the quantity vanishes.
  const codeEnd = glyphs[glyphs.length - 1] + 2;
  covered.fillStyle = css(colour);
  covered.fillRect(codeEnd, box.y + 4, box.x + box.w - codeEnd - 8, box.h - 8);
  const { legend, legendUnverified } = await read(pixelsOf(covered));
  expect([legend?.[code], legendUnverified]).toEqual([1, [code]]);
});

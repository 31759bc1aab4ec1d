import { expect, test } from 'vitest';
import { colourLists } from '../../../training/charts/legend-charts.ts';
import { testContext } from '../../core/testing.ts';
import type { ReadChart } from '../../driver/result.ts';
import { recognize } from '../../driver/run.ts';
import type { PixelImage } from '../../image/types.ts';
import { nodeHost } from '../../node/host.ts';

function read(picture: PixelImage): Promise<ReadChart> {
  const decode = () => picture;
  const decoders = { png: decode, jpeg: decode, libvips: async () => null };
  return recognize(testContext({}, { ...nodeHost, decoders }), new Uint8Array()) as Promise<ReadChart>;
}

test('a picture of nothing but a colour list is answered with that list, white beads and all', async () => {
  for (const { picture, truth } of colourLists('clean', 4, 1)) {
    const printed = truth.legend.map(({ code, count }) => [code, count] as const);
    const { route, cols, grid, legend, legendUnverified } = await read(picture);
    expect({ route, cols, grid, legendUnverified }).toEqual({ route: 'strip', cols: 0, grid: [] });
    expect(Object.entries(legend ?? {})).toEqual(printed);
  }
});

test('quantities that can’t be read count as one, and are named', async () => {
  const [{ picture, truth }] = colourLists('clean', 1, 1);
  const { code, box } = truth.legend[1];
  // Something covers the quantity.
  const { rgb, w } = picture;
  const ground = rgb.slice(
    3 * (w * (Math.round(box.y) + 5) + Math.round(box.x + box.w / 2)),
    3 * (w * (Math.round(box.y) + 5) + Math.round(box.x + box.w / 2)) + 3,
  );
  for (let y = Math.round(box.y) + 4; y < box.y + box.h - 4; y++) {
    for (let x = Math.round(truth.legend[1].glyphs.at(-1) ?? 0) + 2; x < box.x + box.w - 8; x++)
      rgb.set(ground, 3 * (y * w + x));
  }
  const { legend, legendUnverified } = await read(picture);
  expect([legend?.[code], legendUnverified]).toEqual([1, [code]]);
});

import { expect, test } from 'vitest';
import { createContext } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import type { Box, Lattice } from '../../geometry/axis.ts';
import { cropped } from '../../image/cut.ts';
import { nodeHost } from '../../node/host.ts';
import { cutToPicture } from './own-picture.ts';
import { drawWithKey } from './testing.ts';

const photo = (x: number, y: number) => 90 + 0.1 * (x + y) + 30 * Math.sin(x / 5) * Math.sin(y / 7);

/** Cells that a page shows around a chart's picture on each side, and the picture around its chart. */
const AROUND = 5;

test.each([
  ['a dark picture on a white page', 30, 0.75, () => 255],
  ['a white one among photos', 255, 0.4, photo],
  ['a chart that fills its picture, among photos', 255, 0, photo],
])('%s ends where that does', async (_, light, margin, around) => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const { picture, lattice, cols, rows } = drawWithKey({ lines: null, paper: [light, light, light] });
  const { pitch, origin } = lattice.X;
  const room = Math.round(margin * pitch);
  const side = (count: number) => count * pitch + 2 * room;
  const own = cropped(picture, {
    x: origin - room,
    y: lattice.Y.origin - room,
    w: side(cols),
    h: side(rows),
  });

  const start = AROUND * pitch - room;
  const [w, h] = [cols, rows].map((count) => (count + 2 * AROUND) * pitch);
  const rgb = Uint8Array.from({ length: 3 * w * h }, (_, i) => {
    const pixel = Math.floor(i / 3);
    return around(pixel % w, Math.floor(pixel / w));
  });
  for (let y = 0; y < own.h; y++)
    rgb.set(own.rgb.subarray(3 * y * own.w, 3 * (y + 1) * own.w), 3 * ((start + y) * w + start));

  const axis = (count: number) => ({ pitch, origin: 0, count: count + 2 * AROUND });
  const page: Lattice = { X: axis(cols), Y: axis(rows) };
  const everything: Box = { X: [0, page.X.count - 1], Y: [0, page.Y.count - 1] };
  expect(await cutToPicture(cell, { rgb, w, h }, page, everything)).toEqual({
    X: [AROUND, AROUND + cols - 1],
    Y: [AROUND, AROUND + rows - 1],
  });
});

test('a chart’s own empty cells stay, also between bold lines and under a watermark', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const lines = {
    width: 1,
    colour: [150, 150, 150],
    boldEvery: 5,
    boldWidth: 3,
    boldColour: [40, 40, 40],
  } as const;
  const { picture, lattice, chart } = drawWithKey({
    ...{ border: 5, watermark: true, paper: [255, 255, 255] },
    lines: { ...lines, halfwayColour: null, framed: true },
  });
  expect(await cutToPicture(cell, picture, lattice, chart)).toEqual(chart);
});

test('a figure that is darker from a row on goes on there, though hardly any of its codes can be read', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const { picture, lattice, chart } = drawWithKey({ lines: null, codeSize: 0.25 });
  const darker = 3 * picture.w * (lattice.Y.origin + 9 * lattice.Y.pitch);
  const rgb = picture.rgb.map((level, i) => (i < darker ? level : 0.2 * level));
  expect(await cutToPicture(cell, { ...picture, rgb }, lattice, chart)).toEqual(chart);
});

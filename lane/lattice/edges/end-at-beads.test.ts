import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { createContext } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import type { Box, Lattice } from '../../geometry/axis.ts';
import { nodeHost } from '../../node/host.ts';
import { endAtBeads } from './end-at-beads.ts';
import { drawWithKey } from './testing.ts';

test.each([255, 26])(
  'a key beside a chart without lines and the paper around it are taken off, however narrow; beads stay: on paper as bright as %i',
  async (light) => {
    const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
    const { picture, lattice, chart, cols, rows } = drawWithKey({
      lines: null,
      paper: [light, light, light],
    });
    const withKey: Box = { X: [0, Math.min(lattice.X.count - 2, cols + 4)], Y: chart.Y };
    expect(withKey.X[1]).toBeGreaterThan(cols);
    expect(await endAtBeads(cell, picture, lattice, withKey)).toEqual(chart);
    expect(await endAtBeads(cell, picture, lattice, chart)).toEqual(chart);

    const narrow: Lattice = { X: { ...lattice.X, count: cols }, Y: { ...lattice.Y, count: rows + 1 } };
    expect(await endAtBeads(cell, picture, narrow, { ...chart, Y: [0, rows] })).toEqual(chart);
  },
);

const FAINT: Rgb = [246, 246, 246];
const FAINT_LINES = {
  width: 1,
  colour: FAINT,
  boldEvery: 0,
  boldWidth: 1,
  boldColour: FAINT,
  halfwayColour: null,
};

test.each([
  ['a sheet’s wide margin is taken off where the table begins', null, 120, 17],
  ['empty rows stay where the page goes on beyond them', null, 255, 22],
  ['but not where lines run between empty cells of the chart only', FAINT_LINES, 255, 17],
])('%s', async (_, lines, beyond, last) => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const look = { lines: lines && { ...lines, framed: false }, paper: [255, 255, 255] as Rgb };
  const { picture, lattice, chart, cols, rows } = drawWithKey(look);
  const { pitch, origin } = lattice.Y;
  const h = origin + (rows + 9) * pitch;
  const rgb = new Uint8Array(3 * picture.w * h).fill(beyond);
  rgb.fill(255, 0, 3 * picture.w * (origin + (rows + 6) * pitch)).set(picture.rgb);
  const page: Lattice = { X: { ...lattice.X, count: cols }, Y: { pitch, origin, count: rows + 9 } };
  const found = (isModelled: boolean) =>
    endAtBeads(cell, { rgb, w: picture.w, h }, page, { ...chart, Y: [0, rows + 4] }, isModelled);
  expect(await found(true)).toEqual({ ...chart, Y: [0, last] });
  expect(await found(false)).toEqual(chart);
});

test('empty outer cells stay where lines run between them, however faint', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const { picture, lattice, chart } = drawWithKey({
    border: 1,
    paper: [255, 255, 255],
    lines: { ...FAINT_LINES, framed: false },
  });
  expect(await endAtBeads(cell, picture, lattice, chart)).toEqual(chart);
});

test('a page’s bare paper is taken off where the chart’s own empty cells look different', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const { picture, lattice, chart, rows } = drawWithKey({
    lines: null,
    empty: 'white',
    paper: [236, 228, 212],
  });
  const { pitch, origin } = lattice.Y;
  const h = origin + (rows + 9) * pitch;
  const rgb = Uint8Array.from(
    { length: 3 * picture.w * h },
    (_, i) => picture.rgb[i] ?? [236, 228, 212][i % 3],
  );
  const page: Lattice = { X: lattice.X, Y: { pitch, origin, count: rows + 9 } };
  const found = await endAtBeads(cell, { rgb, w: picture.w, h }, page, { ...chart, Y: [0, rows + 4] });
  expect(found).toEqual(chart);
});

/*
 * Checks that readMeta saves what it can of damaged metadata, and that a pattern survives
 * plainMeta, JSON and readMeta.
 */
import { expect, test } from 'vitest';
import { plainMeta, readMeta } from './meta.ts';

const RED = { name: 'F5', hex: '#FF0000' };

test('what an older or broken version has saved is read as far as it goes', () => {
  const meta = readMeta({
    mode: 'perler',
    status: 5,
    pixelData: {
      gridW: 2,
      gridH: 2,
      pixelColors: [
        [RED, null],
        [{ hex: '#0F0' }, 7, RED],
      ],
    },
    lastFilterData: {
      w: 2,
      h: 1,
      validPositions: [null, [1, 0]],
      allPixels: [
        [9, 9, 9],
        [1, 2, 3],
      ],
    },
    progress: { blockW: 0.001, colorDone: { '#FF0000': true }, timerSec: 65.5 },
    shelf: 'of a newer version',
  });
  expect(meta).toMatchObject({ mode: 'perler', status: undefined, shelf: 'of a newer version' });
  // The short #0F0 becomes six digits and, having no name, serves as its own. The 7 is no bead,
  // and the third cell lies beyond gridW.
  const green = { name: '#00FF00', hex: '#00FF00' };
  expect(meta?.pixelData?.pixelColors).toEqual([
    [RED, null],
    [green, null],
  ]);
  expect([...(meta?.pixelData?.colorMap.values() ?? [])]).toEqual([
    { ...RED, count: 1 },
    { ...green, count: 1 },
  ]);
  // The first place is null, so its four bytes stay 0. The second, x 1 and y 0, starts at byte (0
  // * 2 + 1) * 4 = 4.
  expect([...(meta?.lastFilterData?.data ?? [])]).toEqual([0, 0, 0, 0, 1, 2, 3, 255]);
  expect(meta?.progress).toMatchObject({ blockW: 0, colorDone: {}, timerSec: 65.5 });
  expect([readMeta(null), readMeta('{')]).toEqual([null, null]);
});

test('a saved pattern keeps its colours in their order, under the names that they had', () => {
  // Blue leads here but red leads in the cells, so an order taken from the cells would show.
  const colorMap = new Map(['#0000FF', '#FF0000'].map((hex) => [hex, { hex, name: `${hex}!`, count: 1 }]));
  const pixelColors = [[RED, { name: 'B3', hex: '#0000FF' }]];
  const saved = plainMeta({ pixelData: { pixelColors, colorMap, cols: 2, rows: 1, cellSize: 14 } });
  const again = readMeta(JSON.parse(JSON.stringify(saved)));
  expect([...(again?.pixelData?.colorMap ?? [])]).toEqual([...colorMap]);
});

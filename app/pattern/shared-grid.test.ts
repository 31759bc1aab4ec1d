/*
 * Checks the way between patterns and the grids exchanged with the library: what is refused, what
 * is replaced, and what survives a round trip.
 */
import { expect, test } from 'vitest';
import { gridOfPattern, patternOfGrid } from './shared-grid.ts';

test('a shared grid needs all its parts and a sensible size', () => {
  const grid = {
    w: 2,
    h: 1,
    colorMap: { '#FF0000': { hex: '#FF0000', name: 'F5' }, '#00FF00': { hex: '#00FF00' } },
    pixelGrid: [['#FF0000', '#123456']],
  };
  // An entry without a name takes its key and stays at 0 when no cell uses it; a colour missing
  // from the map is named by its own text.
  expect(
    [...(patternOfGrid(grid)?.colorMap.values() ?? [])].map(({ name, count }) => `${name} ${count}`),
  ).toEqual(['F5 1', '#00FF00 0', '#123456 1']);
  // Short hex is widened; texts that aren't hex colours leave the cell empty.
  const hostile = ['#12F', 'red', 'var(--z, , url(http://elsewhere.example))'];
  expect(
    patternOfGrid({ ...grid, w: 3, pixelGrid: [hostile] })?.pixelColors[0].map((bead) => bead?.hex),
  ).toEqual(['#1122FF', undefined, undefined]);
  // A side must be at least 1, and the cells at most 1,000,000.
  expect(patternOfGrid({ ...grid, w: 0 })).toBeNull();
  expect(patternOfGrid({ ...grid, w: 1e6, h: 1e6 })).toBeNull();
  expect(patternOfGrid({ ...grid, colorMap: null })).toBeNull();
});

test('a pattern comes back from the library as it was', () => {
  const red = { name: 'F5', hex: '#E7002F' };
  const pattern = {
    pixelColors: [[red, null, red], [{ name: '', hex: '#123456' }]],
    colorMap: new Map(),
    cols: 3,
    rows: 2,
    cellSize: 14,
  };
  // Counts come from the beads, so the empty `colorMap` doesn't matter. The short second row is
  // filled up with empty cells.
  const grid = gridOfPattern(pattern);
  expect(grid.pixelGrid).toEqual([
    ['#E7002F', '', '#E7002F'],
    ['#123456', '', ''],
  ]);
  expect(grid.colorMap['#E7002F']).toEqual({ ...red, count: 2 });
  expect(patternOfGrid(grid)?.pixelColors).toEqual([
    [red, null, red],
    [{ name: '#123456', hex: '#123456' }, null, null],
  ]);
});

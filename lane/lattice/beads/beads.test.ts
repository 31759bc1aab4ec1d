import { expect, test } from 'vitest';
import { isMultiple } from '../../calibration/bead-rescue.ts';
import { tileSize, tileStarts } from './detect.ts';
import { type BeadHeat, filledRun, fitBeadLattice } from './fit.ts';

/** Beads of a chart whose first cell starts at 30, 21 of the picture; `isBead` says which cells have one. */
function heatOf(pitch: number, cols: number, rows: number, isBead: (column: number, row: number) => boolean) {
  const heat: BeadHeat = { values: new Float32Array(700 * 560), w: 700, h: 560 };
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < cols; column++) {
      if (!isBead(column, row)) continue;
      const x = (30 + (column + 0.5) * pitch) / 2;
      const y = (21 + (row + 0.5) * pitch) / 2;
      for (let hy = Math.floor(y) - 3; hy <= y + 4; hy++) {
        for (let hx = Math.floor(x) - 3; hx <= x + 4; hx++) {
          heat.values[hy * heat.w + hx] += Math.exp(-((hx - x) ** 2 + (hy - y) ** 2) / 1.2);
        }
      }
    }
  }
  return heat;
}

test('beads give their lattice to a fraction of a pixel, without the few marks below the chart', () => {
  const isHole = (column: number, row: number) => (column * 7 + row * 3) % 11 < 4;
  const heat = heatOf(10.37, 120, 96, (column, row) =>
    row < 92 ? !isHole(column, row) : row > 93 && column % 9 === 0,
  );
  const fit = fitBeadLattice(heat);
  expect(fit).toMatchObject({ cols: 120, rows: 92 });
  expect(fit?.pitchX).toBeCloseTo(10.37, 2);
  expect(fit?.originX).toBeCloseTo(30, 0);
  expect(fit?.originY).toBeCloseTo(21, 0);
  expect(fit?.conf).toBeGreaterThan(0.9);
  expect(fitBeadLattice({ ...heat, values: heat.values.map(() => 0.3) })).toBeNull();
});

test('a pitch holds from end to end of a chart with many small beads', () => {
  const fit = fitBeadLattice(heatOf(9.4, 144, 114, (column, row) => (column * 7 + row * 3) % 11 > 3));
  expect(fit).toMatchObject({ cols: 144, rows: 114 });
  expect(Math.abs((fit?.pitchX ?? 0) - 9.4) * 144).toBeLessThan(1);
});

test.each<[string, number[], [number, number]]>([
  ['a single gap is bridged', [1, 1, 0.2, 1, 1], [0, 4]],
  ['two empty lines part a chart, and the first half counts', [1, 1, 0.2, 0.2, 1, 1], [0, 1]],
  ['the longer part counts', [1, 0.2, 0.2, 1, 1], [3, 4]],
])('%s', (_, lines, [first, last]) => {
  expect(filledRun(lines, 1)).toEqual({ first, last });
});

test.each([
  [2000, 768, [0, 640, 1232]],
  [776, 768, [0, 8]],
  [704, 768, [0]],
  [4000, tileSize(0), [0]],
  [2000, tileSize(100), [0, 640, 1232]],
])('a side of %i pixels in tiles of %i', (length, tile, starts) => {
  expect(tileStarts(length, tile)).toEqual(starts);
});

test.each([
  [30, 20, true],
  [40, 20, true],
  [25, 20, false],
  [20, 20, false],
  [20, 80, false],
])('lines every %i pixels over beads every %i', (pitch, beads, isWrong) => {
  expect(isMultiple(pitch, beads)).toBe(isWrong);
});

/*
 * Checks how blocks are matched to the codes of a grid by colour. Every case paints a tiny image
 * with one row of cells per code, lets one grey block without a code compete for those rows, and
 * looks at which code is counted first. Bead and block differ in the red channel alone, so `off`
 * is their distance.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { countInGrid } from './grid-quantities.ts';

/** Counts one block in a grid of one-pixel cells: per code a row of beads, 100 brighter or darker by `off`. */
function count(beads: readonly { code: string; cells: number; off: number }[], declared: string[]) {
  const cols = 40;
  const rgb = new Uint8Array(cols * beads.length * 3);
  const codes = beads.flatMap(({ code, cells, off }, row) =>
    Array.from({ length: cols }, (_, x) => {
      // The whole row is painted, also where the cell has no code, so `cells` changes the count
      // but not the colour.
      rgb.set([100 + off, 100, 100], (row * cols + x) * 3);
      return x < cells ? code : null;
    }),
  );
  const loc = { originX: 0, originY: 0, pitchX: 1, pitchY: 1, cols, rows: beads.length };
  const colour: Rgb = [100, 100, 100];
  const blocks = [{ code: null, quantity: null, colour }];
  // Codes are declared by blocks that no bead looks like.
  const others = declared.map((code) => ({ code, quantity: 5, colour: [0, 255, 0] as const }));
  const read = Object.fromEntries(declared.map((code) => [code, 5]));
  return countInGrid([...blocks, ...others], read, { rgb, w: cols, h: beads.length }, loc, codes);
}

// A block matches up to a distance of 72, and others tie within 10 of the nearest: 28 ties with
// 20, 31 doesn't. Without a declared code, a tied one needs three times the beads, 30 against 10.
test.each([
  ['the nearest bead', { off: 20, cells: 10 }, { off: 31, cells: 9 }, true, 'A1'],
  ['a declared one about as near', { off: 20, cells: 10 }, { off: 28, cells: 9 }, true, 'B2'],
  ['a much more frequent one about as near', { off: 20, cells: 10 }, { off: 25, cells: 30 }, false, 'B2'],
  ['but not one hardly more frequent', { off: 20, cells: 10 }, { off: 25, cells: 29 }, false, 'A1'],
  ['none that is too far', { off: 73, cells: 10 }, { off: 90, cells: 10 }, false, undefined],
])('a block without a legible code is %s', (_, near, far, isDeclared, expected) => {
  const beads = [
    { code: 'A1', ...near },
    { code: 'B2', ...far },
  ];
  expect(count(beads, isDeclared ? ['B2'] : []).counted[0]).toBe(expected);
});

test('codes that the grid lacks leave the key', () => {
  // At 90, A1 is too far to be counted, so it keeps the 5 that was read.
  expect(count([{ code: 'A1', cells: 10, off: 90 }], ['A1', 'C3']).legend).toEqual({ A1: 5 });
});

import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import type { CellPatch } from '../image/types.ts';
import { nameBlackBeads } from './black-beads.ts';
import { createLogits, readMargin } from './logits.ts';
import { cellMedian } from './patch.ts';
import { emptyCell, inkedCell } from './testing.ts';

const BLACK: Rgb = [0, 0, 0];
const WHITE: Rgb = [255, 255, 255];
const GREY: Rgb = [50, 50, 50];

/** A black bead with print that can be seen. */
const printedBlack = () => {
  const cell = emptyCell(BLACK);
  for (let y = 10; y < 20; y++) cell.fill(255, (y * 32 + 12) * 3, (y * 32 + 18) * 3);
  return cell;
};

const roundedBlack = () => emptyCell(BLACK).map((value, i) => (i < 6 ? 145 : value));

test.each([
  ['black beads without visible print get their code', WHITE, emptyCell(BLACK), 'H7'],
  ['so do those with rounded corners', WHITE, roundedBlack(), 'H7'],
  ['where others show white print, black cells are no beads', WHITE, printedBlack(), null],
  ['on black paper they are empty', BLACK, emptyCell(BLACK), null],
  ['on a dark page whose empty cells aren’t black they are beads', GREY, emptyCell(BLACK), 'H7'],
])('%s', (_, paper, other, code) => {
  const empty = Array<CellPatch>(12).fill(emptyCell(paper));
  const cells = [emptyCell(BLACK), other, inkedCell(1), ...empty];
  const codes = [null, null, 'F5', ...empty.map(() => null)];
  const logits = createLogits(cells.length);
  nameBlackBeads({ cells, colours: cells.map(cellMedian), codes, logits }, paper);
  expect(codes).toEqual([code, code, 'F5', ...empty.map(() => null)]);
  expect(readMargin(logits, 0) > 8).toBe(code !== null);
});

test('beside the grid a black page is no bead', () => {
  const cells = [emptyCell(BLACK), emptyCell(BLACK), ...Array<CellPatch>(12).fill(emptyCell(WHITE))];
  const codes = cells.map(() => null);
  nameBlackBeads(
    { cells, colours: cells.map(cellMedian), codes, logits: null },
    BLACK,
    [...codes.keys()].slice(1),
  );
  expect(codes.slice(0, 3)).toEqual([null, 'H7', null]);
});

/*
 * Checks the guide's reckoning without a page: where a pattern lies on the board, how blocks and
 * beads are numbered, what a mirrored view does to marks, and how progress is saved and brought
 * back. Patterns are written as rows of letters and turned into a guide through the same session
 * calls in nearly every case, so the expected numbers can be read off the rows.
 */
import { expect, test } from 'vitest';
import { type AnchorPos, placeOnBoard } from '../pattern/beading.ts';
import type { Bead, PixelData } from '../pattern/types.ts';
import { activeBounds, blocksOf, countBeads, fitView, mirrorGeometry, rulerStep } from './board-geometry.ts';
import { formatTime } from './clock.ts';
import { finishColour, moveColour } from './flow.ts';
import { applyProgress, collectProgress, createGuide, createSession } from './session.ts';

const COLOURS: Record<string, Bead> = {
  A: { name: 'A1', hex: '#AA0000' },
  B: { name: 'B2', hex: '#00BB00' },
  C: { name: '', hex: '#0000CC' },
};

/** A guide on a pattern of one character a bead. */
function guideOn(...rows: string[]) {
  // A character without a colour, such as the dot, becomes an empty cell. The width is taken from
  // the first row, so all rows must be equally long.
  const pattern: PixelData = {
    pixelColors: rows.map((row) => [...row].map((letter) => COLOURS[letter] ?? null)),
    colorMap: new Map(),
    cols: rows[0].length,
    rows: rows.length,
    cellSize: 14,
  };
  return createGuide(createSession(pattern, {}));
}
const emptyGuide = (width: number, height: number) => guideOn(...Array(height).fill('.'.repeat(width)));

// In the middle, 104 − 50 pegs leave 27 on the left. A pattern wider than the board gets a
// negative place: half of 52 − 61 is −4.5, rounded down to −5.
test.each<[cols: number, rows: number, board: number, anchor: AnchorPos, place: number[]]>([
  [50, 40, 104, 'mid', [27, 32]],
  [50, 40, 104, 'tc', [27, 0]],
  [50, 40, 104, 'tr', [54, 0]],
  [50, 40, 104, 'tl', [0, 0]],
  [61, 52, 52, 'mid', [-5, 0]],
])('%i × %i on %i pegs lies at %s', (cols, rows, board, anchor, place) => {
  expect(placeOnBoard(cols, rows, board, anchor)).toEqual(place);
});

test('the board fits the screen with a little air, and rulers keep their labels apart', () => {
  const { scale, panX } = fitView(104, 390, 600);
  expect([scale.toFixed(2), panX.toFixed(1)]).toEqual(['3.53', '7.8']);
  // The step is the smallest of 1, 2, 5 and 10 that keeps labels at least the given pixels apart:
  // at 10 pixels a cell, 28 needs 5 cells, while 20 is met by 2.
  const steps = [3, 10, 25, 30].map((cell) => [rulerStep(cell, 28), rulerStep(cell, 20)]);
  expect(steps).toEqual([
    [10, 10],
    [5, 2],
    [2, 1],
    [1, 1],
  ]);
});

test('blocks are numbered in walking order and keep their marks in the mirror', () => {
  // Blocks of 26 cut 60 × 45 into three columns and two rows, the last ones being only 8 wide and
  // 19 high.
  const guide = emptyGuide(60, 45);
  expect(blocksOf(guide).order.slice(0, 4)).toEqual([
    { x0: 0, y0: 0, x1: 26, y1: 26 },
    { x0: 26, y0: 0, x1: 52, y1: 26 },
    { x0: 52, y0: 0, x1: 60, y1: 26 },
    { x0: 0, y0: 26, x1: 26, y1: 45 },
  ]);
  guide.block.done.add(0);
  guide.block.active = 5;
  mirrorGeometry(guide);
  // Mirroring swaps the places within each row of three: 0 becomes 2, and 5 becomes 3.
  expect([[...guide.block.done], guide.block.active]).toEqual([[2], 3]);
  mirrorGeometry(guide);
  expect([[...guide.block.done], guide.block.active]).toEqual([[0], 5]);
  guide.block.dir = 'right';
  expect([blocksOf(guide).order[0].x0, blocksOf(guide).order[5].x0]).toEqual([52, 0]);
});

// Mode 1 counts each colour along its row, going on after a gap: A A B A gives 1 2 1 3. Mode 2
// counts down the columns. Other colours than the current one get no number, and in a block the
// count starts at its edge.
test.each<[hex: string | null, block: boolean, mode: 1 | 2, numbers: string]>([
  [null, false, 1, '1213 11.2'],
  ['A', false, 1, '12.3 .1.2'],
  [null, false, 2, '1111 12.2'],
  [null, true, 1, '..11 ...1'],
])('beads are counted: current %s, in a block %s, mode %i', (letter, inBlock, mode, expected) => {
  const guide = guideOn('AABA', 'BA.A');
  Object.assign(guide, { countMode: mode, currentHex: letter && COLOURS[letter].hex });
  if (inBlock) Object.assign(guide.block, { on: true, width: 2, height: 2, active: 1 });
  const numbers = [[...'....'], [...'....']];
  countBeads(guide, { x0: 0, y0: 0, x1: 4, y1: 2 }, (x, y, number) => {
    numbers[y][x] = String(number);
  });
  expect(numbers.map((row) => row.join('')).join(' ')).toBe(expected);
});

test('a saved progress comes back on the same beads, also from a mirrored view', () => {
  const guide = guideOn('AAAB', 'AC..');
  expect(guide.list.map(({ name }) => name)).toEqual(['A1', 'B2', '#0000CC']);
  mirrorGeometry(guide);
  // The mirrored first row reads B A A A, so cell 1 is the A that lies in column 2 of the
  // unmirrored pattern. The last line of this test relies on that.
  guide.mark.set.add(1);
  guide.currentHex = COLOURS.A.hex;
  finishColour(guide);
  Object.assign(guide.block, { on: true, width: 2, active: 1 });
  guide.timer.seconds = 65.4;
  // The trip through text shows that the progress survives being stored as JSON, which a Set would
  // not.
  const progress = JSON.parse(JSON.stringify(collectProgress(guide)));
  expect(progress).toMatchObject({ mirrored: true, markedCells: { '1,0': 1 }, colorDone: { '#AA0000': 1 } });

  const again = guideOn('AAAB', 'AC..');
  applyProgress(again, progress);
  expect(again.hexGrid).toEqual(guide.hexGrid);
  expect(again.currentHex).toBe(COLOURS.B.hex);
  expect([...again.mark.set]).toEqual([1]);
  expect(activeBounds(again)).toEqual({ x0: 2, y0: 0, x1: 4, y1: 2 });
  // The clock comes back in whole seconds and stopped, so the time between saving and opening
  // isn't counted.
  expect(again.timer).toEqual({ seconds: 65, since: 0, running: false });
  mirrorGeometry(again);
  expect([...again.mark.set]).toEqual([2]);
});

test('the next colour is the first of the list that is not done, however the list was sorted', () => {
  const guide = guideOn('AAAB', 'ABC.');
  guide.currentHex = COLOURS.A.hex;
  // The two moves turn A, B, C into A, C, B and then C, A, B. After A the search starts at the top
  // again and finds C, not B, which follows A.
  moveColour(guide, 2, -1);
  moveColour(guide, 1, -1);
  finishColour(guide);
  expect(guide.currentHex).toBe(COLOURS.C.hex);
});

test('the clock counts minutes past the hour', () => {
  // 6005 seconds are 100 × 60 + 5: the minutes may grow to three digits.
  expect([425, 3725, 6005].map(formatTime)).toEqual(['07:05', '62:05', '100:05']);
});

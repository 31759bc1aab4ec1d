/*
 * Checks `judge` on charts of a single row, made up from counts of cells per kind. `verdict` gives
 * each kind a code or none, a patch of pixels and a strength for the model's logits, then passes
 * them on as one answer and run. Cells stand in the order in which the counts name their kinds, so
 * 98 read cells put the next one at index 98.
 */
import { expect, test } from 'vitest';
import { createLogits } from '../../lane/cells/logits.ts';
import { cellMedian } from '../../lane/cells/patch.ts';
import { emptyCell, inkedCell } from '../../lane/cells/testing.ts';
import type { RecognitionRun } from '../../lane/driver/state.ts';
import type { ReadChart } from '../../lane/result.ts';
import { judge } from './verdict.ts';

type Kind =
  | 'read'
  | 'beyond the photo'
  | 'guessed'
  | 'looks a little like a code'
  | 'no bead’s code'
  | 'missed'
  | 'taken for empty'
  | 'crossed out'
  | 'dots of a screen'
  | 'beside a bold line'
  | 'paper'
  | 'plain square';

/** A chart of one row of cells, as many of each kind as said. */
function verdict(
  counts: Partial<Record<Kind, number>>,
  { isSizeDoubted = false, isPhoto = 'beyond the photo' in counts } = {},
) {
  const kinds = Object.entries(counts).flatMap(([kind, count]) => Array<Kind>(count).fill(kind as Kind));
  const logits = createLogits(kinds.length);
  for (const [i, kind] of kinds.entries()) {
    // 0.2 stays under MIN_MARGIN, so the code is dropped as a guess; 1.2 passes there but pulls
    // the median below MIN_TYPICAL_MARGIN once such cells prevail.
    const margin = { guessed: 0.2, 'looks a little like a code': 1.2 }[kind as string] ?? 5;
    logits.letters[i * 16] = margin;
    logits.numbers[i * 100] = margin;
    // 0.95 exceeds SURELY_EMPTY, so only a colour far from the ground's, or print as strong as
    // that of read cells on a photo, keeps these from counting as bare.
    logits.emptiness[i] = kind === 'crossed out' || kind === 'taken for empty' ? 0.95 : 0;
  }
  const codes: Partial<Record<Kind, string>> = {
    read: 'A1',
    guessed: 'A1',
    'looks a little like a code': 'A1',
    'beyond the photo': 'A1',
    'no bead’s code': 'Q9',
  };
  const grid = kinds.map((kind) => codes[kind] ?? null);
  const cells = kinds.map((kind, i) => {
    if (kind === 'paper') return emptyCell();
    if (kind === 'plain square') return emptyCell().fill((i % 3) * 100);
    // The inner `i` counts values within the patch, not cells.
    if (kind === 'beside a bold line') return emptyCell().map((value, i) => (i % 96 < 18 ? 60 : value));
    if (kind !== 'crossed out' && kind !== 'dots of a screen') return inkedCell(i);
    // Keeps a fifth of the contrast: 50 becomes 210. Both kinds look alike and differ only in
    // their emptiness.
    return inkedCell(i, [250, 250, 250]).map((value) => 250 - (250 - value) / 5);
  });
  // Without pitches here, the comparison with SMALLEST_CELL is made on NaN and is false.
  const answer = { ok: true, cols: kinds.length, rows: 1, grid } as ReadChart;
  const loc = { originX: 0, originY: 0, pitchX: 1, pitchY: 1, cols: kinds.length, rows: 1 };
  // The photo ends where the first such cell begins: after 90 read cells w is 90, and the centre
  // at 90.5 lies outside. Kinds named later would be cut off, too.
  const beyond = kinds.indexOf('beyond the photo');
  const taken = isPhoto && {
    w: beyond < 0 ? kinds.length : beyond,
    h: 1,
    at: (x: number, y: number) => [x, y],
  };
  const grids = { cells, colours: cells.map(cellMedian), loc, logits, isSizeDoubted };
  const run = { grid: grids, picture: { taken: taken || null } } as unknown as RecognitionRun;
  return judge({ answer, run });
}

// Several rows sit at a limit. Two unread of 100 give 0.02, which isn't above MAX_UNREAD; 30
// exceed a quarter of 100, so no review is offered. One code among 100 cells is under MIN_READ and
// fails if an unread cell matches it, but passes on mere paper.
test.each<[Partial<Record<Kind, number>>, object]>([
  [
    { read: 50, paper: 30, 'crossed out': 20 },
    { unread: [], readFailed: false, canReviewPartial: false },
  ],
  [
    { read: 50, 'beside a bold line': 50 },
    { unread: [], readFailed: false },
  ],
  [
    { read: 98, missed: 1, guessed: 1 },
    { filled: 98, unread: [98, 99], unreadRatio: 0.02, readFailed: false },
  ],
  [
    { read: 97, missed: 3 },
    { unreadN: 3, readFailed: true, canReviewPartial: true },
  ],
  [
    { read: 10, 'taken for empty': 30, paper: 60 },
    { unreadN: 30, readFailed: true, canReviewPartial: false },
  ],
  [
    { read: 70, guessed: 30 },
    { unreadN: 30, readFailed: true, canReviewPartial: false },
  ],
  [
    { paper: 99, guessed: 1 },
    { ok: false, reason: '没有找到印有色号的格子' },
  ],
  [
    { paper: 98, read: 1, missed: 1 },
    { ok: false, reason: '没有找到印有色号的格子' },
  ],
  [{ paper: 99, read: 1 }, { readFailed: false }],
  [
    { 'plain square': 99, read: 1 },
    { ok: false, reason: '没有找到印有色号的格子' },
  ],
  [
    { 'looks a little like a code': 60, read: 40 },
    { ok: false, reason: '没有找到印有色号的格子' },
  ],
  [
    { read: 90, 'beyond the photo': 10 },
    { unreadN: 10, readFailed: true },
  ],
  [
    { paper: 10, read: 40, 'no bead’s code': 50 },
    { ok: false, reason: '没有找到印有色号的格子' },
  ],
])('%j', (counts, expected) => {
  expect(verdict(counts)).toMatchObject(expected);
});

test('a well-read chart of a doubtful size comes with a warning', () => {
  expect(verdict({ read: 50 }, { isSizeDoubted: true })).toMatchObject({
    readFailed: false,
    lowConfidence: true,
    sizeDoubted: true,
  });
});

test('what a photograph shows in all its empty cells is no unread print', () => {
  const counts = { read: 60, 'crossed out': 20, 'dots of a screen': 20 };
  // Only the dots count here, as the crossed cells are surely empty. On a photo those 20 crossed
  // cells show how strong marks in empty cells get, which clears the dots as well.
  expect(verdict(counts)).toMatchObject({ unreadN: 20 });
  expect(verdict(counts, { isPhoto: true })).toMatchObject({ unreadN: 0, readFailed: false });
  expect(verdict({ ...counts, missed: 5 }, { isPhoto: true })).toMatchObject({ unreadN: 5 });
  // These marks are as strong as the print of read cells, so `bareOnPhoto` takes none of the 35
  // for bare.
  const small = { read: 60, 'taken for empty': 35 };
  expect(verdict(small, { isPhoto: true })).toMatchObject({ unreadN: 35, readFailed: true });
  const faded = { read: 60, 'taken for empty': 15, guessed: 20 };
  expect(verdict(faded, { isPhoto: true })).toMatchObject({ readFailed: true });
});

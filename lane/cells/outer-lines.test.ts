import { expect, test } from 'vitest';
import { createLogits } from './logits.ts';
import { findForeignLines } from './outer-lines.ts';
import { emptyCell, inkedCell } from './testing.ts';

const NONE = { left: 0, right: 0, top: 0, bottom: 0 };

/** Mostly light grey, with darker squares. */
const checkedCell = (contrast: number) =>
  emptyCell().map((_, i) => ((i / 3) % 32 < 12 && i < 1536 ? 225 - contrast : 225));

const isPeg = (i: number) => Math.hypot(((i / 3) % 32) - 16, i / 96 - 16) < 4;

/**
 * 12 × 12 cells from text: "#" a bead, "1" a ruler's number, "x" a number that reads as a bead's code, but with
 * doubt, "0" one that surely reads as a code which no bead has, "n" numbers that count on and surely read as beads' codes,
 * "k" a bead's code on white, "." empty, "-" a ruler's band, ":" a checked ground, a little stronger for "%", "o" a peg, "7" a digit that was taken for one. Rows not given are full of beads.
 */
function linesOf(top: string[], inner = '#', doubtful = NONE) {
  const rows = [...top, ...Array(12 - top.length).fill(inner.repeat(12))];
  const kinds = [...rows.join('')];
  const cells = kinds.map((kind, i) => {
    if (kind === '.') return emptyCell();
    if (kind === 'o' || kind === '7') return emptyCell().map((value, i) => (isPeg(i) ? 180 : value));
    if (kind === '-') return emptyCell([225, 215, 210]);
    if (kind === ':' || kind === '%') return checkedCell(kind === ':' ? 30 : 42);
    return inkedCell(i, kind === '#' ? [200, 60, 60] : [250, 250, 250]);
  });
  const codes = kinds.map(
    (kind, i) => ({ '#': 'A1', x: 'A1', k: 'A1', 0: 'G0', n: `B${1 + (i % 9)}` })[kind] ?? null,
  );
  const logits = createLogits(kinds.length);
  for (const [i, kind] of kinds.entries())
    logits.letters[i * 16] = logits.numbers[i * 100] = kind === 'x' ? 1 : 5;
  for (const [i, kind] of kinds.entries()) logits.emptiness[i] = Number(kind === '7');
  return findForeignLines({ cells, codes, logits }, 12, doubtful);
}

test.each<[string, string[], object]>([
  ['a row of numbers is a ruler', ['111111111111'], { ...NONE, top: 1 }],
  ['so is one where some read like codes', ['x1111x11111x'], { ...NONE, top: 1 }],
  ['and one that numbers every fifth cell only', ['1...1....1..'], { ...NONE, top: 1 }],
  ['marks in one part of a row are none', ['......11111.'], NONE],
  ['an empty row belongs to the chart', ['............'], NONE],
  ['a row with a few beads belongs to the chart', ['....##......'], NONE],
  ['so does a row of pegs around beads', ['oooooooooooo'], NONE],
  ['what lies beyond numbers goes with them', ['............', '1...1....1..'], { ...NONE, top: 2 }],
  [
    'a band without numbers is a ruler’s, too',
    ['------------', ...Array(6).fill('####....####')],
    { ...NONE, top: 1 },
  ],
  ['numbers behind a bead stay', ['....#.......', '111111111111'], NONE],
])('%s', (_, top, expected) => {
  expect(linesOf(top)).toEqual(expected);
});

test('an outer row in which a checked ground looks stronger is no ruler', () => {
  expect(linesOf(['%'.repeat(12), ...Array(6).fill('::####::::::')])).toEqual(NONE);
});

test('where pegs mark all empty cells, a key below them goes with the paper above it', () => {
  const chart = Array(10).fill('ooo######ooo');
  expect(linesOf([...chart, '............', '.#..#..#....'])).toEqual({ ...NONE, bottom: 2 });
  expect(linesOf([...chart, 'oooooooooooo', 'ooooo##ooooo'])).toEqual(NONE);
});

test('where empty cells are crossed out, print proves nothing', () => {
  expect(linesOf(['111111111111', ...Array(6).fill('############')], '1')).toEqual(NONE);
});

test.each([
  ['beads in half of it belongs to the chart', '######......', 0],
  ['numbers stays outside', '111111111111', 1],
  ['numbers that read like codes stays outside', 'xxxxxxxxxxxx', 1],
  ['numbers that read like no bead’s codes stays outside', '...0....0...', 1],
  ['numbers that read like beads’ codes stays outside', 'nnnnnnnnn...', 1],
  ['paper stays outside', '............', 1],
  ['a single bead belongs to the chart', '...#........', 0],
])('a line beyond the lattice’s box with %s', (_, line, off) => {
  expect(linesOf([line], '#', { ...NONE, top: 1 })).toEqual({ ...NONE, top: off });
});

test('single digits taken for pegs stay outside where the chart’s empty cells have none', () => {
  const top = { ...NONE, top: 1 };
  expect(linesOf(['7'.repeat(12), ...Array(8).fill('####....####')], '#', top)).toEqual(top);
});

test('of two lines beyond the box the inner one can belong to the chart alone', () => {
  expect(linesOf(['............', '######......'], '#', { ...NONE, top: 2 })).toEqual({ ...NONE, top: 1 });
  expect(linesOf(['##..##......', '######......'], '#', { ...NONE, top: 2 })).toEqual(NONE);
});

test('beads beyond an empty line bring that into the chart, a single one doesn’t', () => {
  expect(linesOf(['######......', '............'], '#', { ...NONE, top: 2 })).toEqual(NONE);
  expect(linesOf(['#...........', '............'], '#', { ...NONE, top: 2 })).toEqual({ ...NONE, top: 2 });
});

test('nor do codes on bare paper, as a list of beads has them', () => {
  expect(linesOf(['.kk.kk.kk...', '............'], '#', { ...NONE, top: 2 })).toEqual({ ...NONE, top: 2 });
});

test.each<[string, string[], object]>([
  [
    'a column that names each of a chart’s beads once is its key',
    ['AABAC', 'ABBAD', 'CBDDB', 'CCDAA'],
    { ...NONE, right: 1 },
  ],
  ['stripes do so in every column', ['AAAAA', 'BBBBB', 'CCCCC', 'DDDDD'], NONE],
  [
    'a column of different beads that lacks one is the chart’s own',
    ['AABAC', 'ABEAD', 'CBDEB', 'CCDDA'],
    NONE,
  ],
])('%s', (_, rows, expected) => {
  const codes = [...rows.join('')].map((letter) => `${letter}1`);
  const cells = codes.map((_, i) => inkedCell(i, [200, 60, 60]));
  expect(findForeignLines({ cells, codes, logits: null }, rows[0].length, NONE)).toEqual(expected);
});

/*
 * Runs single corrections on small made-up charts. Most tests turn lots of beads into cells, pair
 * them with a key and compare the counts of codes afterwards; the corrections work in place, so it
 * is the objects passed in that are examined. The lattice and ink tests build their codes and
 * pixels directly.
 */
import { expect, test } from 'vitest';
import { countCells } from '../../cells/cell-codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import { emptyLegend, type LegendState } from '../../legend/legend.ts';
import { type Lot, readLots } from '../testing.ts';
import { dropUnattested } from './forgotten-keys.ts';
import { judgeByColour } from './grid-colour.ts';
import { doubledLattice } from './half-pitch.ts';
import { glyphInk } from './ink-rescue.ts';
import { purifyKey } from './key-purity.ts';
import { emptyStrokes } from './strokes.ts';

const ctx = testContext();
const bead = (code: string): Rgb => MARD.get(code) as Rgb;
const PAPER: Rgb = [236, 232, 224];
/** Beads of a colour, read as some code and barely more like it than like their own. */
const lot = (read: string, cells: number, colour = bead(read), like = read): Lot => ({
  read,
  cells,
  colour,
  doubt: [like, 1],
});

/** What the chart's own key declares, and codes that a later stage brought into it. */
function legendOf(own: Record<string, number>, brought: Record<string, number> = {}): LegendState {
  const origins = new Map([
    ...Object.keys(own).map((code) => [code, 'legend'] as const),
    ...Object.keys(brought).map((code) => [code, 'carb'] as const),
  ]);
  const declared = { ...own, ...brought };
  // Only the chart's own codes count as read. Brought ones are declared without that backing,
  // which is what dropUnattested and purifyKey look for.
  return { ...emptyLegend(true), declared, origins, read: new Map(Object.entries(own)), trust: 1 };
}

/**
 * Six codes are just enough: purifyKey gives up with fewer than six own ones. Together they have
 * 790 beads.
 */
const OWN = { A4: 300, B8: 200, C10: 100, D15: 50, F5: 80, G13: 60 };
const lots = Object.entries(OWN).map(([code, cells]) => lot(code, cells));

test('cells take the code whose colour they clearly have; paper loses its code', () => {
  // The 20 cells in B8's colour raise B8 from 200 to 220, and the 10 in the paper's colour are
  // emptied, which leaves F5 its 80.
  const cells = readLots([...lots, lot('F5', 20, bead('B8'), 'B8'), lot('F5', 10, PAPER)]);
  cells.codes.push(...Array(60).fill(null));
  // Of the 60 empty cells, 50 show paper and 10 show C10, which therefore grows to 110. In all 40
  // of 880 cells change, far below the quarter at which judgeByColour would refuse.
  const colours = [...cells.colours, ...Array<Rgb>(50).fill(PAPER), ...Array<Rgb>(10).fill(bead('C10'))];
  const legend = legendOf(OWN);
  legend.printed.add('F5');
  judgeByColour(ctx, { codes: cells.codes, colours, logits: null }, legend);
  expect(Object.fromEntries(countCells(cells.codes))).toEqual({ ...OWN, B8: 220, C10: 110 });
  expect(legend.declared).toEqual({ ...OWN, B8: 220, C10: 110 });
});

test('codes printed on bare paper stay, also rare ones that are hard to read', () => {
  // Beads and empty cells share one white, so all beads lie on the paper's colour and
  // judgeByColour stops before it judges any.
  const white: Rgb = [255, 255, 255];
  const clear = Object.entries(OWN).map(([read, cells]): Lot => ({ read, cells, colour: white }));
  const { colours, codes, logits } = readLots([...clear, lot('F13', 20, white, 'A7')]);
  const read = [...codes, ...Array(100).fill(null)];
  const cells = { codes: [...read], colours: [...colours, ...Array<Rgb>(100).fill(white)], logits };
  judgeByColour(ctx, cells, legendOf({ ...OWN, F13: 20 }));
  expect(cells.codes).toEqual(read);
});

test('strokes of a watermark on paper are no beads where the key has none of their code, or fewer', () => {
  const strokes = [lot('H2', 3), lot('P1', 2, bead('H2')), lot('C7', 1, bead('F5'))];
  const { codes, colours, logits } = readLots([...lots, lot('H2', 10), ...strokes]);
  // The strokes are the last six cells. This has to come before the empty cells are added, or the
  // range would hit those instead.
  logits?.emptiness.fill(0.3, codes.length - 6);
  codes.push(...Array(40).fill(null));
  const paper = Array<Rgb>(40).fill([255, 255, 255]);
  emptyStrokes({ codes, colours: [...colours, ...paper], logits }, legendOf({ ...OWN, H2: 10 }));
  // The three H2 beyond the declared ten go, and so do both P1, which the key lacks. C7 stays, as
  // its cell has the colour of F5 and not that of the strokes.
  expect(Object.fromEntries(countCells(codes))).toEqual({ ...OWN, H2: 10, C7: 1 });
});

test('a code that came into the key by misread cells gives them back to the code of their colour', () => {
  const { F5, ...rest } = OWN;
  // All 80 beads of F5 were read as B15, so B15's mean colour lies exactly on F5's while F5 has no
  // cell left.
  const cells = readLots([...lots.filter(({ read }) => read !== 'F5'), lot('B15', F5, bead('F5'))]);
  const legend = legendOf(OWN, { B15: F5 });
  expect(purifyKey(ctx, cells, legend)).toBe(true);
  expect(Object.fromEntries(countCells(cells.codes))).toEqual({ ...rest, F5 });
  expect(legend.declared).toEqual(OWN);
});

test('codes that stand on bare paper, beside their beads’ colours, aren’t taken for those of white beads', () => {
  const own = { ...OWN, H2: 30 };
  // Every cell has the colour of H2, whatever its code. The median distance from the codes' own
  // colours is then too large for purifyKey to go by colour.
  const printed = Object.entries({ ...own, B15: 40 }).map(([code, cells]) => lot(code, cells, bead('H2')));
  const cells = readLots(printed);
  expect(purifyKey(ctx, cells, legendOf(own, { B15: 40 }))).toBe(false);
  expect(Object.fromEntries(countCells(cells.codes))).toEqual({ ...own, B15: 40 });
});

test('once a misread code is found, one that starves takes beads of its colour, but no more than its key makes likely', () => {
  // F5 declares 208 beads but has 20; 188 more hide among A4's cells. The ten B15 in G13's colour
  // are the alias without which purifyKey would return before it feeds any code.
  const cells = readLots([
    ...lots.filter(({ read }) => read !== 'F5'),
    lot('F5', 20),
    lot('A4', 188, bead('F5')),
    lot('B15', 10, bead('G13')),
  ]);
  purifyKey(ctx, cells, legendOf({ ...OWN, F5: 208 }, { B15: 10 }));
  // A4 gives up 125 of its 488 cells, so F5 ends at 145 and not at 208. G13 gets the ten of B15.
  expect(Object.fromEntries(countCells(cells.codes))).toEqual({ ...OWN, A4: 363, F5: 145, G13: 70 });
});

test('a key that was read well has no codes that a single cell brought', () => {
  // One cell doesn't save H5, which leaves both key and grid; two are enough for M5.
  const { codes } = readLots([...lots, lot('H5', 1), lot('M5', 2)]);
  const legend = legendOf(OWN, { H5: 1, M5: 2 });
  dropUnattested(ctx, { codes }, legend);
  expect(legend.declared).toEqual({ ...OWN, M5: 2 });
  expect(countCells(codes).has('H5')).toBe(false);
});

test.each([
  ['whole beads', 0, { originX: 7, cols: 20 }],
  ['half a bead at the edge', 1, { originX: 12, cols: 20 }],
])('a lattice of half the pitch shows by cells alike in pairs, from %s on', (_, first, found) => {
  const cols = 40 + first;
  const codes = Array.from({ length: cols * cols }, (_, i) => {
    // Halving the position gives two neighbouring cells the same bead. With an offset of 1 the
    // first column and row are half beads and pairs begin at the odd cells, so the origin moves
    // one pitch, from 7 to 12.
    const [x, y] = [(i % cols) + first, Math.floor(i / cols) + first].map((at) => at >> 1);
    return ['A1', 'B2', 'C3', 'D4'][(x * 7 + y * 5 + x * y) % 4];
  });
  const loc = { originX: 7, originY: 7, pitchX: 5, pitchY: 5, cols, rows: cols };
  expect(doubledLattice(ctx, codes, loc, cols)).toMatchObject({ ...found, pitchX: 10 });
  // Along a row one neighbour in five is alike, about as often from even as from odd columns, so
  // neither parity leads.
  const whole = codes.map((_, i) => ['A1', 'B2', 'C3'][(i * 7 + (i % 5)) % 3]);
  expect(doubledLattice(ctx, whole, loc, cols)).toBeNull();
});

test('a line through an empty cell is no ink of a code', () => {
  const cellWith = (isInk: (x: number, y: number) => boolean) =>
    Uint8Array.from({ length: 32 * 32 * 3 }, (_, at) => {
      const pixel = Math.floor(at / 3);
      return isInk(pixel % 32, Math.floor(pixel / 32)) ? 120 : 250;
    });
  // The blot covers 3 by 2 pixels, all inside the window, hence 6.
  expect(
    glyphInk(
      cellWith((x, y) => x > 10 && x < 14 && y > 10 && y < 13),
      210,
    ),
  ).toBe(6);
  // The window cuts the two full rows to 20 by 2 pixels, which is wide and flat enough for a line.
  expect(
    glyphInk(
      cellWith((_, y) => y === 15 || y === 16),
      210,
    ),
  ).toBe(0);
});

/*
 * Tries the corrections on small made-up runs, with no model loaded. Each cell is given as the
 * code that was read and the bead that is really there, so a misreading is a cell where the two
 * differ. The tests then compare the key, its marks or the grid's counts with what the corrections
 * should leave.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import type { Chip } from '../../legend/chips/find-strip.ts';
import type { Legend } from '../../legend/legend.ts';
import { createRun, type RecognitionRun, type RunPicture } from '../state.ts';
import { addChipKeys, sweepOrphans } from './chip-keys.ts';
import { settlePrinted } from './chip-quantities.ts';
import { noteDeclared } from './declared-key.ts';

const beadOf = (code: string) => MARD.get(code) as Rgb;
const SIDE = 10;

/** A run whose picture is a row of chips; each cell was read as a code, and has the colour of a bead. */
function runWith(chips: string[], cells: [read: string, bead: string, count: number][], declared: Legend) {
  const w = chips.length * SIDE;
  const rgb = new Uint8Array(w * SIDE * 3);
  // The column within the row picks the chip: with two chips w is 20, so pixel 35 lies in column
  // 15 and takes the colour of chip 1.
  for (let i = 0; i < w * SIDE; i++) rgb.set(beadOf(chips[Math.floor((i % w) / SIDE)]), i * 3);
  const picture = { rgb, w, h: SIDE, scale: 1 } as RunPicture;
  const run = createRun({
    t0: 0,
    sessions: {} as never,
    marks: {},
    given: null,
    keepsOrigins: false,
    picture,
  });
  const row = chips.map((_, i): Chip => [i * SIDE, (i + 1) * SIDE - 1, 0]);
  // Codes and colours are laid out from the same triples, so an index means the same cell in both.
  // Without bySpecialist the functions under test would return at once.
  Object.assign(run.grid, {
    codes: cells.flatMap(([read, , count]) => Array<string>(count).fill(read)),
    colours: cells.flatMap(([, bead, count]) => Array<Rgb>(count).fill(beadOf(bead))),
    chips: { rows: [{ by0: 0, by1: SIDE - 1, chips: row }], chipCount: row.length, medTextH: 6 },
    bySpecialist: true,
  });
  // The gridSynth mark makes the key count as one made of counts, which sweepOrphans asks for.
  Object.assign(run.legend, { declared, source: { gridSynth: true } });
  return run;
}

const countsOf = ({ grid: { codes } }: RecognitionRun) =>
  Object.fromEntries([...new Set(codes)].map((code) => [code, codes.filter((one) => one === code).length]));

test('chips name missing keys by their colour; what was misread as a code of no chip goes to the bead that it is', () => {
  const run = runWith(
    ['A4', 'C5', 'F5', 'H7', 'B8'],
    [
      ['A4', 'A4', 40],
      ['C5', 'C5', 20],
      ['D9', 'C5', 5],
      ['E4', 'A4', 3],
    ],
    { A4: 40, D9: 5, M6: null },
  );
  addChipKeys(testContext(), run);
  // C5 enters with its 20 cells and gains the 5 misread as D9, A4 gains the 3 misread as E4, and
  // chips without cells get 1. M6 has neither chip nor cells and goes.
  expect(run.legend.declared).toEqual({ A4: 43, C5: 25, F5: 1, H7: 1, B8: 1 });
  expect([...run.legend.unverified]).toEqual(['C5', 'F5', 'H7', 'B8']);
  expect(countsOf(run)).toEqual({ A4: 43, C5: 25 });
});

test('in a chart whose key was counted no bead stays without a key', () => {
  const run = runWith(
    ['A4'],
    [
      ['A4', 'A4', 9],
      ['E9', 'A4', 2],
      ['E9', 'H7', 1],
    ],
    { A4: 9 },
  );
  sweepOrphans(testContext(), run);
  // Each cell is judged by its own colour: two E9 go to A4, while the third is too far from any
  // key and is emptied.
  expect(countsOf(run)).toEqual({ A4: 11, null: 1 });
});

test('printed quantities count where the grid bears them out', () => {
  const run = runWith(
    ['A4'],
    [
      ['A4', 'A4', 100],
      ['C5', 'C5', 100],
      ['F5', 'F5', 50],
      ['H7', 'H7', 50],
    ],
    {
      A4: 90,
      C5: 90,
      F5: 56,
      H07: 57,
    },
  );
  const item = (ocr: string, num: number) => ({ ocr, num }) as never;
  const qtyP = { A4: { q: 80, minP: 0.9, rs: 0 }, C5: { q: 80, minP: 0.9, rs: 1 } } as const;
  run.legend.scan = { legend: null, dbg: '', qtyP, itemsArr: [item('F5', 56), item('H7', 57)] };
  run.legend.orphans = new Map([['B8', 12]]);
  const ctx = testContext({ LEG_GRID_ENS: '0' });
  noteDeclared(ctx, run);
  settlePrinted(ctx, run);
  // For 100 cells, 80 passes the bounds for A4 but not the narrower ones that rs sets for C5. For
  // 50 cells the scan may be off by 6, so 56 is borne out and 57 is not.
  expect(run.legend.declared).toEqual({ A4: 80, C5: 90, F5: 56, H07: 57, B8: 12 });
  expect([...run.legend.printed]).toEqual(['B8', 'A4', 'F5']);
});

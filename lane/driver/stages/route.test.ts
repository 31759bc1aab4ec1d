/*
 * Exercises the stages that settle a disagreement between the legend and the grid's bead counts. A
 * helper builds a run from two plain tables, a stage changes that run in place, and the
 * expectations read the key, and in places the route or the unverified codes, back from it.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import type { Legend } from '../../legend/legend.ts';
import { createRun, type RecognitionRun, type RunPicture } from '../state.ts';
import { renameMisread } from './app-legend.ts';
import { countRouted } from './grid-legend.ts';
import { decideRoute } from './route.ts';

/**
 * The cast hides a code that the palette lacks: for a grid code the spread in `runWith` would then
 * throw.
 */
const beadOf = (code: string) => MARD.get(code) as Rgb;

/** A run that read these quantities in the legend and these numbers of beads in the grid, whose pixels are its cells. */
function runWith(declared: Legend, counts: Record<string, number>, source: object = {}): RecognitionRun {
  const codes = Object.entries(counts).flatMap(([code, count]) => Array<string>(count).fill(code));
  // One pixel per bead in a single row, so a pitch of 1 maps cell i to pixel i.
  const rgb = Uint8Array.from(codes.flatMap((code) => [...beadOf(code)]));
  const picture = { rgb, w: codes.length, h: 1, scale: 1 } as RunPicture;
  const start = { t0: 0, sessions: {} as never, marks: {}, given: null, keepsOrigins: false };
  const run = createRun({ ...start, picture });
  const loc = { originX: 0, originY: 0, pitchX: 1, pitchY: 1, cols: codes.length, rows: 1 };
  Object.assign(run.grid, { codes, loc, rows: 1 });
  // A code with fewer than 8 beads is missing from `stats`, though its cells are still in
  // `grid.codes`.
  const frequent = Object.entries(counts).filter(([, count]) => count >= 8);
  Object.assign(run.legend, {
    declared,
    source: { ...source },
    blockOf: Object.fromEntries(Object.keys(declared).map((code) => [code, beadOf(code)])),
    stats: {
      counts: new Map(frequent),
      anchors: new Map(frequent.map(([code]) => [code, beadOf(code)])),
      rareCounts: new Map(),
      rareColours: new Map(),
    },
  });
  return run;
}

const GRID = { A4: 100, B5: 100, C6: 90, D7: 80, E8: 70, F9: 60 };

// In the second case E8 and F9 are undeclared, 130 of 500 beads or 0.26, well over the limit of
// 0.08. D7's 900 is far from 80 and yields to the count, while 101 is near enough to 100 to stay.
test.each([
  ['that agrees with the grid stays', { ...GRID, F9: 61 }, GRID, null, { ...GRID, F9: 61 }],
  [
    'that lacks many beads gives way to the grid, near quantities stay as printed',
    { A4: 101, B5: 100, C6: 90, D7: 900 },
    GRID,
    'grid-first',
    { ...GRID, A4: 101 },
  ],
  [
    'all of which is in a grid of many more codes was the better one',
    { A4: 100, B5: 100 },
    GRID,
    'grid-first',
    { A4: 100, B5: 100 },
  ],
  ['stays beside a grid of hardly any codes', { A4: 50 }, { A4: 50, B5: 50 }, null, { A4: 50 }],
])('a legend %s', (_, declared, counts, route, expected) => {
  const run = runWith(declared, counts);
  decideRoute(testContext(), run);
  expect([run.route, run.legend.declared]).toEqual([route, expected]);
});

test('a quantity whose code was misread goes to the free code with about as many beads', () => {
  // G1's 85 is 5 away from C6's 90 but 35 from B5's 50, and A4 is already taken. H2's 8 is near
  // neither free code, so it keeps its name.
  const run = runWith({ A4: 100, G1: 85, H2: 8 }, { A4: 100, B5: 50, C6: 90 }, { app: true });
  renameMisread(testContext(), run);
  expect(run.legend.declared).toEqual({ A4: 100, C6: 85, H2: 8 });
});

test('where a specialist read the cells its codes are the key, and rare ones that the legend has', () => {
  // F9 takes the grid's 4, not the legend's 5. G1 is dropped although both have it, and H2 because
  // the legend lacks it.
  const run = runWith({ A4: 99, F9: 5, G1: 2 }, { ...GRID, F9: 4, G1: 2, H2: 9 });
  run.grid.bySpecialist = true;
  countRouted(testContext(), run);
  const { F9, ...frequent } = GRID;
  expect(run.legend.declared).toEqual({ ...frequent, F9: 4 });
  expect(run.legend.unverified).toEqual(new Set(Object.keys(GRID)));
});

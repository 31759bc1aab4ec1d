import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import type { Box, Span } from '../geometry/axis.ts';
import { CHANNELS, GC, GR } from './features.ts';
import { cropByModel } from './gridcrop.ts';
import { answering, paint, WHITE } from './testing.ts';

const CELL = 20;
const COUNT = 16;
const OLD: Box = { X: [4, 11], Y: [4, 11] };
const cells = { pitch: CELL, origin: 0, count: COUNT };

/** A sheet whose grid lines run on over the whole page, or one without lines. */
const sheet = (lined: boolean) =>
  paint(CELL * COUNT, CELL * COUNT, (x, y) =>
    lined && (x % CELL < 2 || y % CELL < 2) ? [90, 90, 90] : WHITE,
  );

interface Case {
  box: Box;
  /** How surely the model says so, from 0.5 to 1. */
  sure: number;
  lined?: boolean;
  /** Beads beyond the old box. */
  beads?: [column: number, row: number][];
}

function crop({ box, sure, lined = false, beads = [] }: Case): Promise<Box> {
  const logit = Math.log(sure / (1 - sure));
  const logits = ([first, last]: Span) =>
    Float32Array.from({ length: COUNT }, (_, i) => (i >= first && i <= last ? logit : -logit));
  const model = answering({ col_logits: logits(box.X), row_logits: logits(box.Y) });
  const isInside = (at: number, [first, last]: Span) => at >= first && at <= last;
  return cropByModel(testContext(), model, {
    image: sheet(lined),
    lattice: { X: cells, Y: cells },
    features: new Float32Array(CHANNELS * GC * GR),
    box: OLD,
    rescued: { X: [-1, COUNT], Y: [-1, COUNT] },
    filled: (column, row) =>
      (isInside(column, OLD.X) && isInside(row, OLD.Y)) || beads.some(([x, y]) => x === column && y === row),
  });
}

const wider: Box = { X: [4, 14], Y: OLD.Y };
const thinColumns = [12, 13, 14].flatMap((x): [number, number][] => [
  [x, 5],
  [x, 6],
]);

test.each<[string, Case, Box]>([
  ['columns with a few beads', { box: wider, sure: 0.8, beads: thinColumns }, wider],
  ['the same, but unsure', { box: wider, sure: 0.7, beads: thinColumns }, OLD],
  [
    'blank columns that continue the lines, two at most',
    { box: wider, sure: 0.95, lined: true },
    { ...OLD, X: [4, 13] },
  ],
  ['blank columns without lines', { box: wider, sure: 0.95 }, OLD],
  [
    'blank rows below, where legends continue the lines',
    { box: { X: OLD.X, Y: [4, 14] }, sure: 0.95, lined: true },
    OLD,
  ],
  ['a box without a row of beads', { box: { X: OLD.X, Y: [4, 8] }, sure: 0.99 }, OLD],
  ['a single cell more, not quite sure', { box: { X: [4, 12], Y: OLD.Y }, sure: 0.93, lined: true }, OLD],
  [
    'a single cell more, surely',
    { box: { X: [4, 12], Y: OLD.Y }, sure: 0.96, lined: true },
    { X: [4, 12], Y: OLD.Y },
  ],
])('the crop model proposes %s', async (_, proposal, expected) => {
  expect(await crop(proposal)).toEqual(expected);
});

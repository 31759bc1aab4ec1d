/*
 * Runs gridLegend on a one-row chart without a key and counts the different codes left. Both cases
 * share picture and cells and differ only in whether scores are stored.
 */
import { expect, test } from 'vitest';
import { createLogits, storeKnown } from '../../cells/logits.ts';
import { emptyCell } from '../../cells/testing.ts';
import { testContext } from '../../core/testing.ts';
import { createRun, type RunPicture } from '../state.ts';
import { gridLegend } from './grid-legend.ts';

/** 120 beads of 60 codes on white paper, without a key. */
const CODES = Array.from({ length: 120 }, (_, i) => `${'ABC'[i % 3]}${1 + (Math.floor(i / 3) % 20)}`);

test.each([
  ['keep their codes where those were surely read', true, 60],
  ['take the commonest of their colour where they can hardly be read', false, 1],
])('beads of very many codes %s', (_, isSure, left) => {
  const picture = { rgb: new Uint8Array(3 * CODES.length), w: CODES.length, h: 1, scale: 1 } as RunPicture;
  const start = { t0: 0, sessions: {} as never, marks: {}, given: null, keepsOrigins: false };
  // Three letters with twenty numbers make 60 codes of two beads each.
  const run = createRun({ ...start, picture });
  const logits = createLogits(CODES.length);
  // At least 96 of the 120 beads must lead clearly for the codes to be kept. Without stored scores
  // they are grouped by colour, and these equal cells all become one code.
  if (isSure) for (const i of CODES.keys()) storeKnown(logits, i, 0, 1);
  const loc = { originX: 0, originY: 0, pitchX: 1, pitchY: 1, cols: CODES.length, rows: 1 };
  Object.assign(run.grid, { codes: [...CODES], cells: CODES.map(() => emptyCell()), logits, loc, rows: 1 });
  gridLegend(testContext(), run);
  expect(new Set(run.grid.codes).size).toBe(left);
});

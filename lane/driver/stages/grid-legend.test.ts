import { expect, test } from 'vitest';
import { emptyCell } from '../../cells/testing.ts';
import type { Rgb } from '../../colour/lab.ts';
import { COMMON_MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import { createRun, type RunPicture } from '../state.ts';
import { gridLegend } from './grid-legend.ts';

/** 120 beads of 60 codes, without a key. */
const CODES = [...COMMON_MARD.keys()].slice(0, 60).flatMap((code) => [code, code]);

test.each([
  ['keep their codes where their colours bear those out', (code: string) => COMMON_MARD.get(code) as Rgb, 60],
  ['take a common one where all have the same colour', (): Rgb => [120, 130, 140], 1],
])('beads of very many codes %s', (_, colourOf, left) => {
  const picture = { rgb: new Uint8Array(3 * CODES.length), w: CODES.length, h: 1, scale: 1 } as RunPicture;
  const start = { t0: 0, sessions: {} as never, marks: {}, given: null, keepsOrigins: false };
  const run = createRun({ ...start, picture });
  const colours = CODES.map(colourOf);
  const loc = { originX: 0, originY: 0, pitchX: 1, pitchY: 1, cols: CODES.length, rows: 1 };
  Object.assign(run.grid, { codes: [...CODES], colours, cells: colours.map(emptyCell), loc, rows: 1 });
  gridLegend(testContext(), run);
  expect(new Set(run.grid.codes).size).toBe(left);
});

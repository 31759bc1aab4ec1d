/*
 * Runs the rereading over one row of cells with a text reader that answers from a list. Each call
 * takes the next answer, so the order of the table is the order in which suspect cells must be
 * asked. The codes left on the grid and the answers left on the list are then checked.
 */
import { expect, test } from 'vitest';
import { createLogits } from '../../cells/logits.ts';
import type { ModelSession, OcrRead } from '../../core/sessions.ts';
import { testContext } from '../../core/testing.ts';
import { emptyLegend } from '../../legend/legend.ts';
import { rereadCells } from './reread-cells.ts';

const ctx = testContext({ CELL_PP_REREAD: '1' });
/**
 * H12 is missing here, which makes the first five cells suspects; the quantities play no part.
 */
const KEY = { H2: 5, E5: 5, M10: 5, A4: 5 };

/** Cells in one row: what they hold, what was read in them first, and what the text reader says. */
const cells: [code: string | null, asRead: string | null, text: string, conf: number, then: string | null][] =
  [
    ['H12', 'H12', 'H 2', 0.95, 'H2'],
    ['H12', 'H12', 'A0Z', 0.95, 'H12'],
    ['H12', 'H12', 'MlO', 0.95, 'M10'],
    ['H12', 'H12', 'H2', 0.79, 'H12'],
    ['H12', 'H12', 'B7', 0.95, 'H12'],
    [null, 'E5', 'E05', 0.95, 'E05'],
    ['A4', 'A4', 'never asked', 1, 'A4'],
    [null, null, 'never asked', 1, null],
  ];

test('cells that don’t fit the key take a code of it that is surely read in them', async () => {
  const reads = cells.map(([, , text, conf]): OcrRead => ({ text, conf }));
  const ppRec = { runCtc: async () => reads.shift() } as unknown as ModelSession;
  const sessions = { ppRec, ppDict: [], ppDet: null, ppRecPath: null, ppRecNo: null };
  const [w, h] = [30 * cells.length, 30];
  const grid = {
    loc: { originX: 0, originY: 0, pitchX: 30, pitchY: 30, cols: cells.length, rows: 1 },
    codes: cells.map(([code]) => code),
    asRead: cells.map(([, asRead]) => asRead),
    logits: createLogits(cells.length),
  };
  // The picture can stay black, as the answers don't depend on its pixels.
  const image = { rgb: new Uint8Array(3 * w * h), w, h };
  await rereadCells(ctx, sessions, image, grid, { ...emptyLegend(false), declared: KEY });
  expect(grid.codes).toEqual(cells.map(([, , , , then]) => then));
  // The last two cells, one that fits the key and one that was always empty, must not use up an
  // answer.
  expect(reads).toHaveLength(2);
});

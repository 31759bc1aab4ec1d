/*
 * Runs arbitrate and guardSum on hand-made runs that hold just the fields these stages touch,
 * hence the casts.
 */
import { expect, test } from 'vitest';
import { MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import type { RecognitionRun } from '../state.ts';
import { arbitrate, guardSum } from './correct-by-colour.ts';

/** Thirty E23 that look like M12, among as many of those. */
function readCells(taken: object | null) {
  const codes = [...Array(30).fill('E23'), ...Array(30).fill('M12')];
  const run = {
    picture: { taken },
    grid: { codes, colours: codes.map(() => MARD.get('M12')) },
    legend: { declared: { E23: 10, M12: 50 }, trusted: new Set(), printed: new Set() },
  } as unknown as RecognitionRun;
  // The report is left aside: what matters is grid.codes, read from the run because arbitrate may
  // put another array there.
  arbitrate(testContext(), run);
  return new Set(run.grid.codes);
}

test('colours overrule codes on screenshots, but not on photographs, which change them', () => {
  expect(readCells(null)).toEqual(new Set(['M12']));
  // Anything but null in picture.taken makes a photograph, so an empty object is enough.
  expect(readCells({})).toEqual(new Set(['E23', 'M12']));
});

test('a key for several pages keeps what was surely read; other quantities are counted and never pass for printed', () => {
  const legend = { declared: { A1: 40, A2: 90 }, printed: new Set(['A1']), unverified: new Set() };
  const run = { grid: { codes: [...Array(10).fill('A1'), ...Array(10).fill('A2')] }, legend };
  guardSum(testContext(), run as unknown as RecognitionRun);
  // A1 is printed, so A2 alone is doubtful: its 90 is too much for 20 beads, and the 10 counted
  // replace it.
  expect(legend).toMatchObject({ declared: { A1: 40, A2: 10 }, unverified: new Set(['A2']) });
});

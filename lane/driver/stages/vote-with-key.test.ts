import { expect, test } from 'vitest';
import { recognizeCells } from '../../cells/read.ts';
import { inkedCell, readingModel } from '../../cells/testing.ts';
import type { Rgb } from '../../colour/lab.ts';
import { testContext } from '../../core/testing.ts';
import type { RunGrid } from '../state.ts';
import { voteWithKey } from './vote-with-key.ts';

const BEADS: Record<string, Rgb> = {
  H7: [0, 0, 0],
  A5: [244, 215, 56],
  B8: [28, 156, 79],
  C8: [15, 84, 192],
  F19: [193, 68, 74],
};
/**
 * Eight cells per code with `cols` at 8 give one row for each bead.
 */
const codes = Object.keys(BEADS).flatMap((code) => Array<string>(8).fill(code));

test.each([
  ['a key names beads whose codes can hardly be read', ['H7', 'A5', 'B8', 'C8', 'F19'], 4, 'F19'],
  ['codes that can be read stay, also where most of a key was missed', ['H2', 'F19'], 9, 'F25'],
])('%s', async (_, named, margin, last) => {
  const cells = codes.map((code, i) => inkedCell(i, BEADS[code]));
  // The last row's F19 is misread as F25. At margin 4 a key naming F19 wins it back; at 9 the
  // reading stays.
  const model = readingModel((i) => ({ code: codes[i].replace('F19', 'F25'), margin }));
  const read = await recognizeCells(testContext(), cells, { cell: model }, { isPhoto: true });
  const { asPrinted, logitStore: logits, colours } = read;
  const grid = { codes: read.codes, asPrinted, logits, colours, loc: { cols: 8 } } as unknown as RunGrid;
  const entries = named.map((code) => ({ code, colour: BEADS[code] ?? null, quantity: 8 }));
  await voteWithKey(model, grid, { named: entries, unnamed: [] });
  expect(grid.codes).toEqual(codes.map((code) => (code === 'F19' ? last : code)));
});

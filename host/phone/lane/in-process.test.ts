import { expect, test } from 'vitest';
import type { LaneFullResult } from '../../../lane/phone/result.ts';
import { heldOutFaces } from '../../../training/charts/fonts.ts';
import { chooseLook, type Look } from '../../../training/charts/look.ts';
import { drawPage } from '../../../training/charts/page.ts';
import { Random } from '../../../training/charts/random.ts';
import { createPhoneReader } from './in-process.ts';

const PLAIN = { cols: 24, rows: 20, border: 0, printed: true, inkStrength: 1, screen: false };

test.each<[string, Partial<Look>]>([
  ['codes that drift out of their beads', { codeStep: { x: 0.975, y: 1 }, lines: null, cell: 'square' }],
  ['pegs in its empty cells', { pitch: 56, empty: 'peg', border: 1 }],
])('a phone reads every bead of a chart with %s', async (_, wish) => {
  const look = chooseLook(new Random(3), heldOutFaces(), { ...PLAIN, pitch: 30, ...wish });
  const { picture, truth } = drawPage(new Random(3), look);
  const { grid } = (await createPhoneReader()(picture)) as LaneFullResult;
  expect(grid).toEqual(truth.codes);
});

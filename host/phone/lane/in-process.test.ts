/*
 * Draws charts whose codes are known and has the phone's engine read them in this process. The
 * cases each change a plain look in one respect, and the grid that is read must equal the drawn
 * one. The last test expects no answer when codes and colours don't belong together.
 */
import { expect, test } from 'vitest';
import type { LaneFullResult } from '../../../lane/phone/result.ts';
import { heldOutFaces } from '../../../training/charts/fonts.ts';
import { chooseLook, type Look } from '../../../training/charts/look.ts';
import { drawPage } from '../../../training/charts/page.ts';
import { Random } from '../../../training/charts/random.ts';
import { createPhoneReader } from './in-process.ts';

const PLAIN = { cols: 24, rows: 20, border: 0, pitch: 30, printed: true, inkStrength: 1, screen: false };

/**
 * The fixed seed gives the same look on every run. A case's wishes come last and so win over the
 * plain values.
 */
const lookOf = (wish: Partial<Look> = {}): Look =>
  chooseLook(new Random(3), heldOutFaces(), { ...PLAIN, ...wish });

test.each<[string, Partial<Look>]>([
  ['codes that drift out of their beads', { codeStep: { x: 0.975, y: 1 }, lines: null, cell: 'square' }],
  ['pegs in its empty cells', { pitch: 56, empty: 'peg', border: 1 }],
  ['pale codes', { inkStrength: 0.2 }],
])('a phone reads every bead of a chart with %s', async (_, wish) => {
  const { picture, truth } = drawPage(new Random(3), lookOf(wish));
  const { grid } = (await createPhoneReader()(picture)) as LaneFullResult;
  expect(grid).toEqual(truth.codes);
});

test('a phone reads no chart of another maker, whose codes mean other colours', async () => {
  const look = lookOf();
  const { beads } = look;
  // Each colour takes the code of the bead three places on, wrapping at the end: with ten beads,
  // the ninth (i = 8) gets the code at (8 + 3) % 10 = 1. The codes stay real ones but name wrong
  // colours.
  look.beads = beads.map(({ colour }, i) => ({ colour, code: beads[(i + 3) % beads.length].code }));
  expect(await createPhoneReader()(drawPage(new Random(3), look).picture)).toBeNull();
});

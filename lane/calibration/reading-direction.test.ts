/*
 * Charts whose beads all bear one code are drawn from fixed seeds, and quartersToUpright must tell
 * how far each has to be turned. One code is the hard case, since no other can outvote it if it
 * also reads as a code upside down. The first test takes the path for photographs, the second that
 * for saved pictures.
 */
import { expect, test } from 'vitest';
import { BEADS } from '../../training/charts/colours.ts';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import { createContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { quarterTurned } from '../image/quarter-turn.ts';
import { nodeHost } from '../node/host.ts';
import { quartersToUpright } from './reading-direction.ts';

function drawOneColour(seed: number, code: string, codeSize: number) {
  const random = new Random(seed);
  const look = chooseLook(random, heldOutFaces(), {
    ...{ cols: 16, rows: 16, pitch: 32, border: 0, cell: 'square', printed: true, inkStrength: 1, codeSize },
    ...{ screen: false, watermark: false, beads: BEADS.filter((bead) => bead.code === code) },
  });
  return drawPage(random, look);
}

test('a chart held upside down is turned, though C18 reads as a code then, too', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const { picture, truth } = drawOneColour(3, 'C18', 0.45);
  const { originX, originY, pitchX, pitchY, cols, rows } = truth.lattice;
  const turned = quarterTurned(picture, 2);
  // After a half turn the old right and bottom edges come first. In a picture 600 wide, 16 cells
  // of 32 from 40 end at 552, so the new origin is 600 - 552 = 48.
  const lattice = {
    ...truth.lattice,
    originX: picture.w - originX - cols * pitchX,
    originY: picture.h - originY - rows * pitchY,
  };
  expect(await quartersToUpright(cell, picture, truth.lattice, true)).toBe(0);
  expect(await quartersToUpright(cell, turned, lattice, true)).toBe(2);
  // Almost a third of a cell off, the lattice cuts the codes; if no way up is clear then, the
  // lattice is settled anew and read again.
  const cuttingCodes = { ...lattice, originX: lattice.originX + 0.3 * lattice.pitchX };
  expect(await quartersToUpright(cell, turned, cuttingCodes, true)).toBe(2);
});

test('a saved chart of one colour stays as it is, though its code looks like another one upside down', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const { picture, truth } = drawOneColour(5, 'F10', 0.25);
  // Off photographs, sampled cells of one colour give 0 before any turned reading is compared.
  expect(await quartersToUpright(cell, picture, truth.lattice, false)).toBe(0);
});

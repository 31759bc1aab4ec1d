import { expect, test } from 'vitest';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import { createContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { nodeHost } from '../node/host.ts';
import { settleSize } from './printed-size.ts';

const NO_RULERS = { left: false, right: false, top: false, bottom: false };

/** A chart of 30 × 24 cells without rulers, whose title says so or not. */
function chart(isTitled: boolean) {
  for (let seed = 1; ; seed++) {
    const random = new Random(seed);
    const wish = {
      cols: 30,
      rows: 24,
      pitch: 30,
      border: 0,
      rulers: NO_RULERS,
      printed: true,
      inkStrength: 1,
    };
    const plain = { title: isTitled, watermark: false, screen: false, legend: 'none' as const };
    const drawn = drawPage(random, chooseLook(random, heldOutFaces(), { ...wish, ...plain }));
    if (!isTitled || drawn.truth.title?.text.includes('30×24')) return drawn;
  }
}

test('a title settles a size, laid where the boundary model saw it; without print nothing does', async () => {
  const ctx = createContext({ ...nodeHost, env: {} });
  const sessions = await getSessions(ctx);
  const titled = chart(true);
  const { lattice } = titled.truth;
  const cut = { ...lattice, cols: 25, originX: lattice.originX + 5 * lattice.pitchX };
  const found = { ...cut, modelled: lattice };
  const size = { cols: 30, rows: 24, originX: lattice.originX, originY: lattice.originY };
  expect(await settleSize(ctx, sessions, titled.picture, found, false)).toMatchObject(size);
  const silent = chart(false);
  expect(await settleSize(ctx, sessions, silent.picture, silent.truth.lattice, false)).toBeNull();
});

/*
 * Draws one chart from a fixed seed and compares two altered copies of it on the chart's true
 * lattice. One copy has strokes in its empty cells, the other has its codes shifted against their
 * cells.
 */
import { expect, test } from 'vitest';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import { createContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import type { PixelImage } from '../image/types.ts';
import { nodeHost } from '../node/host.ts';
import { clearerBy } from './code-clearness.ts';

const PITCH = 32;
/**
 * `chooseLook` and `drawPage` draw from this one generator in turn, so another call in between
 * would change the chart.
 */
const random = new Random(4);
const look = { cols: 20, rows: 20, pitch: PITCH, border: 6, cell: 'square', printed: true } as const;
const { picture, truth } = drawPage(
  random,
  chooseLook(random, heldOutFaces(), { ...look, screen: false, watermark: false, codeSize: 0.45 }),
);
const { originX, originY, cols } = truth.lattice;

/** The chart with a stroke in each of its empty cells, as noise and shadows leave some. */
function withStrokes(): PixelImage {
  const rgb = picture.rgb.slice();
  for (const [i, code] of truth.codes.entries()) {
    if (code) continue;
    const x = Math.round(originX + ((i % cols) + 0.3) * PITCH);
    const y = Math.round(originY + (Math.floor(i / cols) + 0.5) * PITCH);
    for (let row = y; row < y + 8; row++)
      rgb.fill(40, 3 * (row * picture.w + x), 3 * (row * picture.w + x + 16));
  }
  return { ...picture, rgb };
}

/** The chart as far beside its lattice as a bent sheet's outer rows lie. */
function moved(): PixelImage {
  // Whole pixel rows, in bytes: 0.17 of 32 rounds to 5 rows. The topmost 5 keep their old content.
  const down = Math.round(0.17 * PITCH) * 3 * picture.w;
  const rgb = picture.rgb.slice();
  rgb.copyWithin(down, 0);
  return { ...picture, rgb };
}

test('codes that lie in their cells are clearer than such as are cut, whatever shows in empty cells', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  // A positive result means that the first picture reads clearer, so the strokes mustn't count
  // against it; swapping the roles below must turn the sign.
  expect(await clearerBy(cell, withStrokes(), moved(), truth.lattice)).toBeGreaterThan(0.02);
  expect(await clearerBy(cell, moved(), picture, truth.lattice)).toBeLessThan(-0.02);
});

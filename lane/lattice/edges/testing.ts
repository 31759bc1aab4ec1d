import { heldOutFaces } from '../../../training/charts/fonts.ts';
import { chooseLook, type Look } from '../../../training/charts/look.ts';
import { drawPage } from '../../../training/charts/page.ts';
import { Random } from '../../../training/charts/random.ts';
import type { Box, Lattice } from '../../geometry/axis.ts';

const NO_RULERS = { left: false, right: false, top: false, bottom: false };

/** A chart of 20 × 18 cells with a key beside it, and its lattice over all of the page to the right and below. */
export function drawWithKey(wish: Partial<Look>) {
  const random = new Random(7);
  const look = chooseLook(random, heldOutFaces(), {
    ...{ cols: 20, rows: 18, pitch: 32, border: 0, rulers: NO_RULERS, printed: true, inkStrength: 1 },
    ...{ cell: 'square', empty: 'paper', legend: 'list', legendPlace: 'beside', legendText: 24 },
    ...{ title: false, screen: false, watermark: false, codeSize: 0.45 },
    ...wish,
  });
  const { picture, truth } = drawPage(random, look);
  const { originX, originY, pitchX, pitchY, cols, rows } = truth.lattice;
  const lattice: Lattice = {
    X: { pitch: pitchX, origin: originX, count: Math.floor((picture.w - originX) / pitchX) },
    Y: { pitch: pitchY, origin: originY, count: Math.floor((picture.h - originY) / pitchY) },
  };
  const chart: Box = { X: [0, cols - 1], Y: [0, rows - 1] };
  return { picture, lattice, chart, cols, rows };
}

import { cropCells } from '../../lane/cells/crop.ts';
import { sentSwatches, WAYS } from '../charts/swatches.ts';
import { cellRecord } from './cell-record.ts';
import { foundLattice, widened } from './chart-cells.ts';
import { stream } from './stream.ts';

await stream((random, faces) => {
  // All that is taken for a bead, and beads that are taken for paper: pale ones and those without a code.
  const { picture, truth } = sentSwatches(random, faces, random.weighted(WAYS), {
    printed: random.chance(0.9),
    watermark: random.chance(0.4),
    rulersInside: random.chance(0.3),
  });
  const { lattice, codes } = truth;
  const around = widened(foundLattice(random, lattice, false));
  return cropCells(picture, around).map((patch, i) => {
    const [column, row] = [(i % around.cols) - 1, Math.floor(i / around.cols) - 1];
    const isInside = column >= 0 && row >= 0 && column < lattice.cols && row < lattice.rows;
    const isBead = isInside && codes[row * lattice.cols + column] !== null;
    return cellRecord(patch, { kind: isBead ? 'code' : 'empty' });
  });
});

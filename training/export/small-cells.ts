/*
 * Streams labelled cells from swatch charts, drawing one random size between the two limits for
 * each chart and passing it on before the cells are cut.
 */
import { CELL } from '../../lane/cells/patch.ts';
import { sentSwatches, WAYS } from '../charts/swatches.ts';
import { cellRecord } from './cell-record.ts';
import { cellsOf } from './chart-cells.ts';
import { stream } from './stream.ts';

/** Pixels that a small cell has in a picture. */
const SMALLEST = 9;
const LARGEST = 25;

await stream((random, faces) => {
  const size = random.size(SMALLEST, LARGEST);
  const chart = sentSwatches(random, faces, random.weighted(WAYS), { size });
  return [...cellsOf(random, chart, CELL)].map(([patch, label]) => cellRecord(patch, label));
});

/*
 * Streams records of chart cells from a random sheet of swatches, joined by the digits of four
 * printed quantities, each in its own randomly picked face, all in the same cell format.
 */
import { CELL } from '../../lane/cells/patch.ts';
import { sentSwatches, WAYS } from '../charts/swatches.ts';
import { cellRecord } from './cell-record.ts';
import { cellsOf } from './chart-cells.ts';
import { digitsOf } from './digits.ts';
import { stream } from './stream.ts';

await stream((random, faces) => {
  const cells = [...cellsOf(random, sentSwatches(random, faces, random.weighted(WAYS)), CELL)];
  // The same model reads the legend's quantities where no other does.
  for (let i = 0; i < 4; i++) cells.push(...digitsOf(random, random.pick(faces)));
  return cells.map(([patch, label]) => cellRecord(patch, label));
});

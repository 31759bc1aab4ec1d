import { sentSwatches, WAYS } from '../charts/swatches.ts';
import { cellRecord } from './cell-record.ts';
import { cellsOf } from './chart-cells.ts';
import { stream } from './stream.ts';

/** Cells that were read unsurely are looked at again in this size. */
const FINE = 64;

await stream((random, faces) =>
  [...cellsOf(random, sentSwatches(random, faces, random.weighted(WAYS)), FINE)].map(([patch, label]) =>
    cellRecord(patch, label),
  ),
);

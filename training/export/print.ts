import type { CellPatch } from '../../lane/image/types.ts';
import type { Face } from '../charts/fonts.ts';
import type { Random } from '../charts/random.ts';
import { appPrint } from './app-print.ts';
import { type CellLabel, cellRecord } from './cell-record.ts';
import { stream } from './stream.ts';
import { stripPrint } from './strip-print.ts';

/** The print that one reader cuts out of a legend drawn for it. */
export type PrintSource = (random: Random, faces: readonly Face[]) => Iterable<[CellPatch, CellLabel]>;

/** Every reader whose model is this one. */
const SOURCES: PrintSource[] = [stripPrint, appPrint];

await stream((random, faces) =>
  [...random.pick(SOURCES)(random, faces)].map(([patch, label]) => cellRecord(patch, label)),
);

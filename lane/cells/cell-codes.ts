import { codeKey } from '../colour/codes.ts';
import type { CellPatch } from '../image/types.ts';
import { countEach } from '../math/group.ts';
import type { CellLogits } from './logits.ts';
import type { cellMedian } from './patch.ts';

/** A code per cell, row by row; null for an empty one. */
export type CellCodes = (string | null)[];

/** Cells per code, in the order in which the grid shows them first. */
export const countCells = (codes: CellCodes): Map<string, number> =>
  countEach(codes.map((code) => (code === null ? null : codeKey(code))));

/** A cell that the model took for empty, with the code it would have read. */
interface BlankedCell {
  i: number;
  p: number;
  code: string;
}

/** What the passes over a chart's cells share. */
export interface CellRead {
  readonly cells: readonly CellPatch[];
  /** Columns of the lattice; without them no cell has a place, and passes that ask for it do nothing. */
  readonly cols: number | undefined;
  /** The colour of each cell. */
  readonly medians: readonly ReturnType<typeof cellMedian>[];
  /** The cells that the model reads. */
  readonly readList: readonly number[];
  readonly codes: CellCodes;
  readonly logits: CellLogits | null;
  readonly blanked: BlankedCell[];
}

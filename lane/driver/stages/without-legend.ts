import type { CellCodes } from '../../cells/cell-codes.ts';
import { isNamedBeneath, type TrimmedGrid, trimLegend } from '../../cells/legend-trim.ts';
import type { EngineContext } from '../../core/context.ts';
import { cutOut, gridOf } from '../../geometry/lattice.ts';
import { hasLinedPaper } from '../../lattice/edges/lined-box.ts';
import type { RecognitionRun, RunGrid } from '../state.ts';

/**
 * A chart's codes without those of a legend that the lattice ran on into. Where the size is known, the key stands elsewhere
 * or the grid's lines run on before them, outlying beads are none.
 */
export function withoutLegend(
  ctx: EngineContext,
  { picture, grid: { loc } }: RecognitionRun,
  { codes, rows, chips }: Pick<RunGrid, 'rows' | 'chips'> & { codes: CellCodes },
): TrimmedGrid {
  const whole = { codes, rows, trimmed: 0 };
  if (loc.isSure || isNamedBeneath(chips, codes)) return whole;
  const trimmed = trimLegend(ctx, codes, loc.cols, rows);
  const gap = cutOut(gridOf(loc), { X: [0, loc.cols - 1], Y: [trimmed.rows, trimmed.rows] });
  return trimmed.trimmed && hasLinedPaper(picture, gap) ? whole : trimmed;
}

import { cropCellN, cropCells } from '../../cells/crop.ts';
import { trimLegend } from '../../cells/legend-trim.ts';
import { estimatePaperBase, type PaperBase } from '../../cells/paper-base.ts';
import { recognizeCells } from '../../cells/read.ts';
import { mirror } from '../../cells/routing.ts';
import type { EngineContext } from '../../core/context.ts';
import type { RecognitionRun } from '../state.ts';

/** Reads a code in every cell of the lattice, and cuts off a legend that the lattice ran on into. */
export async function cellRead(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { sessions, rgb, w, h, loc } = run;
  const cells = cropCells(rgb, w, h, loc);
  run.cells = ctx.setting('CELL_FLIP') ? cells.map(mirror) : cells;
  const paper = ctx.setting('WM_GATE') ? estimatePaperBase(rgb, w, h, loc) : null;
  run.wm = paper && hasWatermark(ctx, paper) ? { base: paper.base } : null;

  const read = await recognizeCells(
    ctx,
    sessions.cell,
    run.cells,
    run.wm,
    Math.min(loc.pitchX, loc.pitchY),
    sessions.cell2,
    loc.cols,
    false,
    sessions.cellHi,
    (index) => cropCellN(rgb, w, h, loc, index, 64),
    sessions.cellFont,
  );
  Object.assign(run, read);
  run.t = trimLegend(ctx, run.codes, loc.cols, loc.rows);
}

/** Paper that is light yet far from white, tinted or evenly grey; a photograph's ground is darker. */
function hasWatermark({ setting }: EngineContext, { base, p10, ink }: PaperBase): boolean {
  const [red, green, blue] = base;
  const brightness = (2 * red + 3 * green + blue) / 6;
  const fromWhite = 765 - red - green - blue;
  const tinted = Math.max(...base) - Math.min(...base) >= setting('WM_PAPER_SAT');
  const grey = p10 >= setting('WM_PAPER_P10') && ink >= setting('WM_PAPER_INK');
  return brightness >= setting('WM_PAPER_LUM') && fromWhite > setting('WM_PAPER_DEV') && (tinted || grey);
}

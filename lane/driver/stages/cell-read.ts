import { cropCellN, cropCells, isBlank } from '../../cells/crop.ts';
import { trimLegend } from '../../cells/legend-trim.ts';
import { pickCells } from '../../cells/logits.ts';
import { estimatePaperBase, type PaperBase } from '../../cells/paper-base.ts';
import { recognizeCells } from '../../cells/read.ts';
import { mirror } from '../../cells/routing.ts';
import { cellsInside, findRulerLines } from '../../cells/ruler-lines.ts';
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
  if (!run.geomOverride && !loc.rulerFixed) cutOffRulers(run);
  run.t = trimLegend(ctx, run.codes, run.loc.cols, run.loc.rows);
}

/** Takes lines off the lattice that turned out to hold a ruler's numbers. */
function cutOffRulers(run: RecognitionRun): void {
  const { loc, cells, codes, logitStore } = run;
  const lines = findRulerLines(cells, codes, loc.cols);
  const kept = cellsInside(lines, loc.cols, loc.rows);
  if (kept.length === cells.length) return;
  const isKept = new Set(kept);
  run.filled -= cells.filter((cell, i) => !isKept.has(i) && !isBlank(cell)).length;
  run.cells = kept.map((i) => cells[i]);
  run.codes = kept.map((i) => codes[i]);
  run.logitStore = logitStore && pickCells(logitStore, kept);
  run.loc = {
    ...loc,
    originX: loc.originX + lines.left * loc.pitchX,
    originY: loc.originY + lines.top * loc.pitchY,
    cols: loc.cols - lines.left - lines.right,
    rows: loc.rows - lines.top - lines.bottom,
  };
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

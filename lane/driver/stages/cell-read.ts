import { nameBlackBeads } from '../../cells/black-beads.ts';
import { cropCells, cropCode, isBlank, squeezeOf } from '../../cells/crop.ts';
import { pickCells } from '../../cells/logits.ts';
import { cellsInside, findForeignLines, type OuterLines, SIDES } from '../../cells/outer-lines.ts';
import { estimatePaperBase, hasWatermark } from '../../cells/paper-base.ts';
import { type ChartCells, recognizeCells } from '../../cells/read.ts';
import { mirror } from '../../cells/routing.ts';
import type { EngineContext } from '../../core/context.ts';
import { update } from '../../core/update.ts';
import type { Box } from '../../geometry/axis.ts';
import { cutOut, type GridGeometry, gridOf } from '../../geometry/lattice.ts';
import { softened } from '../../image/soften.ts';
import { hasLinedPaper } from '../../lattice/edges/lined-box.ts';
import { type ChipStrip, chipStripFind } from '../../legend/chips/find-strip.ts';
import { mergeStripRows } from '../../legend/chips/merge-strips.ts';
import { clearlyNamed } from '../../legend/chips/named.ts';
import { refuse } from '../assemble.ts';
import type { RecognitionRun, RunGrid } from '../state.ts';
import { closeUp } from './close-up.ts';
import { withoutLegend } from './without-legend.ts';

/** Reads a code in every cell of the lattice, and cuts off a legend that the lattice ran on into. */
export async function cellRead(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { picture, grid, marks } = run;
  if (marks.grid) return;
  const isSettled = isSizeSettled(ctx, run);
  const doubtful = isSettled ? NO_LINES : linesAround(run);
  // On a photograph any paper is as tinted as that of charts with a watermark, and black cells may lie around the chart.
  const paper = ctx.setting('WM_GATE') && !picture.taken ? estimatePaperBase(picture, grid.loc) : null;
  grid.markedPaper = paper && hasWatermark(ctx, paper) ? { base: paper.base } : null;
  const { chips, ...route } = routeByChips(ctx, run);
  const found = grid.loc;
  grid.loc = widen(found, doubtful);
  await readCells(ctx, run, route);
  if (paper) {
    const inner = cellsInside(doubtful, grid.loc.cols, grid.loc.rows);
    nameBlackBeads({ ...grid, codes: grid.asRead }, paper.base, inner);
  }
  if (!isSettled) {
    const lines = cutForeignLines(grid, doubtful);
    if (!grid.cells.length) return refuse(ctx, run, { reason: 'locate_failed' });
    // What bore out a photographed chart's size did so for the one found.
    const isAsFound = grid.loc.cols === found.cols && grid.loc.rows === found.rows;
    if (picture.taken && !isAsFound) grid.isSizeDoubted = true;
    // Beads fill all that was added on a side: there may be more.
    if (SIDES.some((side) => doubtful[side] === MISSED && lines[side] === 0)) return cellRead(ctx, run);
  }
  endAboveLegend(ctx, run, chips, found);
}

/** Whether nothing is left to ask of the lines of cells around the lattice. */
function isSizeSettled({ setting }: EngineContext, { grid, given, picture }: RecognitionRun): boolean {
  const { isSure, isAgreed, rulerFixed, isCounted } = grid.loc;
  // On a photograph, moiré in empty cells looks like a ruler's print.
  const isLined = isAgreed && picture.taken !== null;
  return Boolean(given || isSure || isLined || rulerFixed || isCounted) || !setting('TOP_RULER_TRIM');
}

/** Softening a picture leaves nothing of codes in smaller cells. */
const SOFTENED = 22;

/** Reads the lattice's cells, and keeps all that was seen in them. */
async function readCells(
  ctx: EngineContext,
  run: RecognitionRun,
  route: Pick<ChartCells, 'forceSecond' | 'fontAnchor'>,
): Promise<void> {
  const { sessions, picture, grid } = run;
  const { loc } = grid;
  const isPhoto = picture.taken !== null;
  const { image, on } = await closeUp(ctx, run, loc);
  const pitch = Math.min(on.pitchX, on.pitchY);
  const soft = isPhoto && pitch >= SOFTENED ? softened(image) : null;
  const models = grid.followsPrint && sessions.cell2X ? { ...sessions, cell2: sessions.cell2X } : sessions;
  const cells = cropCells(image, on);
  grid.cells = ctx.setting('CELL_FLIP') ? cells.map(mirror) : cells;
  const { codes, ...seen } = await recognizeCells(ctx, grid.cells, models, {
    ...route,
    cols: loc.cols,
    pitch,
    squeeze: squeezeOf(on),
    isWatermarked: grid.markedPaper !== null,
    isPhoto,
    cropCode:
      loc.codeMargin || loc.codeDrift || loc.codeShift ? (index) => cropCode(image, on, index) : undefined,
    cropSoft: soft ? (index) => cropCode(soft, on, index) : undefined,
    cropLarge: (index) => cropCode(image, on, index, { size: 64 }),
  });
  update(grid, { ...seen, asRead: codes });
}

/** Cuts off a legend that the lattice ran on into; below a new end there may be more chips than below the one found. */
function endAboveLegend(
  ctx: EngineContext,
  run: RecognitionRun,
  chips: ChipStrip | null,
  found: GridGeometry,
): void {
  const { grid, picture } = run;
  const whole = { codes: grid.asRead, rows: grid.loc.rows, chips };
  const { codes, rows, trimmed, filled } = withoutLegend(ctx, run, whole);
  update(grid, { codes, rows, trimmed, filled: filled ?? grid.filled });
  const isShorter = ctx.setting('CHIP_RESCAN') && endOf(grid.loc, rows + 0.5) < endOf(found, found.rows);
  grid.chips = isShorter ? mergeStripRows(chips, chipStripFind(ctx, picture, { ...grid.loc, rows })) : chips;
}

const endOf = ({ originY, pitchY }: GridGeometry, rows: number): number => originY + rows * pitchY;

/** The chips under the chart, and what they tell of the model that reads its font. */
function routeByChips(ctx: EngineContext, { grid, picture, sessions }: RecognitionRun) {
  const route = ctx.setting('CHIP_ROUTE');
  const chips = route === 'off' ? null : (grid.chips ?? chipStripFind(ctx, picture, grid.loc));
  const hasSmallPrint = chips !== null && chips.medTextH <= ctx.setting('CHIP_ROUTE_TH');
  const isNamed = chips && sessions.cellFont && ctx.setting('FONT_ROUTE_ANCHOR');
  return {
    chips,
    forceSecond: (hasSmallPrint && route === 'on') || (grid.followsPrint && sessions.cell2X !== null),
    fontAnchor: isNamed ? new Set(clearlyNamed(picture, chips)) : null,
  };
}

const NO_LINES: OuterLines = { left: 0, right: 0, top: 0, bottom: 0 };

/** The lattice's box may have missed that many lines of cells. */
const MISSED = 2;

/** So many rows show whether a chart has lines. */
const SOME_ROWS = 24;

/** So many lines of cells around the lattice as there is room for, unless its lines are seen to end there. */
function linesAround({ grid: { loc }, picture }: RecognitionRun): OuterLines {
  const { originX, originY, pitchX, pitchY, cols, rows } = loc;
  const isLined = !picture.taken && hasLinedPaper(picture, { ...loc, rows: Math.min(rows, SOME_ROWS) });
  const fitting = (room: number, next: Partial<Box>) => {
    const lines = Math.max(0, Math.min(MISSED, Math.floor(room)));
    const beside = cutOut(gridOf(loc), { X: [0, cols - 1], Y: [0, rows - 1], ...next });
    return lines && isLined && hasLinedPaper(picture, beside) === false ? 0 : lines;
  };
  return {
    left: fitting(originX / pitchX, { X: [-1, -1] }),
    right: fitting((picture.w - originX) / pitchX - cols, { X: [cols, cols] }),
    top: fitting(originY / pitchY, { Y: [-1, -1] }),
    bottom: fitting((picture.h - originY) / pitchY - rows, { Y: [rows, rows] }),
  };
}

const widen = (loc: GridGeometry, { left, right, top, bottom }: OuterLines): GridGeometry => ({
  ...loc,
  originX: loc.originX - left * loc.pitchX,
  originY: loc.originY - top * loc.pitchY,
  cols: loc.cols + left + right,
  rows: loc.rows + top + bottom,
});

/** Takes lines off the lattice that turned out to hold no beads but a ruler's numbers, or nothing of the chart. */
function cutForeignLines(grid: RunGrid, doubtful: OuterLines): OuterLines {
  const { loc, cells, colours, asRead, logits, asPrinted } = grid;
  // The others' vote makes a ruler's numbers look like codes that were read surely.
  const lines = findForeignLines({ cells, codes: asRead, logits: asPrinted ?? logits }, loc.cols, doubtful);
  const kept = cellsInside(lines, loc.cols, loc.rows);
  if (kept.length === cells.length) return lines;
  const isKept = new Set(kept);
  grid.filled -= cells.filter((cell, i) => !isKept.has(i) && !isBlank(cell)).length;
  grid.cells = kept.map((i) => cells[i]);
  grid.colours = kept.map((i) => colours[i]);
  grid.asRead = kept.map((i) => asRead[i]);
  grid.logits = logits && pickCells(logits, kept);
  grid.asPrinted = asPrinted && {
    ...pickCells(asPrinted, kept),
    prints: kept.map((i) => asPrinted.prints[i]),
  };
  grid.loc = widen(loc, { left: -lines.left, right: -lines.right, top: -lines.top, bottom: -lines.bottom });
  return lines;
}

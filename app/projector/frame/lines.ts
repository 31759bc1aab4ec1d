import { clamp } from '../../shell/clamp.ts';
import type { ScreenSettings } from '../state.ts';
import type { Place, ProjectedPattern } from './placement.ts';
import { type Board, strokeLine } from './warp.ts';

/** Lines between the pattern's cells, turned and mirrored with it. */
export function drawGridLines(
  context: CanvasRenderingContext2D,
  board: Board,
  screen: ScreenSettings,
  pattern: ProjectedPattern,
  place: Place,
): void {
  if (screen.gridOn) drawEvery(1, screen.gridColor, screen.gridWidth);
  // The extra lines are for counting pegs on a board that lies straight.
  if (screen.auxGridOn && !board.warped)
    drawEvery(Math.max(2, Math.trunc(screen.auxGap)), screen.auxColor, screen.auxWidth);

  function drawEvery(gap: number, colour: string, wanted: number): void {
    const { cols, rows } = pattern;
    const draw = board.warped ? drawWarped : drawBar;
    context.globalAlpha = wanted < 1 ? Math.max(0.3, wanted) : 1; // a line thinner than a pixel is a paler one
    context.fillStyle = colour;
    context.strokeStyle = colour;
    context.lineWidth = Math.max(1, Math.round(wanted));
    for (const x of edges(cols, gap)) draw(context, board, place(x, 0), place(x, rows));
    for (const y of edges(rows, gap)) draw(context, board, place(0, y), place(cols, y));
  }
}

/** 0, gap, 2 · gap, … and always the last edge. */
function edges(size: number, gap: number): number[] {
  const inner = Array.from({ length: Math.ceil(size / gap) }, (_, i) => i * gap);
  return [...inner, size];
}

type Ends = readonly [column: number, row: number];

/** A filled bar of whole pixels stays crisp where a stroke would blur. */
function drawBar(context: CanvasRenderingContext2D, { cell, left, top }: Board, from: Ends, to: Ends): void {
  const width = context.lineWidth;
  const before = Math.floor(width / 2);
  const [x0, x1] = [from[0], to[0]].sort((one, other) => one - other);
  const [y0, y1] = [from[1], to[1]].sort((one, other) => one - other);
  context.fillRect(
    left + x0 * cell - before,
    top + y0 * cell - before,
    (x1 - x0) * cell + width,
    (y1 - y0) * cell + width,
  );
}

/** Only the part on the board: points far off it may lie behind the warp's horizon. */
function drawWarped(context: CanvasRenderingContext2D, board: Board, from: Ends, to: Ends): void {
  const { cols, rows } = board;
  const beside = (one: number, other: number, size: number) =>
    Math.max(one, other) < 0 || Math.min(one, other) > size;
  if (beside(from[0], to[0], cols) || beside(from[1], to[1], rows)) return;
  const share = (at: number, size: number) => clamp(at / size, 0, 1);
  strokeLine(
    context,
    board,
    [share(from[0], cols), share(from[1], rows)],
    [share(to[0], cols), share(to[1], rows)],
  );
}

import { clamp } from '../../shell/clamp.ts';
import type { ScreenSettings } from '../state.ts';
import type { Place, ProjectedPattern } from './placement.ts';
import { type Board, strokeLine } from './warp.ts';

/** Lines between the pattern's cells, turned and mirrored with it. */
export function drawGridLines(
  ctx: CanvasRenderingContext2D,
  board: Board,
  screen: ScreenSettings,
  pattern: ProjectedPattern,
  place: Place,
): void {
  if (screen.gridOn) drawEvery(1, screen.gridColor, screen.gridWidth);
  // The extra lines are for counting pegs on a board that lies straight.
  if (screen.auxGridOn && !board.warped)
    drawEvery(Math.max(2, Math.trunc(screen.auxGap)), screen.auxColor, screen.auxWidth);

  function drawEvery(gap: number, color: string, wanted: number): void {
    const { cols, rows } = pattern;
    const draw = board.warped ? drawWarped : drawBar;
    ctx.globalAlpha = wanted < 1 ? Math.max(0.3, wanted) : 1; // a line thinner than a pixel is a paler one
    ctx.fillStyle = color;
    ctx.strokeStyle = color;
    ctx.lineWidth = Math.max(1, Math.round(wanted));
    for (const x of edges(cols, gap)) draw(ctx, board, place(x, 0), place(x, rows));
    for (const y of edges(rows, gap)) draw(ctx, board, place(0, y), place(cols, y));
  }
}

/** 0, gap, 2 · gap, … and always the last edge. */
function edges(size: number, gap: number): number[] {
  const inner = Array.from({ length: Math.ceil(size / gap) }, (_, i) => i * gap);
  return [...inner, size];
}

type Ends = readonly [column: number, row: number];

/** A filled bar of whole pixels stays crisp where a stroke would blur. */
function drawBar(ctx: CanvasRenderingContext2D, { cell, ox, oy }: Board, from: Ends, to: Ends): void {
  const width = ctx.lineWidth;
  const before = Math.floor(width / 2);
  const [left, right] = [from[0], to[0]].sort((one, other) => one - other);
  const [top, bottom] = [from[1], to[1]].sort((one, other) => one - other);
  ctx.fillRect(
    ox + left * cell - before,
    oy + top * cell - before,
    (right - left) * cell + width,
    (bottom - top) * cell + width,
  );
}

/** Only the part on the board: points far off it may lie behind the warp's horizon. */
function drawWarped(ctx: CanvasRenderingContext2D, board: Board, from: Ends, to: Ends): void {
  const { cols, rows } = board;
  const beside = (one: number, other: number, size: number) =>
    Math.max(one, other) < 0 || Math.min(one, other) > size;
  if (beside(from[0], to[0], cols) || beside(from[1], to[1], rows)) return;
  const share = (at: number, size: number) => clamp(at / size, 0, 1);
  strokeLine(
    ctx,
    board,
    [share(from[0], cols), share(from[1], rows)],
    [share(to[0], cols), share(to[1], rows)],
  );
}

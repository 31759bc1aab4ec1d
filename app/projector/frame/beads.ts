import { isDone, litColors, type ProjectorPageState } from '../control/state.ts';
import { brighten, scaleColor } from './colours.ts';
import { drawGridLines } from './lines.ts';
import { type ProjectedPattern, placement } from './placement.ts';
import { _fillQuad, type Board, cellQuad, traceQuad, WHOLE_BOARD } from './warp.ts';

const HIDDEN_SHARE = 0.25;
const DONE_SHARE = 0.3;
const LIT_LIFT = 0.35;
const SQUARE_SHARE = 0.84;
const ROUND_SHARE = 0.9;

/** The pattern on its pegs. */
export function _drawImageLayer(
  ctx: CanvasRenderingContext2D,
  board: Board,
  page: ProjectorPageState,
  pattern: ProjectedPattern,
): void {
  const place = placement(page, pattern);
  const paint = beadPaint(page);
  const drawBead = beadDrawer(ctx, board, page);
  ctx.save();
  traceQuad(ctx, board, WHOLE_BOARD);
  ctx.clip();
  for (let y = 0; y < pattern.gridH; y++) {
    for (let x = 0; x < pattern.gridW; x++) {
      const hex = pattern.grid[y]?.[x];
      if (!hex) continue;
      const [column, row] = place(x + 0.5, y + 0.5).map(Math.floor);
      if (column < 0 || row < 0 || column >= board.cols || row >= board.rows) continue;
      drawBead(column, row, paint(hex));
    }
  }
  drawGridLines(ctx, board, page.rs, pattern, place);
  ctx.restore();
}

/** The light that each colour gets. */
function beadPaint(page: ProjectorPageState): (hex: string) => string {
  const { colorMode, customColor, customHlOn, customHlColor, relativeHl, bgColor } = page.rs;
  const lit = litColors(page).curColor?.hex.toLowerCase();
  const choose = (hex: string): string => {
    if (lit === undefined) return isDone(page, hex) ? scaleColor(hex, DONE_SHARE) : hex;
    if (hex.toLowerCase() !== lit) return relativeHl ? scaleColor(hex, HIDDEN_SHARE) : bgColor;
    if (colorMode === 'white') return '#ffffff';
    if (colorMode === 'custom') return customColor;
    return customHlOn ? customHlColor : brighten(hex, LIT_LIFT);
  };
  const chosen = new Map<string, string>();
  return (hex) => {
    const paint = chosen.get(hex) ?? choose(hex);
    chosen.set(hex, paint);
    return paint;
  };
}

type DrawBead = (column: number, row: number, color: string) => void;

function beadDrawer(ctx: CanvasRenderingContext2D, board: Board, { rs }: ProjectorPageState): DrawBead {
  const { cell, ox, oy } = board;
  const { seamless, square, bgColor } = rs;
  const outer = rs.outerScale / 100;
  const hollow = rs.innerHollow / 100;

  if (board.warped) {
    const share = outer * (seamless ? 1 : square ? SQUARE_SHARE : ROUND_SHARE);
    return (column, row, color) => {
      _fillQuad(ctx, board, cellQuad(board, column, row, share), color);
      if (hollow > 0) _fillQuad(ctx, board, cellQuad(board, column, row, share * hollow), bgColor);
    };
  }

  if (!seamless && !square) {
    const radius = Math.max(0.5, cell * 0.42 * outer);
    const disc = (column: number, row: number, size: number, color: string) => {
      ctx.fillStyle = color;
      ctx.beginPath();
      ctx.arc(ox + (column + 0.5) * cell, oy + (row + 0.5) * cell, size, 0, 2 * Math.PI);
      ctx.fill();
    };
    return (column, row, color) => {
      disc(column, row, radius, color);
      if (hollow > 0) disc(column, row, Math.max(0.2, radius * hollow), bgColor);
    };
  }

  const side = Math.max(1, Math.round(cell * outer * (seamless ? 1 : SQUARE_SHARE)));
  const gap = Math.floor((cell - side) / 2);
  const hole = Math.max(1, Math.round(side * hollow));
  const holeGap = gap + Math.floor((side - hole) / 2);
  return (column, row, color) => {
    const x = ox + column * cell;
    const y = oy + row * cell;
    ctx.fillStyle = color;
    ctx.fillRect(x + gap, y + gap, side, side);
    if (hollow > 0) {
      ctx.fillStyle = bgColor;
      ctx.fillRect(x + holeGap, y + holeGap, hole, hole);
    }
  };
}

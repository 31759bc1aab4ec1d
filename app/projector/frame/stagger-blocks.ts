import { clamp } from '../../shell/clamp.ts';
import { type Board, cellQuad, fillQuad, strokeQuad } from './warp.ts';

/** Their rows, left to right: T, L, S, O and I. */
const SHAPES = ['### .#.', '#. #. ##', '.## ##.', '## ##', '####'].map((shape) =>
  shape
    .split(' ')
    .flatMap((row, down) => [...row].flatMap((peg, right) => (peg === '#' ? [[right, down]] : []))),
);
const COLOURS = '#34c759 #ff9500 #007aff #ff2d55 #af52de #ffcc00 #5ac8fa #ff3b30 #30b0c0 #8e8e93'.split(' ');
/** Corners, middles of the edges, and the centre. */
const MARKS = [0, 0.5, 1].flatMap((v) => [0, 0.5, 1].map((u) => [u, v] as const));
const ZONES = 9;
const TRIES = 20;

export interface Block {
  /** The cell that the shape is laid out from; the shape begins one column left of it. */
  column: number;
  row: number;
  shape: number;
  colour: string;
}

/** Blocks of four pegs at fixed marks and scattered between them: neighbours that are easy to tell apart on the board. */
export function drawStaggerBlocks(context: CanvasRenderingContext2D, board: Board, colour: string): void {
  const outline = Math.max(1, Math.round(board.cell * 0.14));
  for (const block of staggerBlocks(board.cols, board.rows, colour)) {
    for (const [right, down] of SHAPES[block.shape]) {
      const column = block.column + right - 1;
      const row = block.row + down;
      if (column < 0 || row < 0 || column >= board.cols || row >= board.rows) continue;
      const quad = cellQuad(board, column, row);
      fillQuad(context, board, quad, block.colour);
      strokeQuad(context, board, quad, '#ffffff', outline);
    }
  }
}

export function staggerBlocks(cols: number, rows: number, colour: string): Block[] {
  const anchor = (u: number, v: number) => ({
    column: Math.round(u * (cols - 1)),
    row: Math.round(v * (rows - 1)),
  });
  const blocks: Block[] = MARKS.map(([u, v], i) => ({ ...anchor(u, v), shape: i % SHAPES.length, colour }));

  const random = sameEveryTime();
  const placed: (readonly [number, number])[] = [...MARKS];
  const perZone = clamp(Math.round((cols * rows) / 60 / ZONES), 2, 4);
  const gap = 4 / Math.max(cols, rows);
  for (let zone = 0; zone < ZONES; zone++) {
    for (let i = 0; i < perZone; i++) {
      const point = freePoint((zone % 3) / 3, Math.floor(zone / 3) / 3);
      if (!point) continue;
      placed.push(point);
      const shape = Math.floor(random() * SHAPES.length);
      blocks.push({ ...anchor(...point), shape, colour: COLOURS[Math.floor(random() * COLOURS.length)] });
    }
  }
  return blocks;

  function freePoint(left: number, top: number): readonly [number, number] | null {
    for (let attempt = 0; attempt < TRIES; attempt++) {
      const [u, v] = [left + random() / 3, top + random() / 3];
      if (placed.every(([x, y]) => Math.hypot(u - x, v - y) >= gap)) return [u, v];
    }
    return null;
  }
}

/** Numbers from 0 to 1 that are the same for every frame, so the blocks stand still. */
function sameEveryTime(): () => number {
  let seed = 987654321;
  return () => {
    seed = (seed * 1103515245 + 12345) % 2 ** 31; // rounded as a double, on purpose: the picture rests on it
    return seed / (2 ** 31 - 1);
  };
}

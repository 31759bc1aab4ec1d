import type { Cell } from '../pattern/types.ts';
import { clamp } from '../shell/clamp.ts';
import type { Point } from '../shell/homography.ts';
import type { BeadingGuide, DraggedBox } from './types.ts';

/** Empty cells drawn around the board. */
export const PAD = 1;

/** Layout pixels that a ruler beside the pegs is wide. */
export const RULER = 18;

/** Cells from `x0`, `y0` up to but without `x1`, `y1`. */
export interface Area {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** The whole board, centred, with a little air around it. */
export function fitView(board: number, width: number, height: number) {
  const span = board + 2 * PAD;
  const scale = (Math.min(width, height) / span) * 0.96;
  return { scale, panX: (width - span * scale) / 2, panY: (height - span * scale) / 2 };
}

/** The board with its margin, in its own coordinates. */
export const boardArea = ({ board }: BeadingGuide): Area => ({
  x0: 0,
  y0: 0,
  x1: board + 2 * PAD,
  y1: board + 2 * PAD,
});

/** The pattern's cells on a screen of this size. */
export function visibleBounds(guide: BeadingGuide, width: number, height: number): Area {
  return {
    x0: Math.max(0, Math.floor(-guide.panX / guide.scale - guide.firstColumn)),
    y0: Math.max(0, Math.floor(-guide.panY / guide.scale - guide.firstRow)),
    x1: Math.min(guide.cols, Math.ceil((width - guide.panX) / guide.scale - guide.firstColumn)),
    y1: Math.min(guide.rows, Math.ceil((height - guide.panY) / guide.scale - guide.firstRow)),
  };
}

/** The pattern's cell under a point of the screen; null outside the pattern. */
export function cellUnder(guide: BeadingGuide, point: Point): Cell | null {
  const [x, y] = cellAt(guide, point);
  return x >= 0 && x < guide.cols && y >= 0 && y < guide.rows ? [x, y] : null;
}

/** The pattern's cell nearest to a point of the screen. */
export function nearestCell(guide: BeadingGuide, point: Point): Cell {
  const [x, y] = cellAt(guide, point);
  return [clamp(x, 0, guide.cols - 1), clamp(y, 0, guide.rows - 1)];
}

const cellAt = (guide: BeadingGuide, { x, y }: Point): Cell => [
  Math.floor((x - guide.panX) / guide.scale - guide.firstColumn),
  Math.floor((y - guide.panY) / guide.scale - guide.firstRow),
];

/** The pattern's blocks in the order in which they are beaded; a block's place in it is its number. */
export function blocksOf({ cols, rows, block }: BeadingGuide) {
  const { width, height, dir } = block;
  const across = Math.max(1, Math.ceil(cols / width));
  const down = Math.max(1, Math.ceil(rows / height));
  const order: Area[] = [];
  for (let row = 0; row < down; row++) {
    for (let step = 0; step < across; step++) {
      const [x0, y0] = [(dir === 'left' ? step : across - 1 - step) * width, row * height];
      order.push({ x0, y0, x1: Math.min(x0 + width, cols), y1: Math.min(y0 + height, rows) });
    }
  }
  return { order, across, down };
}

/** The selected block while blocks are on. */
export const activeBounds = (guide: BeadingGuide): Area | null =>
  (guide.block.on && blocksOf(guide).order[guide.block.active]) || null;

export const isInside = (area: Area, x: number, y: number): boolean =>
  x >= area.x0 && x < area.x1 && y >= area.y0 && y < area.y1;

export const overlap = (one: Area, other: Area): Area => ({
  x0: Math.max(one.x0, other.x0),
  y0: Math.max(one.y0, other.y0),
  x1: Math.min(one.x1, other.x1),
  y1: Math.min(one.y1, other.y1),
});

/** The cells of a box that was dragged in whatever direction. */
export const boxArea = ({ x0, y0, x1, y1 }: DraggedBox): Area => ({
  x0: Math.min(x0, x1),
  y0: Math.min(y0, y1),
  x1: Math.max(x0, x1) + 1,
  y1: Math.max(y0, y1) + 1,
});

/**
 * Turns the pattern left to right with all that is marked on it. The rows are shared with the neighbours, which so see
 * it turned too. The blocks stay where they are: what was marked in one moves to the opposite one of its row.
 */
export function mirrorGeometry(guide: BeadingGuide): void {
  for (const row of guide.hexGrid) row.reverse();
  guide.mark.set = new Set(
    [...guide.mark.set].map((cell) => {
      const x = cell % guide.cols;
      return cell - x + (guide.cols - 1 - x);
    }),
  );
  const { order, across } = blocksOf(guide);
  const opposite = (position: number) => position - (position % across) + (across - 1 - (position % across));
  const exists = (position: number) => position >= 0 && position < order.length;
  guide.block.done = new Set([...guide.block.done].filter(exists).map(opposite));
  if (exists(guide.block.active)) guide.block.active = opposite(guide.block.active);
  guide.mirrored = !guide.mirrored;
}

/** Every how many pegs a ruler is labelled, so that its labels keep `gap` pixels apart: 1, 2, 5, 10, 20 … */
export function rulerStep(scale: number, gap: number): number {
  if (scale >= gap) return 1;
  const least = gap / scale;
  const power = 10 ** Math.floor(Math.log10(least));
  return power * ([1, 2, 5].find((digit) => digit * power >= least) ?? 10);
}

/** Numbers the beads to count along each row or column, and reports those of the visible cells. */
export function countBeads(
  guide: BeadingGuide,
  visible: Area,
  report: (x: number, y: number, number: number) => void,
): void {
  const counted = activeBounds(guide) ?? { x0: 0, y0: 0, x1: guide.cols, y1: guide.rows };
  const shown = overlap(visible, counted);
  const count = (x: number, y: number, counters: Map<string, number>) => {
    const hex = guide.hexGrid[y][x];
    if (!hex || (guide.currentHex && hex !== guide.currentHex)) return;
    const number = (counters.get(hex) ?? 0) + 1;
    counters.set(hex, number);
    if (isInside(shown, x, y)) report(x, y, number);
  };
  if (guide.countMode === 1) {
    for (let y = shown.y0; y < shown.y1; y++) {
      const counters = new Map<string, number>();
      for (let x = counted.x0; x < shown.x1; x++) count(x, y, counters);
    }
  } else if (guide.countMode === 2) {
    for (let x = shown.x0; x < shown.x1; x++) {
      const counters = new Map<string, number>();
      for (let y = counted.y0; y < shown.y1; y++) count(x, y, counters);
    }
  }
}

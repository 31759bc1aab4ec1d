import { clamp } from '../../shell/clamp.ts';
import type { Box } from '../fitted-lattice.ts';

export type Corner = 'nw' | 'ne' | 'sw' | 'se';

/** No box is narrower or lower, in per cent of the picture. */
const SMALLEST = 4;

/** The box as a finger leaves it that took it at a corner, or whole, and went so many per cent. */
export function dragged(box: Box, held: Corner | null, right: number, down: number): Box {
  const { L, R, T, B } = box;
  if (!held) {
    const dx = clamp(right, -L, 100 - R);
    const dy = clamp(down, -T, 100 - B);
    return { L: L + dx, R: R + dx, T: T + dy, B: B + dy };
  }
  return {
    L: held.endsWith('w') ? clamp(L + right, 0, R - SMALLEST) : L,
    R: held.endsWith('e') ? clamp(R + right, L + SMALLEST, 100) : R,
    T: held.startsWith('n') ? clamp(T + down, 0, B - SMALLEST) : T,
    B: held.startsWith('s') ? clamp(B + down, T + SMALLEST, 100) : B,
  };
}

/** The lines of a lattice in per cent of the picture, and how near a side must come to be caught by one. */
export interface Lines {
  vertical: number[];
  horizontal: number[];
  reachX: number;
  reachY: number;
}

/** The nearest line within reach, else the value itself. */
function snapped(value: number, lines: readonly number[], reach: number): number {
  let best = value;
  let distance = reach + 0.01;
  for (const line of lines) {
    if (Math.abs(line - value) >= distance) continue;
    best = line;
    distance = Math.abs(line - value);
  }
  return best;
}

/** The box with those of its sides on lines that are near one. */
export function snapSides(box: Box, lines: Lines, sides = 'LRTB'): Box {
  const { vertical, horizontal, reachX, reachY } = lines;
  if (!vertical.length || !horizontal.length) return box;
  const side = (name: keyof Box, along: number[], reach: number) =>
    sides.includes(name) ? snapped(box[name], along, reach) : box[name];
  return {
    L: side('L', vertical, reachX),
    R: side('R', vertical, reachX),
    T: side('T', horizontal, reachY),
    B: side('B', horizontal, reachY),
  };
}

const SIDES: Record<Corner, string> = { nw: 'LT', ne: 'RT', sw: 'LB', se: 'RB' };

export const snapCorner = (box: Box, corner: Corner, lines: Lines): Box =>
  snapSides(box, lines, SIDES[corner]);

/** A box that is moved keeps its size: the side nearest to a line brings the others along. */
export function snapMoved(box: Box, lines: Lines): Box {
  const onLines = snapSides(box, lines);
  const steps = (['L', 'R', 'T', 'B'] as const).map((side) => ({ side, by: onLines[side] - box[side] }));
  const { side, by } = steps.reduce((best, step) => (Math.abs(step.by) < Math.abs(best.by) ? step : best));
  const isAcross = side === 'L' || side === 'R';
  return dragged(box, null, isAcross ? by : 0, isAcross ? 0 : by);
}

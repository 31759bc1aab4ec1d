import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import type { Sample } from '../math/surface.ts';
import type { Axis, AxisCells } from './axis.ts';

/** Cells from one place at which lines are looked for to the next, and how many around it are looked at. */
const STEP = 3;
const AROUND = 2;
/** From place to place lines stray by no more, in pitches, and seldom by so much. */
const STRAY = 0.3;
const SELDOM = 0.3;
/** Lines that stand out less from what lies beside them prove nothing. */
const CLEAR = 1.15;
/** Enough places to tell a sheet's shape by, and the share of all that must be clear. */
const ENOUGH = 20;
const MOST = 0.4;
/** Pixels beside a line at which it is still seen. */
const WIDE = 3;
/** Strong edges count no more than those of a faint line. */
const MAX_EDGE = 12;
/** Where cells are looked at across their lines: above and below their codes. */
const BESIDE_CODES = [0.08, 0.12, 0.16, 0.2, 0.24, 0.28, 0.72, 0.76, 0.8, 0.84, 0.88, 0.92];

/**
 * By how many pitches a lattice's lines are shifted from where they should be, at places all over it. They are followed
 * from the middle outwards, since at a bent sheet's edges they can lie a whole cell off. Null when too few are clear.
 */
export function followLines(
  image: PixelImage,
  along: AxisCells,
  across: AxisCells,
  axis: Axis,
): Sample[] | null {
  const edges = Array.from({ length: across.count }, (_, cell) => edgesWithin(image, axis, across, cell));
  const columns = Math.floor(along.count / STEP) + 1;
  const rows = Math.floor((across.count - 1) / STEP) + 1;
  const shifts = new Map<number, number>();
  const samples: Sample[] = [];
  for (const place of fromTheMiddle(columns, rows)) {
    const [column, row] = [place % columns, Math.floor(place / columns)];
    const beside = [
      column > 0 ? shifts.get(place - 1) : undefined,
      column < columns - 1 ? shifts.get(place + 1) : undefined,
      shifts.get(place - columns),
      shifts.get(place + columns),
    ].filter((shift) => shift !== undefined);
    const expected = beside.reduce((sum, shift) => sum + shift, 0) / Math.max(1, beside.length);
    const [line, cell] = [column * STEP, row * STEP];
    const { shift, clearness } = findLines(edges, along, line, cell, expected);
    const isClear = clearness >= CLEAR;
    shifts.set(place, isClear ? shift : expected);
    if (isClear) {
      const u = (2 * line) / along.count - 1;
      const v = (2 * (cell + 0.5)) / across.count - 1;
      samples.push({ u, v, value: shift, weight: Math.min(1, clearness - 1) });
    }
  }
  return samples.length >= Math.max(ENOUGH, MOST * shifts.size) ? samples : null;
}

function fromTheMiddle(columns: number, rows: number): number[] {
  const distance = (place: number) =>
    Math.hypot((place % columns) - (columns - 1) / 2, Math.floor(place / columns) - (rows - 1) / 2);
  return [...Array(columns * rows).keys()].sort((a, b) => distance(a) - distance(b));
}

/** How clearly the picture changes along an axis, seen within one line of cells: as a step or as a line between them. */
function edgesWithin({ rgb, w, h }: PixelImage, axis: Axis, across: AxisCells, cell: number): Float32Array {
  const [size, step, acrossSize, acrossStep] = axis === 'X' ? [w, 3, h, w * 3] : [h, w * 3, w, 3];
  const luma = new Float32Array(size);
  const steps = new Float32Array(size);
  const lines = new Float32Array(size);
  const limit = (change: number) => Math.max(-MAX_EDGE, Math.min(MAX_EDGE, change));
  for (const part of BESIDE_CODES) {
    const at = Math.round(across.origin + (cell + part) * across.pitch);
    const from = Math.max(0, Math.min(acrossSize - 1, at)) * acrossStep;
    for (let i = 0; i < size; i++) luma[i] = luma709(rgb, from + i * step);
    for (let i = WIDE; i < size - WIDE; i++) {
      const before = (luma[i - 2] + luma[i - 3]) / 2;
      const after = (luma[i + 2] + luma[i + 3]) / 2;
      steps[i] += limit(after - before);
      lines[i] += limit(luma[i] - (before + after) / 2);
    }
  }
  return steps.map((change, i) => Math.max(Math.abs(change), Math.abs(lines[i])));
}

/** By how many pitches the lines around a place are shifted, searched around what is expected there. */
function findLines(
  edges: Float32Array[],
  { origin, pitch }: AxisCells,
  line: number,
  cell: number,
  expected: number,
) {
  const reach = Math.max(1, Math.round(STRAY * pitch));
  const sums = new Float64Array(2 * (reach + WIDE) + 1);
  for (let j = Math.max(0, cell - AROUND); j <= Math.min(edges.length - 1, cell + AROUND); j++) {
    for (let i = line - AROUND; i <= line + AROUND; i++) {
      const first = Math.round(origin + (i + expected) * pitch) - reach - WIDE;
      for (let k = 0; k < sums.length; k++) sums[k] += edges[j][first + k] ?? 0;
    }
  }
  // A line is seen from some pixels on either side: it lies in their middle.
  const likely = Float64Array.from({ length: 2 * reach + 1 }, (_, k) => {
    const around = sums.subarray(k, k + 2 * WIDE + 1).reduce((a, b) => a + b, 0);
    return around * (1 - SELDOM * ((k - reach) / reach) ** 2);
  });
  const top = likely.indexOf(Math.max(...likely));
  const mean = likely.reduce((a, b) => a + b, 0) / likely.length;
  return { shift: expected + (top - reach) / pitch, clearness: likely[top] / (mean || 1) };
}

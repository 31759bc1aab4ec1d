import { type Axis, type AxisCells, type Lattice, other } from '../geometry/axis.ts';
import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';

/** How clearly the borders between a lattice's cells are printed, in levels of brightness. */
export interface Borders {
  /** The border before cell `line` of an axis, beside the `across`-th line of cells; one more than there are cells. */
  at(line: number, across: number): number;
}

/** A border's own length is read in its middle part only: where four cells meet, other borders cross it. */
const FROM = 0.2;
const TO = 0.8;
const SAMPLES = 12;
/** Pixels from a border at which the cells beside it are read. */
const BESIDE = 2;

/**
 * Measures the borders that cut an axis, each as the larger of the step from cell to cell and of a line between them.
 * With `shift` the same is measured so many cells further on, where no border should be.
 */
export function measureBorders(image: PixelImage, lattice: Lattice, axis: Axis, shift = 0): Borders {
  const along = lattice[axis];
  const across = lattice[other(axis)];
  const [size, step, acrossSize, acrossStep] =
    axis === 'X' ? [image.w, 3, image.h, image.w * 3] : [image.h, image.w * 3, image.w, 3];
  const slack = Math.max(1, Math.round(0.06 * along.pitch));
  const reach = BESIDE + 1 + slack;
  const { rgb } = image;
  const strengths = new Float32Array((along.count + 1) * across.count);
  const profile = new Float64Array(2 * reach + 1);
  for (let cell = 0; cell < across.count; cell++) {
    const places = samplesOf(across, cell, acrossSize);
    if (places.length < 3) continue;
    for (let line = 0; line <= along.count; line++) {
      const middle = Math.round(along.origin + (line + shift) * along.pitch);
      if (middle < 0 || middle >= size) continue;
      for (let i = 0; i < profile.length; i++) {
        const at = Math.max(0, Math.min(size - 1, middle + i - reach)) * step;
        let light = 0;
        for (let j = 0; j < places.length; j++) light += luma709(rgb, at + places[j] * acrossStep);
        profile[i] = light;
      }
      strengths[cell * (along.count + 1) + line] = strongest(profile) / places.length;
    }
  }
  return { at: (line, cell) => strengths[cell * (along.count + 1) + line] };
}

function samplesOf({ origin, pitch }: AxisCells, cell: number, size: number): number[] {
  const from = Math.max(0, Math.round(origin + (cell + FROM) * pitch));
  const to = Math.min(size - 1, Math.round(origin + (cell + TO) * pitch));
  const step = Math.max(1, Math.floor((to - from) / SAMPLES));
  const places = [];
  for (let at = from; at <= to; at += step) places.push(at);
  return places;
}

/** The clearest step or line anywhere in a profile, leaving room for what lies beside it. */
function strongest(profile: Float64Array): number {
  let best = 0;
  for (let i = BESIDE + 1; i < profile.length - BESIDE - 1; i++) {
    const before = (profile[i - BESIDE] + profile[i - BESIDE - 1]) / 2;
    const after = (profile[i + BESIDE] + profile[i + BESIDE + 1]) / 2;
    best = Math.max(best, Math.abs(after - before), Math.abs(profile[i] - (before + after) / 2));
  }
  return best;
}

/** A cell's middle is looked at in so many parts, across and down. */
const PARTS = 3;

const partAt = ({ origin, pitch }: AxisCells, cell: number, part: number): number =>
  Math.round(origin + (cell + FROM + (part * (TO - FROM)) / PARTS) * pitch);

/** Whether nothing is printed in a cell's middle, as far as the picture shows that. */
export function isPlainCell(
  { rgb, w, h }: PixelImage,
  { X, Y }: Lattice,
  column: number,
  row: number,
): boolean {
  let low = 255;
  let high = 0;
  for (let part = 0; part < PARTS * PARTS; part++) {
    const [u, v] = [part % PARTS, Math.floor(part / PARTS)];
    const [left, right] = [Math.max(0, partAt(X, column, u)), Math.min(w - 1, partAt(X, column, u + 1))];
    const [top, bottom] = [Math.max(0, partAt(Y, row, v)), Math.min(h - 1, partAt(Y, row, v + 1))];
    if (left > right || top > bottom) continue;
    let sum = 0;
    for (let y = top; y <= bottom; y++) {
      for (let x = left; x <= right; x++) sum += luma709(rgb, (y * w + x) * 3);
    }
    const mean = sum / ((right - left + 1) * (bottom - top + 1));
    low = Math.min(low, mean);
    high = Math.max(high, mean);
  }
  return low <= high && high - low < 12;
}

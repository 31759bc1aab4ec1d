import { median } from '../math/numeric.ts';
import { type EdgeStrips, STRIP } from './edge-strips.ts';
import type { Direction } from './lean.ts';

/** A small square of a picture, and how much the lines in it lean: sideways per pixel of their length. */
export interface Tile extends Record<Direction, number> {
  /** Where its middle lies from the picture's. */
  x: number;
  y: number;
  /** How much it looks like part of the chart that the picture was taken of. */
  weight: number;
}

/** Pixels along each side of a tile: a few cells of a chart. */
export const TILE = 96;
const DEPTH = TILE / STRIP;
/** A sheet turned by 15° and photographed from low down leans no more. */
const MAX_LEAN = 0.5;
/** Moves the ends of a tile's lines by a pixel and a half. */
const STEP = 1.5 / TILE;
const STEPS = Math.floor(MAX_LEAN / STEP);
/** So much better than most leans the best one must fit, or there are no lines. */
const MIN_CLARITY = 1.8;
/** On average over a tile; paler than any print. */
const MIN_INK = 0.5;

/** The tiles of a picture that have lines both ways, as charts do, and tables and shadows don't. */
export function findTiles({ upright, level }: Record<Direction, EdgeStrips>): Tile[] {
  const [w, h] = [upright.length, level.length];
  const tiles: Tile[] = [];
  for (const y of places(h)) {
    for (const x of places(w)) {
      const up = measureLean(upright, x, y);
      const across = up && measureLean(level, y, x);
      if (!across) continue;
      const [dx, dy] = [x + (TILE - w) / 2, y + (TILE - h) / 2];
      // People point their camera at the chart, and nothing around it is printed so densely.
      const offCentre = 2 * Math.hypot(dx / w, dy / h);
      const weight = Math.min(up.ink, across.ink) ** 3 * Math.max(0.1, 1.2 - 1.1 * offCentre);
      tiles.push({ x: dx, y: dy, upright: up.lean, level: across.lean, weight });
    }
  }
  return tiles;
}

/** Where tiles start along a side, as many as fit, in its middle. Strips have to start there too. */
function places(length: number): number[] {
  const count = Math.floor(length / TILE);
  const first = Math.floor((length - count * TILE) / 2 / STRIP) * STRIP;
  return Array.from({ length: count }, (_, i) => first + i * TILE);
}

/** The lean at which the edges of a tile fall together best; null where no lean stands out. */
function measureLean(
  strips: EdgeStrips,
  along: number,
  across: number,
): { lean: number; ink: number } | null {
  const { edges, length } = strips;
  const contrasts = new Float32Array(2 * STEPS + 1);
  const starts = new Int32Array(DEPTH);
  let ink = 0;
  for (let i = 0; i < contrasts.length; i++) {
    for (let strip = 0; strip < DEPTH; strip++) {
      const shift = Math.round((strip + 0.5 - DEPTH / 2) * STRIP * (i - STEPS) * STEP);
      const start = Math.max(0, Math.min(length - TILE, along + shift));
      starts[strip] = (across / STRIP + strip) * length + start;
    }
    let sum = 0;
    let squares = 0;
    for (let t = 0; t < TILE; t++) {
      let value = 0;
      for (let strip = 0; strip < DEPTH; strip++) value += edges[starts[strip] + t];
      sum += value;
      squares += value * value;
    }
    contrasts[i] = squares / TILE - (sum / TILE) ** 2;
    if (i === 0) ink = sum / TILE / TILE;
    if (ink < MIN_INK) return null;
  }
  const best = contrasts.indexOf(Math.max(...contrasts));
  if (contrasts[best] < MIN_CLARITY * (median(contrasts) + 1)) return null;
  return { lean: (best - STEPS + peakOffset(contrasts, best)) * STEP, ink };
}

/** How far the top of the parabola through a peak and its neighbours lies from the peak. */
function peakOffset(values: Float32Array, peak: number): number {
  if (peak === 0 || peak === values.length - 1) return 0;
  const bend = values[peak - 1] - 2 * values[peak] + values[peak + 1];
  return bend ? (values[peak - 1] - values[peak + 1]) / (2 * bend) : 0;
}

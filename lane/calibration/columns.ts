import type { EngineContext } from '../core/context.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';

/** Columns placed by their print. */
export interface ColumnProposal {
  originX: number;
  pitchX: number;
}

const MIN_COLS = 30;
const ENDS = 10;
const INK = 120;
/** Pixels by which print may begin beside its cell's border. */
const REACH = 2;
/** The moves that are tried: of the origin in pixels, of the pitch in thousandths. */
const SHIFTS = { from: -10, to: 4 };
const STRETCHES = { from: -14, to: 4 };
const STEP = 0.5;
const MIN_DRIFT = 4;

/**
 * Where colour blocks without lines were measured, codes may follow a slightly other pitch, and run out of their cells
 * at the far end. Looks for columns whose borders meet the left edges of the print; null when none fit clearly better.
 */
export function calibCols(
  { setting }: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
): ColumnProposal | null {
  const { originX, originY, pitchX, pitchY, cols, rows } = loc;
  if (!setting('COLCALIB') || cols < MIN_COLS || !(pitchX > 0) || !rows) return null;
  const top = Math.max(0, Math.floor(originY));
  const bottom = Math.min(image.h - 1, Math.ceil(originY + rows * pitchY));
  if (bottom - top < 20) return null;
  const edges = printEdges(image, top, bottom);
  if (edges.length < 0.5 * cols) return null;

  const isEdge = edgeFinder(edges, image.w);
  const fitOf = (shift: number, stretch: number): number => {
    const pitch = pitchX * (1 + stretch / 1000);
    let met = 0;
    for (let column = ENDS; column < cols - ENDS; column++) {
      if (isEdge(originX + shift + column * pitch)) met++;
    }
    return met / (cols - 2 * ENDS);
  };
  const now = fitOf(0, 0);
  let best = { shift: 0, stretch: 0, fit: now };
  for (let shift = SHIFTS.from; shift <= SHIFTS.to; shift += STEP) {
    if (Math.abs(shift) > 0.35 * pitchX) continue;
    for (let stretch = STRETCHES.from; stretch <= STRETCHES.to; stretch += STEP) {
      const fit = fitOf(shift, stretch);
      if (fit > best.fit) best = { shift, stretch, fit };
    }
  }

  const { shift, stretch, fit } = best;
  const pitch = pitchX * (1 + stretch / 1000);
  const back = (move: number) => (move < 0 ? 2 : -2);
  const beside = Math.max(fitOf(shift, stretch + back(stretch)), fitOf(shift + back(shift), stretch), now);
  // Where it gets better and better up to the end of what was tried, it isn't the print that fits.
  const outermost = Math.max(
    fitOf(SHIFTS.from, stretch),
    fitOf(SHIFTS.to, stretch),
    fitOf(shift, STRETCHES.from),
    fitOf(shift, STRETCHES.to),
  );
  const isFar = (Math.abs(stretch) / 1000) * pitchX * (cols - 1) + Math.abs(shift) >= MIN_DRIFT;
  const isInside = originX + shift >= 0 && originX + shift + cols * pitch <= image.w;
  return isFar && fit >= 1.06 * beside && outermost < fit && isInside
    ? { originX: originX + shift, pitchX: pitch }
    : null;
}

/** The first columns of all runs of at least three with print in them. */
function printEdges({ rgb, w }: PixelImage, top: number, bottom: number): number[] {
  const ink = new Uint32Array(w);
  for (let y = top; y <= bottom; y++) {
    for (let x = 0, i = y * w * 3; x < w; x++, i += 3) {
      if (rgb[i] < INK && rgb[i + 1] < INK && rgb[i + 2] < INK) ink[x]++;
    }
  }
  const least = Math.max(2, 0.015 * (bottom - top));
  const edges: number[] = [];
  let start = -1;
  for (let x = 0; x < w; x++) {
    const isInked = ink[x] >= least;
    if (isInked && start < 0) start = x;
    if (!isInked && start >= 0) {
      if (x - start >= 3) edges.push(start);
      start = -1;
    }
  }
  return edges;
}

/** Tells whether an edge lies near a place; tried many thousand times, so places between pixels are looked up. */
function edgeFinder(edges: readonly number[], width: number): (place: number) => boolean {
  const next = new Int32Array(width + 1);
  let at = edges.length;
  for (let x = width; x >= 0; x--) {
    while (at > 0 && edges[at - 1] >= x) at--;
    next[x] = at;
  }
  return (place) => {
    const from = Math.max(0, Math.ceil(place - REACH));
    return from <= width && edges[next[from]] <= place + REACH;
  };
}

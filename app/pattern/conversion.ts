import { rgbToHex } from '../../lane/colour/lab.ts';
import { getCellSize } from './cell-size.ts';
import { nearestIn } from './colour.ts';
import { countBead } from './counts.ts';
import type { Bead, ColorMap, PaletteEntry, PixelData, SampledColor } from './types.ts';

export interface GridSize {
  cols: number;
  rows: number;
}

/** The picture's long side gets `long` cells, the short side its share, but never less than one. */
export function gridFor(width: number, height: number, long: number): GridSize {
  const short = Math.max(1, Math.round((long * Math.min(width, height)) / Math.max(width, height)));
  return width > height ? { cols: long, rows: short } : { cols: short, rows: long };
}

/** The pixels `from` up to but not including `to` that cell `index` of `cells` covers: at least one. */
export function cellSpan(index: number, cells: number, pixels: number): [from: number, to: number] {
  const from = Math.floor((index * pixels) / cells);
  return [from, Math.max(from + 1, Math.floor(((index + 1) * pixels) / cells))];
}

/** Red, green, blue and alpha of every cell, row by row; all zero where the picture is transparent. */
export type CellSamples = Uint8ClampedArray;

const FAINT = 8;

/** Writes the mean colours of one row of cells, from the RGBA pixels of the band of the picture that they cover. */
export function sampleRow(band: ImageData, cols: number, samples: CellSamples, gy: number): void {
  const { data, width, height } = band;
  for (let gx = 0; gx < cols; gx++) {
    const [left, right] = cellSpan(gx, cols, width);
    let red = 0;
    let green = 0;
    let blue = 0;
    let alpha = 0;
    let count = 0;
    for (let y = 0; y < height; y++) {
      for (let at = (y * width + left) * 4, end = (y * width + right) * 4; at < end; at += 4) {
        if (data[at + 3] < FAINT) continue;
        red += data[at];
        green += data[at + 1];
        blue += data[at + 2];
        alpha += data[at + 3];
        count++;
      }
    }
    if (count === 0) continue;
    const cell = (gy * cols + gx) * 4;
    samples[cell] = Math.round(red / count);
    samples[cell + 1] = Math.round(green / count);
    samples[cell + 2] = Math.round(blue / count);
    samples[cell + 3] = Math.round(alpha / count);
  }
}

interface BackgroundSearch {
  /** How much darker than the corner a cell may be. */
  margin: number;
  /** Near-white cells stop the search and stay. */
  protectLight: boolean;
}

/** The cells of a plain background: everything that can be reached from the corners over colours about as light as theirs. */
export function plainBackground(
  samples: CellSamples,
  { cols, rows }: GridSize,
  { margin, protectLight }: BackgroundSearch,
): Set<number> {
  const background = new Set<number>();
  const isSolid = (cell: number) => samples[cell * 4 + 3] > 0;
  const corners = [0, cols - 1, (rows - 1) * cols, rows * cols - 1].filter(isSolid);
  if (corners.length < 2) return background;

  const reference = corners[corners.length - 1] * 4;
  const isLike = (cell: number) =>
    [0, 1, 2].every((channel) => samples[cell * 4 + channel] >= samples[reference + channel] - margin);
  const isLight = (cell: number) => [0, 1, 2].every((channel) => samples[cell * 4 + channel] > 220);

  const pending = corners.filter(isLike);
  const visited = new Set(pending);
  while (pending.length > 0) {
    const cell = pending.pop() as number;
    if (protectLight && isLight(cell)) continue;
    background.add(cell);
    const x = cell % cols;
    const neighbours = [
      x > 0 ? cell - 1 : -1,
      x < cols - 1 ? cell + 1 : -1,
      cell - cols,
      cell + cols < cols * rows ? cell + cols : -1,
    ];
    for (const next of neighbours) {
      if (next < 0 || visited.has(next)) continue;
      visited.add(next);
      if (isSolid(next) && isLike(next)) pending.push(next);
    }
  }
  return background;
}

export interface ConvertedPhoto {
  pattern: PixelData;
  /** What the photo shows under each cell, also where no bead lies. */
  rawPixelColors: (SampledColor | null)[][];
}

const SEE_THROUGH = 50;

/** Turns samples into beads a few rows at a time: each step of the iteration ends after one row. */
export function* beadsFromSamples(
  samples: CellSamples,
  { cols, rows }: GridSize,
  palette: readonly PaletteEntry[],
  background: ReadonlySet<number>,
): Generator<void, ConvertedPhoto> {
  const nearest = nearestIn(palette);
  const colorMap: ColorMap = new Map();
  const pixelColors: (Bead | null)[][] = [];
  const rawPixelColors: (SampledColor | null)[][] = [];
  for (let gy = 0; gy < rows; gy++) {
    const beads: (Bead | null)[] = [];
    const sampled: (SampledColor | null)[] = [];
    for (let gx = 0; gx < cols; gx++) {
      const cell = gy * cols + gx;
      const [r, g, b, alpha] = samples.subarray(cell * 4, cell * 4 + 4);
      const isVisible = alpha >= SEE_THROUGH;
      sampled.push(isVisible ? { r, g, b, hex: rgbToHex(r, g, b) } : null);
      const bead = isVisible && !background.has(cell) ? nearest(r, g, b) : null;
      if (bead) countBead(colorMap, bead);
      beads.push(bead);
    }
    pixelColors.push(beads);
    rawPixelColors.push(sampled);
    yield;
  }
  const cellSize = getCellSize(Math.max(cols, rows));
  return { pattern: { pixelColors, colorMap, cols, rows, cellSize }, rawPixelColors };
}

import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { mean, quantile } from '../../math/numeric.ts';
import { onceAPage } from './once-a-page.ts';
import { forGround, isFlat, measurePaper, type Paper } from './paper.ts';

/**
 * The picture as if its paper were white and evenly lit, so that tinted sheets and photographs show a legend's blocks
 * as clearly as a screenshot does. `grid` doesn't count as paper.
 */
export const onWhitePaper = onceAPage(whitened);

function whitened(image: PixelImage, grid: PixelBox): PixelImage {
  const paper = measurePaper(image, grid);
  if (!paper) return image;
  const { rgb, w, h } = image;
  const white = new Uint8ClampedArray(rgb.length);
  const whitenRow = isFlat(paper) ? byLevel(paper) : byPlace(image, grid, paper);
  for (let y = 0; y < h; y++) {
    const row = 3 * w * y;
    // Nobody looks at the grid.
    const [skipFrom, skipTo] = y >= grid.y0 && y <= grid.y1 ? [grid.x0, grid.x1 + 1] : [w, w];
    whitenRow(rgb, white, y, row, row + 3 * skipFrom);
    whitenRow(rgb, white, y, row + 3 * skipTo, row + 3 * w);
  }
  return { rgb: new Uint8Array(white.buffer), w, h };
}

/** Makes the bytes of a row from one up to another white. */
type WhitenRow = (rgb: Uint8Array, white: Uint8ClampedArray, y: number, from: number, to: number) => void;

/** Darker ground stays grey. */
const DARKEST = 60;

/** Paper of one colour all over turns each level into one other. */
function byLevel(paper: Paper): WhitenRow {
  const [red, green, blue] = paper.map(([level]) =>
    Uint8ClampedArray.from({ length: 256 }, (_, value) => (255 * value) / Math.max(DARKEST, level)),
  );
  return (rgb, white, _, from, to) => {
    for (let i = from; i < to; i += 3) {
      white[i] = red[rgb[i]];
      white[i + 1] = green[rgb[i + 1]];
      white[i + 2] = blue[rgb[i + 2]];
    }
  };
}

function byPlace(image: PixelImage, grid: PixelBox, paper: Paper): WhitenRow {
  const { w } = image;
  const shade = shadeOf(image, grid, paper);
  const gain = new Float32Array(3 * w);
  let measured = -1;
  return (rgb, white, y, from, to) => {
    // Light changes so slowly that a few rows share it.
    if (y >> 2 !== measured) {
      measured = y >> 2;
      const light = shade(y);
      for (const [channel, [level, across, down]] of paper.entries()) {
        for (let x = 0; x < w; x++) {
          gain[3 * x + channel] = 255 / Math.max(DARKEST, (level + across * x + down * y) * light[x]);
        }
      }
    }
    const row = 3 * w * y;
    for (let i = from; i < to; i++) white[i] = rgb[i] * gain[i - row];
  };
}

/** So many tiles across and down tell how shadows and glare lie on a page. */
const TILES = 24;

/** How bright the paper is against what was fitted, along each row of pixels. */
function shadeOf(image: PixelImage, grid: PixelBox, paper: Paper): (y: number) => Float32Array {
  const { rgb, w, h } = image;
  const samples = Array.from({ length: TILES * TILES }, (): number[] => []);
  forGround(image, grid, (x, y, at) => {
    const level = paper.reduce((sum, [base, across, down]) => sum + base + across * x + down * y, 0);
    const share = (rgb[at] + rgb[at + 1] + rgb[at + 2]) / level;
    if (share < 0.7 || share > 1.3) return;
    samples[Math.floor((y / h) * TILES) * TILES + Math.floor((x / w) * TILES)].push(share);
  });
  // Blocks and print are darker than the paper around them.
  let shades = samples.map((shares) => (shares.length < 12 ? null : quantile(shares, 0.7)));
  // Where no paper shows it is as bright as next to it.
  for (let pass = 0; pass < TILES && shades.includes(null); pass++) {
    shades = shades.map((shade, i) => shade ?? meanAround(shades, i));
  }
  const smooth = shades.map((_, i) => meanAround(shades, i) ?? 1);
  const at = (column: number, row: number) =>
    smooth[Math.max(0, Math.min(TILES - 1, row)) * TILES + Math.max(0, Math.min(TILES - 1, column))];
  const light = new Float32Array(w);
  return (y) => {
    const v = ((y + 0.5) / h) * TILES - 0.5;
    const row = Math.floor(v);
    for (let column = -1, x = 0; column < TILES; column++) {
      const [left, right] = [at(column, row), at(column + 1, row)];
      const [lowerLeft, lowerRight] = [at(column, row + 1), at(column + 1, row + 1)];
      for (; x < w; x++) {
        const u = ((x + 0.5) / w) * TILES - 0.5;
        if (u >= column + 1) break;
        const above = left + (right - left) * (u - column);
        const below = lowerLeft + (lowerRight - lowerLeft) * (u - column);
        light[x] = above + (below - above) * (v - row);
      }
    }
    return light;
  };
}

/** The mean of a tile and those around it that are known. */
function meanAround(shades: readonly (number | null)[], tile: number): number | null {
  const [column, row] = [tile % TILES, Math.floor(tile / TILES)];
  const known: number[] = [];
  for (let y = Math.max(0, row - 1); y <= Math.min(TILES - 1, row + 1); y++) {
    for (let x = Math.max(0, column - 1); x <= Math.min(TILES - 1, column + 1); x++) {
      const shade = shades[y * TILES + x];
      if (shade !== null) known.push(shade);
    }
  }
  return known.length ? mean(known) : null;
}

import type { Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import {
  clearLonePixels,
  countInk,
  erode,
  flood,
  type InkMask,
  inkBox,
  inkComponents,
} from '../glyph/ink.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';
import { darkInk } from './dark-ink.ts';
import { cellOfMask } from './render-cell.ts';

/** A colour block of the legend with its measured colour. It may reach a little beyond the picture. */
export interface ColourBlock extends PixelBox {
  cc: Rgb;
}

/** A block's pixels and what was found printed on them. */
interface BlockInk extends InkMask {
  /** Sums of the three channels; -1 outside the picture. */
  sums: Int32Array;
  /** Distances to the block's colour, channels added up. */
  distances: Int32Array;
}

/** Pixels from this sum of channels on are bright: paper, or the rings that smoothing leaves around blocks. */
const BRIGHT = 600;
const COLOUR_REACH = 60;

/** The code printed on a legend block, black on white. The legend model learnt from cells cut exactly so. */
export const legendCodeCell = (ctx: EngineContext, image: PixelImage, block: ColourBlock): CellPatch =>
  cellOfMask(findCode(ctx, image, block));

/** Dark print in a box, where the box has no colour that it could be told from; null where there is none. */
export function darkCodeCell(image: PixelImage, { x0, x1, y0, y1 }: PixelBox): CellPatch | null {
  const inside = { x0: x0 + 1, x1: x1 - 1, y0: y0 + 1, y1: y1 - 1 };
  const print = darkInk(image, inside, 500);
  return inkBox(print) && cellOfMask(print);
}

/** The ink of a block's code, without the block's frame, its rings and neighbouring print. */
export function findCode(ctx: EngineContext, image: PixelImage, colourBlock: ColourBlock): InkMask {
  const { setting } = ctx;
  const tolerant = setting('LEG_RENDER_FIX');
  const block = findInk(image, colourBlock, 0.6);
  if (!setting('LC_NOFRAME')) {
    const inner = peelRings(block);
    if (!setting('LC_NOFRAME_BFS')) clearFrame(block, inner);
  }
  if (tolerant) peelRuns(block);
  if (!setting('LC_NOFLOOD')) keepOnBody(block, colourBlock.cc, tolerant);
  clearLonePixels(block);
  clearSmallParts(block, tolerant);
  return block;
}

/** Ink is far from the block's colour, and nearer to black or white by `share`. */
export function findInk(image: PixelImage, { cc, ...box }: ColourBlock, share: number): BlockInk {
  const { rgb } = image;
  const { w, h } = boxSize(box);
  const ink = new Uint8Array(w * h);
  const sums = new Int32Array(w * h).fill(-1);
  const distances = new Int32Array(w * h).fill(1000);
  for (let y = Math.max(0, -box.y0); y < h && box.y0 + y < image.h; y++) {
    for (let x = Math.max(0, -box.x0); x < w && box.x0 + x < image.w; x++) {
      const from = ((box.y0 + y) * image.w + box.x0 + x) * 3;
      const pixel = y * w + x;
      const sum = rgb[from] + rgb[from + 1] + rgb[from + 2];
      const distance =
        Math.abs(rgb[from] - cc[0]) + Math.abs(rgb[from + 1] - cc[1]) + Math.abs(rgb[from + 2] - cc[2]);
      sums[pixel] = sum;
      distances[pixel] = distance;
      ink[pixel] = Number(distance > COLOUR_REACH && Math.min(765 - sum, sum) < share * distance);
    }
  }
  return { ink, w, h, sums, distances };
}

/** The pixels of a box's row or column, from end to end. */
function linePixels(box: PixelBox, side: 'y0' | 'y1' | 'x0' | 'x1', w: number): number[] {
  const { w: across, h: down } = boxSize(box);
  return side === 'y0' || side === 'y1'
    ? Array.from({ length: across }, (_, i) => box[side] * w + box.x0 + i)
    : Array.from({ length: down }, (_, i) => (box.y0 + i) * w + box[side]);
}

const SIDES = [
  ['y0', 1],
  ['y1', -1],
  ['x0', 1],
  ['x1', -1],
] as const;

/** Takes off up to four outer lines a side whose ink is all bright; answers the box that is left. */
function peelRings({ ink, sums, w, h }: BlockInk): PixelBox {
  const left = { x0: 0, x1: w - 1, y0: 0, y1: h - 1 };
  for (let pass = 0, peeled = true; pass < 4 && peeled; pass++) {
    peeled = false;
    for (const [side, inward] of SIDES) {
      const isRow = side === 'y0' || side === 'y1';
      if (isRow ? left.y0 >= left.y1 - 4 : left.x0 >= left.x1 - 4) continue;
      const printed = linePixels(left, side, w).filter((pixel) => ink[pixel]);
      if (!printed.length || printed.some((pixel) => sums[pixel] <= BRIGHT)) continue;
      for (const pixel of printed) ink[pixel] = 0;
      left[side] += inward;
      peeled = true;
    }
  }
  return left;
}

/** Clears a bright frame along the box's outline with all ink that touches it, unless that is most of the ink. */
function clearFrame({ ink, sums, w, h }: BlockInk, box: PixelBox): void {
  const outline = SIDES.flatMap(([side]) => linePixels(box, side, w)).filter((pixel) => ink[pixel]);
  const bright = outline.filter((pixel) => sums[pixel] > BRIGHT);
  if (!outline.length || bright.length < 0.7 * outline.length) return;
  const frame = flood(w, h, outline, (pixel) => ink[pixel] === 1, true);
  if (frame.length < 0.6 * countInk(ink)) for (const pixel of frame) ink[pixel] = 0;
}

/** Takes off straight lines that lie within the block's outermost three rows and columns. */
function peelRuns(block: BlockInk): void {
  const { ink, w, h } = block;
  const nearEdge = {
    y0: (y: number) => y <= 2,
    y1: (y: number) => y >= h - 3,
    x0: (x: number) => x <= 2,
    x1: (x: number) => x >= w - 3,
  };
  for (let pass = 0, peeled = true; pass < 8 && peeled; pass++) {
    peeled = false;
    const box = inkBox(block);
    if (!box || countInk(ink) < 12) return;
    for (const [side] of SIDES) {
      const line = linePixels(box, side, w);
      if (!nearEdge[side](box[side]) || longestRun(ink, line) < 0.6 * line.length) continue;
      for (const pixel of line) ink[pixel] = 0;
      peeled = true;
    }
  }
}

function longestRun(ink: Uint8Array, line: readonly number[]): number {
  let longest = 0;
  let run = 0;
  for (const pixel of line) {
    run = ink[pixel] ? run + 1 : 0;
    longest = Math.max(longest, run);
  }
  return longest;
}

/** Clears what is printed outside the block's plain colour: a box often reaches over its block's edge. */
function keepOnBody({ ink, sums, distances, w, h }: BlockInk, cc: Rgb, tolerant: boolean): void {
  const brightness = Math.floor((cc[0] + cc[1] + cc[2]) / 3);
  const reach =
    tolerant && brightness < 100 ? 60 + Math.floor(brightness / 8) : Math.floor((60 + brightness) / 8);
  const at = (x: number, y: number) => Math.floor(y) * w + Math.floor(x);
  const seeds = [
    at(w / 4, h / 4),
    at((3 * w) / 4, h / 4),
    at(w / 4, (3 * h) / 4),
    at((3 * w) / 4, (3 * h) / 4),
    at(w / 2, h / 2),
  ].filter((pixel) => sums[pixel] >= 0);
  const body = new Uint8Array(w * h);
  for (const pixel of flood(w, h, seeds, (pixel) => distances[pixel] <= reach, false)) body[pixel] = 1;
  const plain = inkBox({ ink: erode(erode(body, w, h), w, h), w, h });
  if (!plain) return;
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      if (x < plain.x0 - 1 || x > plain.x1 + 1 || y < plain.y0 - 1 || y > plain.y1 + 1) ink[y * w + x] = 0;
    }
  }
}

/** Clears what is too small for a glyph; a single piece of ink always stays. */
function clearSmallParts({ ink, w, h }: BlockInk, tolerant: boolean): void {
  const parts = inkComponents(ink, w, h, true);
  if (parts.length < 2) return;
  const largest = parts.reduce((a, b) => (b.pts.length > a.pts.length ? b : a));
  const smallest = Math.max(24, 0.08 * largest.pts.length);
  for (const part of parts) {
    const { h: height } = boxSize(part);
    const isTall = tolerant && height >= 5 && height >= 0.45 * boxSize(largest).h;
    if (part.pts.length < smallest && !isTall) for (const pixel of part.pts) ink[pixel] = 0;
  }
}

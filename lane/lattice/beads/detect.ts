import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { PixelImage } from '../../image/types.ts';

import { logistic } from '../profiles.ts';
import { type BeadHeat, type BeadLattice, fitBeadLattice, HEAT_STEP } from './fit.ts';

/** The model halves a picture three times. */
const MULTIPLE = 8;
const OVERLAP = 128;
const TILE = 768;
/** Heat that a tile gives away to its neighbours: near its edge the model saw too little. */
const MARGIN = OVERLAP / 4;

interface Tile {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Finds a chart's lattice by its beads; null where they lie in no rows and columns. */
export async function findBeadLattice(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
): Promise<BeadLattice | null> {
  return fitBeadLattice(await findBeads(model, image, tileSize(ctx.setting('BCDET_TILE'))));
}

/** Tiles no larger than their overlap would never reach the picture's end, and odd ones leave gaps. */
export function tileSize(wanted: number): number {
  if (wanted <= 0) return Number.POSITIVE_INFINITY;
  const even = Math.floor(wanted / MULTIPLE) * MULTIPLE;
  return even > OVERLAP ? even : TILE;
}

/** Where tiles begin along a side; the last one ends with it. */
export function tileStarts(length: number, tile: number): number[] {
  const starts = [0];
  while (starts[starts.length - 1] + tile < length) {
    starts.push(Math.min(starts[starts.length - 1] + tile - OVERLAP, length - tile));
  }
  return starts;
}

async function findBeads(model: ModelSession, image: PixelImage, tile: number): Promise<BeadHeat> {
  const w = Math.ceil(image.w / MULTIPLE) * MULTIPLE;
  const h = Math.ceil(image.h / MULTIPLE) * MULTIPLE;
  const heat = { values: new Float32Array((w * h) / HEAT_STEP ** 2), w: w / HEAT_STEP, h: h / HEAT_STEP };
  // One after another: side by side they would need the memory of all of them.
  for (const y of tileStarts(h, tile)) {
    for (const x of tileStarts(w, tile)) {
      const part = { x, y, w: Math.min(tile, w - x), h: Math.min(tile, h - y) };
      const { heat: found } = await model.run({
        img: { data: pixelsOf(image, part), dims: [1, 3, part.h, part.w] },
      });
      lay(heat, found.data, part);
    }
  }
  return heat;
}

/** A tile's pixels as the model knows them, plane by plane; beyond the picture its last row and column go on. */
function pixelsOf({ rgb, w, h }: PixelImage, tile: Tile): Float32Array {
  const plane = tile.w * tile.h;
  const pixels = new Float32Array(3 * plane);
  for (let y = 0, to = 0; y < tile.h; y++) {
    const row = Math.min(tile.y + y, h - 1) * w;
    for (let x = 0; x < tile.w; x++, to++) {
      const from = (row + Math.min(tile.x + x, w - 1)) * 3;
      for (let channel = 0; channel < 3; channel++) {
        pixels[channel * plane + to] = (rgb[from + channel] / 255 - 0.5) / 0.25;
      }
    }
  }
  return pixels;
}

function lay(heat: BeadHeat, found: Float32Array, tile: Tile): void {
  const [x0, y0, w, h] = [tile.x, tile.y, tile.w, tile.h].map((length) => length / HEAT_STEP);
  const left = x0 > 0 ? MARGIN : 0;
  const top = y0 > 0 ? MARGIN : 0;
  const right = x0 + w < heat.w ? w - MARGIN : w;
  const bottom = y0 + h < heat.h ? h - MARGIN : h;
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) heat.values[(y0 + y) * heat.w + x0 + x] = logistic(found[y * w + x]);
  }
}

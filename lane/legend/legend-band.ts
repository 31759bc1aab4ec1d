import type { EngineContext } from '../core/context.ts';
import { update } from '../core/update.ts';
import { boxSize, takeIn } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';

/** Rows of a picture that hold a legend, `y1` excluded, and how many blocks they show. */
export interface LegendBand {
  y0: number;
  y1: number;
  n: number;
}

interface Swatch {
  centre: number;
  height: number;
  /** How far the block's colour is from grey. */
  chroma: number;
}

interface SwatchRow {
  centre: number;
  height: number;
  n: number;
  colourful: number;
  y0: number;
  y1: number;
}

const MIN_SWATCHES = 8;

/**
 * Finds the band of a legend without knowing the grid: separate solid rectangles in regular rows on a light ground.
 * The grid itself hangs together, and print is thin. Channels above `BGT` are ground.
 */
export function latticeLegendBand(ctx: EngineContext, image: PixelImage, BGT?: number): LegendBand | null {
  const { h } = image;
  const swatches = findSwatches(ctx, image, BGT || 245);
  if (swatches.length < MIN_SWATCHES) return null;
  const hasColour = ctx.setting('LEG_BANDCHROMA');
  const isGood = ({ n, colourful }: SwatchRow) => n >= 4 || (hasColour && n >= 2 && colourful >= 2);
  const bands: LegendBand[] = [];
  let goesOn = false;
  for (const row of rowsOf(swatches, ctx.setting('LEG_BANDCHROMA_T'))) {
    const band = bands.at(-1);
    if (isGood(row) && goesOn && band) update(band, { y1: row.y1, n: band.n + row.n });
    else if (isGood(row)) bands.push({ y0: row.y0, y1: row.y1, n: row.n });
    goesOn = isGood(row);
  }
  const best = bands.reduce((a, b) => (b.n > a.n ? b : a), { y0: 0, y1: 0, n: 0 });
  if (best.n < MIN_SWATCHES) return null;
  return { y0: Math.max(0, Math.round(best.y0 - 4)), y1: Math.min(h, Math.round(best.y1 + 4)), n: best.n };
}

function rowsOf(swatches: Swatch[], colourfulFrom: number): SwatchRow[] {
  const rows: SwatchRow[] = [];
  for (const { centre, height, chroma } of swatches.sort((a, b) => a.centre - b.centre)) {
    const y0 = centre - height / 2;
    const y1 = centre + height / 2;
    const row = rows.at(-1);
    if (!row || centre - row.centre >= Math.max(20, 0.6 * row.height)) {
      rows.push({ centre, height, n: 1, colourful: Number(chroma >= colourfulFrom), y0, y1 });
      continue;
    }
    row.centre = (row.centre * row.n + centre) / (row.n + 1);
    row.height = (row.height * row.n + height) / (row.n + 1);
    row.n++;
    row.colourful += Number(chroma >= colourfulFrom);
    row.y0 = Math.min(row.y0, y0);
    row.y1 = Math.max(row.y1, y1);
  }
  return rows;
}

/** A part of the picture that hangs together by its sides; parts that turn out to touch share one of these. */
interface Part {
  joined: Part | null;
  area: number;
  x0: number;
  x1: number;
  y0: number;
  y1: number;
  sums: [number, number, number];
}

function rootOf(part: Part): Part {
  let root = part;
  while (root.joined) root = root.joined;
  // Later searches take the short way.
  for (let at = part; at.joined; ) {
    const next = at.joined;
    at.joined = root;
    at = next;
  }
  return root;
}

function join(one: Part, other: Part): Part {
  const [root, added] = [rootOf(one), rootOf(other)];
  if (root === added) return root;
  added.joined = root;
  root.area += added.area;
  takeIn(root, added);
  for (let i = 0; i < 3; i++) root.sums[i] += added.sums[i];
  return root;
}

/** What isn't ground in one of a picture's rows, run by run. */
function runsIn({ rgb, w }: PixelImage, y: number, ground: number): Part[] {
  const runs: Part[] = [];
  for (let x = 0; x < w; x++) {
    const x0 = x;
    const sums: Part['sums'] = [0, 0, 0];
    for (let at = (y * w + x) * 3; x < w; x++, at += 3) {
      if (rgb[at] > ground && rgb[at + 1] > ground && rgb[at + 2] > ground) break;
      for (let i = 0; i < 3; i++) sums[i] += rgb[at + i];
    }
    if (x > x0) runs.push({ joined: null, area: x - x0, x0, x1: x - 1, y0: y, y1: y, sums });
  }
  return runs;
}

/** Row by row, so that a page-sized part costs no more memory than its runs. */
function findSwatches({ setting }: EngineContext, image: PixelImage, ground: number): Swatch[] {
  const parts: Part[] = [];
  let above: { x0: number; x1: number; part: Part }[] = [];
  for (let y = 0; y < image.h; y++) {
    const runs: typeof above = [];
    let first = 0;
    for (const run of runsIn(image, y, ground)) {
      const { x0, x1 } = run;
      while (first < above.length && above[first].x1 < x0) first++;
      let part = run;
      for (let i = first; i < above.length && above[i].x0 <= x1; i++) part = join(above[i].part, part);
      if (part === run) parts.push(part);
      runs.push({ x0, x1, part });
    }
    above = runs;
  }
  const leastChroma = setting('LEG_BANDCOLOR') ? setting('LEG_BANDCOLOR_T') : 0;
  return parts.flatMap((part) => (part.joined ? [] : (swatchOf(part, leastChroma) ?? [])));
}

/** A part as large and solid as a legend's blocks; null for any other. */
function swatchOf({ area, y0, y1, sums, ...part }: Part, leastChroma: number): Swatch | null {
  const { w: width, h: height } = boxSize({ ...part, y0, y1 });
  const chroma = (Math.max(...sums) - Math.min(...sums)) / area;
  const isBlock =
    area >= 300 && area <= 60000 && area >= 0.55 * width * height && width >= 20 && height >= 12;
  return isBlock && chroma >= leastChroma ? { centre: (y0 + y1) / 2, height, chroma } : null;
}

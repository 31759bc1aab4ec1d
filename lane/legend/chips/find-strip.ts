import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { medianColour, pixelsIn } from '../../image/box-pixels.ts';
import type { PixelImage } from '../../image/types.ts';
import { gaps, upperMedian } from '../../math/numeric.ts';

/** First and last column; 1 for a chip too pale to be seen, put where the others' rhythm wants one. */
export type Chip = readonly [x0: number, x1: number, synth: 0 | 1];

export interface ChipRow {
  /** First and last row of the picture. */
  by0: number;
  by1: number;
  chips: Chip[];
}

/** A legend printed as rows of colour chips under the grid. */
export interface ChipStrip {
  rows: ChipRow[];
  chipCount: number;
  /** The usual height of the chips' print; 999 when none could be measured. */
  medTextH: number;
}

type Span = [from: number, to: number];

/** The share of chip pixels at which a row or column belongs to a chip. */
const ROW_OPENS = 0.18;
const ROW_CLOSES = 0.1;
const COLUMN = 0.25;
const MOST_ROWS = 8;
const FEWEST_CHIPS = 4;
const UNMEASURED = 999;

const WHITE: Rgb = [255, 255, 255];

/** A pixel that is coloured, or not near white as the paper is. */
export function isChipPixel(rgb: Uint8Array, i: number, paper = WHITE): boolean {
  // What is brighter than the paper is white, too. This runs on every pixel below a grid.
  const r = Math.min(255, (rgb[i] * 255) / paper[0]);
  const g = Math.min(255, (rgb[i + 1] * 255) / paper[1]);
  const b = Math.min(255, (rgb[i + 2] * 255) / paper[2]);
  const brightest = Math.max(r, g, b);
  return brightest < 230 || brightest - Math.min(r, g, b) > 15;
}

/** The commonest colour of a part of a page, if it is bright enough to be paper. */
function paperOf(image: PixelImage, [x0, x1]: Span, [y0, y1]: Span): Rgb {
  const { rgb } = image;
  const pixels = pixelsIn(image, { x0, x1, y0, y1 }, 6);
  const shadeOf = (pixel: number) =>
    ((rgb[3 * pixel] >> 3) << 10) | ((rgb[3 * pixel + 1] >> 3) << 5) | (rgb[3 * pixel + 2] >> 3);
  const counts = new Uint32Array(1 << 15);
  for (const pixel of pixels) counts[shadeOf(pixel)]++;
  const commonest = counts.indexOf(counts.reduce((most, count) => Math.max(most, count)));
  const paper = medianColour(
    image,
    pixels.filter((pixel) => shadeOf(pixel) === commonest),
  );
  return Math.min(...paper) < 190 ? WHITE : paper;
}

/**
 * Finds the rows of chips under a lattice, or in the given rows of the picture, the last one included. Null when there
 * are fewer than four chips.
 */
export function chipStripFind(
  ctx: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
  window: Span | null = null,
): ChipStrip | null {
  const { w, h } = image;
  const bottom = loc.originY + loc.rows * loc.pitchY;
  const columns: Span = [
    Math.max(0, Math.floor(loc.originX)),
    Math.min(w - 1, Math.ceil(loc.originX + loc.cols * loc.pitchX)),
  ];
  const [top, end] = window ?? [
    Math.max(0, Math.round(bottom + 0.6 * loc.pitchY)),
    Math.min(h - 1, Math.round(bottom + ctx.setting('CHIP_STRIP_WIN') * loc.pitchY)),
  ];
  if (end - top < loc.pitchY) return null;
  const page = { ...image, columns, paper: paperOf(image, columns, [top, end]) };
  const bands = findBands(ctx, page, [top, end], loc.pitchY, window !== null);
  const rows = bands.slice(0, MOST_ROWS).flatMap((band) => cutChips(page, band, loc.pitchX) ?? []);
  const chipCount = rows.reduce((sum, { chips }) => sum + chips.length, 0);
  const medTextH = usualTextHeight(image, rows);
  if (ctx.setting('CHIP_STRIP_FIND_DBG')) {
    ctx.host.log(`[STRIPFIND] rows ${top}-${end}, bands ${JSON.stringify(bands)}, ${chipCount} chips`);
  }
  const strip = { rows, chipCount, medTextH };
  if (ctx.setting('CHIP_ROUTE_DBG') && rows.length) logSizes(ctx, strip, bottom, loc.pitchY);
  return chipCount < FEWEST_CHIPS ? null : strip;
}

function logSizes(
  { host }: EngineContext,
  { rows, medTextH }: ChipStrip,
  bottom: number,
  pitch: number,
): void {
  const widths = rows.flatMap(({ chips }) => chips.map(([x0, x1]) => x1 - x0));
  const [{ by0, by1 }] = rows;
  const inPitches = (length: number) => (length / pitch).toFixed(2);
  host.log(
    `[CHIPGEO] width ${inPitches(upperMedian(widths))}, height ${inPitches(by1 - by0)}, ` +
      `below ${inPitches(by0 - bottom)}, text ${medTextH}`,
  );
}

/** The picture, and where in it chips may lie on which paper. */
interface Page extends PixelImage {
  columns: Span;
  paper: Rgb;
}

/** Looks further down when evenly spaced rows run on beyond the window. */
function findBands(
  ctx: EngineContext,
  page: Page,
  [top, end]: Span,
  pitch: number,
  isFixed: boolean,
): Span[] {
  const shares = rowShares(page, [top, end]);
  const bandsOf = () => bandsIn(ctx, shares, 0.6 * pitch).map(([from, to]): Span => [from + top, to + top]);
  const bands = bandsOf();
  const tall = bands.filter(([from, to]) => to - from >= 1.5 * pitch);
  if (isFixed || !ctx.setting('CHIP_STRIP_EXT') || tall.length < 2 || end >= page.h - 1) return bands;
  const steps = gaps(tall.map(([from]) => from));
  const step = upperMedian(steps);
  const last = tall[tall.length - 1][1];
  const isEven = steps.every((one) => Math.abs(one - step) <= 0.2 * step);
  if (!isEven || last + 1.5 * step <= end) return bands;
  shares.push(...rowShares(page, [end + 1, Math.min(page.h - 1, last + Math.round(1.6 * step))]));
  return bandsOf();
}

function rowShares({ rgb, w, paper, columns: [left, right] }: Page, [top, end]: Span): number[] {
  const shares: number[] = [];
  for (let y = top; y <= end; y++) {
    let chip = 0;
    let looks = 0;
    for (let x = left; x <= right; x += 2, looks++) if (isChipPixel(rgb, (y * w + x) * 3, paper)) chip++;
    shares.push(looks ? chip / looks : 0);
  }
  return shares;
}

/** Runs of samples that begin at `opens` and go on until one falls below `closes`. */
function runsOf(shares: readonly number[], opens: number, closes: number): Span[] {
  const runs: Span[] = [];
  let start = -1;
  for (let i = 0; i <= shares.length; i++) {
    if (start < 0) {
      if (shares[i] >= opens) start = i;
    } else if (!(shares[i] >= closes)) {
      runs.push([start, i - 1]);
      start = -1;
    }
  }
  return runs;
}

/** A faint row stays in one piece, yet two rows with a faint gap don't become one. */
function bandsIn({ setting }: EngineContext, shares: readonly number[], least: number): Span[] {
  const highEnough = ([from, to]: Span) => to - from + 1 >= least;
  const strict = runsOf(shares, ROW_OPENS, ROW_OPENS).filter(highEnough);
  if (!setting('CHIP_STRIP_HYST')) return strict;
  return runsOf(shares, ROW_OPENS, ROW_CLOSES)
    .filter(highEnough)
    .flatMap((band) => {
      const inside = strict.filter(([from, to]) => from >= band[0] - 2 && to <= band[1] + 2);
      return inside.length >= 2 ? inside : [band];
    });
}

function cutChips(page: Page, [by0, by1]: Span, pitch: number): ChipRow | null {
  const {
    rgb,
    w,
    paper,
    columns: [left, right],
  } = page;
  const shares: number[] = [];
  for (let x = left; x <= right; x++) {
    let chip = 0;
    for (let y = by0; y <= by1; y++) if (isChipPixel(rgb, (y * w + x) * 3, paper)) chip++;
    shares.push(chip / (by1 - by0 + 1));
  }
  const found = runsOf(shares, COLUMN, COLUMN)
    .filter(([from, to]) => to - from + 1 >= 1.2 * pitch)
    .map(([from, to]): Span => [from + left, to + left]);
  if (found.length < 3) return null;
  const step = upperMedian(gaps(found.map(([x0]) => x0)));
  const width = upperMedian(found.map(([x0, x1]) => x1 - x0));
  const chips = found.flatMap(([x0, x1], i): Chip[] => {
    const own: Chip = [x0, x1, 0];
    if (!i) return [own];
    const before = found[i - 1][0];
    const slots = Math.max(0, Math.round((x0 - before) / step) - 1);
    const missed = Array.from({ length: slots }, (_, slot): Chip => {
      const start = Math.round(before + ((x0 - before) * (slot + 1)) / (slots + 1));
      return [start, start + width, 1];
    });
    return [...missed.filter((chip) => holdsInk(page, chip, by0, by1)), own];
  });
  return { by0, by1, chips };
}

/** Whether something is printed between two columns of a row of chips. */
export function holdsInk({ rgb, w }: PixelImage, [x0, x1]: Chip, by0: number, by1: number): boolean {
  let dark = 0;
  for (let y = by0 + 2; y <= by1 - 2; y++) {
    for (let x = Math.max(0, x0 + 2); x <= Math.min(w - 1, x1 - 2); x++) {
      const i = (y * w + x) * 3;
      if (Math.min(rgb[i], rgb[i + 1], rgb[i + 2]) < 200 && ++dark >= 10) return true;
    }
  }
  return false;
}

function usualTextHeight(image: PixelImage, rows: readonly ChipRow[]): number {
  const heights = rows.flatMap(({ by0, by1, chips }) =>
    chips.flatMap(([x0, x1]) => textHeight(image, [x0 + 2, x1 - 2], [by0 + 2, by1 - 2]) ?? []),
  );
  return heights.length ? upperMedian(heights) : UNMEASURED;
}

/** In how many rows print shows on a chip; null for one without an inside. */
function textHeight({ rgb, w }: PixelImage, [x0, x1]: Span, [y0, y1]: Span): number | null {
  if (x1 <= x0 || y1 <= y0) return null;
  const body = [0, 0, 0];
  let looks = 0;
  for (let y = y0; y <= y1; y += 2) {
    for (let x = x0; x <= x1; x += 2, looks++) {
      for (let channel = 0; channel < 3; channel++) body[channel] += rgb[(y * w + x) * 3 + channel];
    }
  }
  const [red, green, blue] = body.map((sum) => sum / looks);
  let inked = 0;
  for (let y = y0; y <= y1; y++) {
    let strays = 0;
    for (let i = (y * w + x0) * 3; i <= (y * w + x1) * 3; i += 3) {
      if (Math.abs(rgb[i] - red) + Math.abs(rgb[i + 1] - green) + Math.abs(rgb[i + 2] - blue) > 90) strays++;
    }
    if (strays >= 2) inked++;
  }
  return inked;
}

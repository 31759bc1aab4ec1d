import type { EngineContext } from '../core/context.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { gaps, mean, phaseDistance, upperMedian } from '../math/numeric.ts';
import { mergedRuns, type Run, runsOf } from '../math/runs.ts';
import { bestComb, fitTeeth } from './comb.ts';

/** The separators of a ruler's cells. */
interface Separators {
  n: number;
  pitch: number;
  first: number;
  count: number;
  /** The share of gaps that are one cell wide. */
  tidy: number;
}

/** A ruler above or below a grid: its rows, the end outside. */
interface Band {
  top: number;
  end: number;
  separators: Separators;
}

/** Brightness row by row, worked out when a row is looked at: most never are. */
interface Rows extends PixelImage {
  luma(y: number): Float32Array;
}

const DARK = 170;
/** Light ground is brighter. */
const LIGHT = 195;
/** Paper is brighter on average. */
const TINTED = 246;
/** How many cells a grid can have along an axis, and the sizes that they have in pixels and at most in a picture. */
const [FEWEST, MOST] = [6, 240];
const [SMALLEST, LARGEST] = [6, 0.3];
/** A ruler's cells are as wide as the grid's but for this share, those of two rulers even more so. */
const SAME_PITCH = 0.06;
const SAME_RULERS = 0.02;
/** Separators may stand so far beside their place, in cells. */
const BESIDE = 0.15;
const GAP_SLACK = 0.25;
/** What rulers say is believed when it differs from the lattice found by no more cells. */
const MORE_CELLS = 4;

function rowsOf(image: PixelImage): Rows {
  const known: Float32Array[] = [];
  const luma = (y: number) => {
    known[y] ??= Float32Array.from({ length: image.w }, (_, x) => luma709(image.rgb, (y * image.w + x) * 3));
    return known[y];
  };
  return { ...image, luma };
}

/**
 * Measures the lattice between the tinted rulers above and below a grid: their separators give its columns, the lines
 * that close the grid its rows. Both have to agree. Null unless `loc` is badly off, or all that is measured is wanted.
 */
export function latticeBetweenRulers(
  { setting }: Pick<EngineContext, 'setting'>,
  image: PixelImage,
  loc: GridGeometry,
  { adoptAll = false } = {},
): GridGeometry | null {
  const { originY, rows, pitchX, pitchY } = loc;
  const isLikely = (pitch: number, size: number) => pitch > SMALLEST && pitch < LARGEST * size;
  if (!isLikely(pitchX, image.w) || !isLikely(pitchY, image.h)) return null;
  const picture = rowsOf(image);
  const bottomEdge = originY + rows * pitchY;
  // The lattice may have missed a row, or taken a ruler and the page below it for some.
  const reaches = [
    [originY - 2.5 * pitchY, originY + 1.3 * pitchY],
    [bottomEdge - 3.5 * pitchY, bottomEdge + 2.5 * pitchY],
  ] as const;
  let [top, bottom] = reaches.map(([from, to]) => findSeparatedBand(picture, loc, from, to));
  const anyStyle = setting('RULER_GEOFIX2') && !(top && bottom);
  if (anyStyle) {
    top ??= findStripedBand(picture, loc, ...reaches[0]);
    bottom ??= findStripedBand(picture, loc, ...reaches[1]);
  }
  const measured = top && bottom && measureBetween(picture, loc, top, bottom, anyStyle);
  if (!measured || !isPlausible(measured, loc, image)) return null;
  return adoptAll ? measured : correction(measured, loc, anyStyle && setting('RULER_GEOFIX2_COUNT'));
}

function measureBetween(
  picture: Rows,
  { pitchY }: GridGeometry,
  top: Band,
  bottom: Band,
  anyStyle: boolean,
): GridGeometry | null {
  const { pitch } = top.separators;
  if (Math.abs(pitch - bottom.separators.pitch) / pitch > SAME_RULERS) return null;
  if (phaseDistance(top.separators.first, bottom.separators.first, pitch) > BESIDE * pitch) return null;
  const above = tintedSpan(picture, top);
  const below = tintedSpan(picture, bottom);
  if (!above || !below || Math.abs(above[0] - below[0]) > 1.5) return null;
  const firstLine = nearestLine(picture, top.end, pitchY, above);
  const lastLine = nearestLine(picture, bottom.top, pitchY, below);
  if (firstLine === null || lastLine === null || lastLine <= firstLine) return null;

  const pitchX = (pitch + bottom.separators.pitch) / 2;
  // A ruler has one more cell at either end, above those of the rulers beside the grid.
  const cells = ([start, end]: [number, number]) => Math.round((end - start) / pitchX) - 2;
  const [first, second] = anyStyle
    ? [top.separators.count, bottom.separators.count]
    : [cells(above), cells(below)];
  if (Math.abs(first - second) > (anyStyle ? 3 : 0)) return null;
  return {
    originX: above[0] + pitchX,
    originY: firstLine,
    cols: Math.round((first + second) / 2),
    rows: Math.round((lastLine - firstLine) / pitchY),
    pitchX,
    pitchY,
  };
}

function isPlausible(found: GridGeometry, loc: GridGeometry, { w, h }: PixelImage): boolean {
  const fits = (origin: number, pitch: number, count: number, before: number, size: number) =>
    count >= FEWEST &&
    count <= MOST &&
    Math.abs(count - before) <= MORE_CELLS &&
    origin > -0.6 * pitch &&
    origin + count * pitch < size + 0.6 * pitch;
  return (
    fits(found.originX, found.pitchX, found.cols, loc.cols, w) &&
    fits(found.originY, found.pitchY, found.rows, loc.rows, h)
  );
}

/** Only what would cut through cells is corrected, and rows only together with columns, unless counts tell enough. */
function correction(found: GridGeometry, loc: GridGeometry, byCount: boolean): GridGeometry | null {
  const { pitchX, pitchY } = loc;
  const isOffX = phaseDistance(found.originX, loc.originX, pitchX) >= 0.25 * pitchX;
  const isOffY = phaseDistance(found.originY, loc.originY, pitchY) >= BESIDE * pitchY;
  const columns = isOffX || (byCount && found.cols !== loc.cols);
  const rows = (isOffX && (isOffY || found.rows !== loc.rows)) || (byCount && found.rows !== loc.rows);
  if (!columns && !rows) return null;
  return {
    ...found,
    ...(!columns && { originX: loc.originX, cols: loc.cols }),
    ...(!rows && { originY: loc.originY, rows: loc.rows }),
  };
}

/** Windows of a height between two rows, a quarter of it apart. */
function* windows({ h }: Rows, from: number, to: number, height: number): Generator<[number, number]> {
  const end = Math.min(h - 1, Math.ceil(to));
  const step = Math.max(2, Math.floor(height / 4));
  for (let top = Math.max(2, Math.floor(from)); top + height <= end; top += step) yield [top, top + height];
}

/** A ruler with dark separators on a bluish ground. */
function findSeparatedBand(picture: Rows, { pitchX, pitchY }: GridGeometry, from: number, to: number) {
  const height = Math.max(10, Math.round(pitchY));
  let best: Band | null = null;
  for (const [top, end] of windows(picture, from, to, height)) {
    if (!isBluish(picture, top, end)) continue;
    const dark = columnSums(picture, top, end, (luma) => Number(luma < DARK));
    const most = dark.reduce((a, b) => Math.max(a, b), 0);
    if (most < 0.35 * height) continue;
    const least = Math.max(0.35 * height, 0.45 * most);
    const separators = separatorsOf(
      centresOf(
        mergedRuns(
          runsOf(dark, (count) => count >= least),
          3,
        ),
      ),
      pitchX,
    );
    if (separators && separators.n > (best?.separators.n ?? 0)) best = { top, end, separators };
  }
  return best;
}

/** Whether at least half of what is light is bluish. */
function isBluish({ rgb, w }: Rows, top: number, end: number): boolean {
  let light = 0;
  let bluish = 0;
  for (let y = top; y < end; y += 2) {
    for (let i = 3 * y * w; i < 3 * (y + 1) * w; i += 6) {
      if (luma709(rgb, i) <= LIGHT) continue;
      light++;
      if (rgb[i + 2] - rgb[i] >= 18) bluish++;
    }
  }
  return light > 0 && 2 * bluish >= light;
}

function separatorsOf(centres: readonly number[], expected: number): Separators | null {
  if (centres.length < 10) return null;
  const gap = upperMedian(gaps(centres));
  if (!(gap > 0.5 * expected) || !isNear(gap, expected)) return null;
  const found = combOfGaps(centres, gap, 10);
  return found && isNear(found.pitch, expected) ? found : null;
}

const isNear = (pitch: number, expected: number, share = SAME_PITCH): boolean =>
  Math.abs(pitch - expected) / expected <= share;

function combOfGaps(centres: readonly number[], gap: number, least: number): Separators | null {
  const { teeth } = bestComb(centres, gap, GAP_SLACK);
  const pitch = teeth.length >= least ? fitTeeth(teeth)?.slope : undefined;
  if (!pitch) return null;
  const first = teeth[0].place;
  const last = teeth[teeth.length - 1].place;
  const between = gaps(centres);
  const tidy = between.filter((value) => Math.abs(value - gap) <= GAP_SLACK * gap).length / between.length;
  return { n: teeth.length, pitch, first, count: Math.round((last - first) / pitch) + 1, tidy };
}

/** A ruler of any style, light on dark or dark on light: columns of numbers that stand out from their ground. */
function findStripedBand(picture: Rows, { pitchX, pitchY }: GridGeometry, from: number, to: number) {
  let best: Band | null = null;
  for (const [least, share] of [
    [8, 0.6],
    [10, 1],
    [12, 1.6],
  ]) {
    const height = Math.max(least, Math.round(share * pitchY));
    for (const [top, end] of windows(picture, from, to, height)) {
      const separators = stripesOf(columnMeans(picture, top, end), pitchX);
      if (separators && separators.n > (best?.separators.n ?? 0) && isTinted(picture, top, end))
        best = { top, end, separators };
    }
  }
  return best;
}

function stripesOf(profile: Float64Array, pitchX: number): Separators | null {
  const middle = upperMedian(profile);
  const off = profile.map((value) => Math.abs(value - middle));
  const least = Math.max(2.5 * upperMedian(off), 6);
  const runs = runsOf(off, (value) => value >= least);
  if (runs.length < 8) return null;
  let best: Separators | null = null;
  const score = ({ tidy, n }: Separators) => tidy * Math.sqrt(n);
  for (let reach = 2; reach <= 30; reach += 2) {
    const centres = centresOf(mergedRuns(runs, reach));
    const gap = upperMedian(gaps(centres));
    const separators = centres.length >= 8 && gap >= 8 && gap <= 160 ? combOfGaps(centres, gap, 8) : null;
    if (!separators || !isNear(separators.pitch, gap, 0.08) || !isNear(separators.pitch, pitchX)) continue;
    if (separators.tidy >= 0.3 && (!best || score(separators) > score(best))) best = separators;
  }
  return best;
}

/** A white row full of printed codes has no tint, and isn't dark. */
function isTinted({ rgb, w }: Rows, top: number, end: number): boolean {
  const sums = [0, 0, 0, 0];
  let count = 0;
  for (let y = top; y < end; y += 4) {
    for (let x = 0; x < w; x += 4, count++) {
      const i = (y * w + x) * 3;
      for (let channel = 0; channel < 3; channel++) sums[channel] += rgb[i + channel];
      sums[3] += luma709(rgb, i);
    }
  }
  const [red, green, blue, luma] = sums.map((sum) => sum / count);
  return Math.max(red, green, blue) - Math.min(red, green, blue) >= 12 || luma <= LIGHT;
}

function columnSums(picture: Rows, top: number, end: number, value: (luma: number) => number): Float64Array {
  const sums = new Float64Array(picture.w);
  for (let y = top; y < end; y++) {
    const row = picture.luma(y);
    for (let x = 0; x < sums.length; x++) sums[x] += value(row[x]);
  }
  return sums;
}

const columnMeans = (picture: Rows, top: number, end: number): Float64Array =>
  columnSums(picture, top, end, (luma) => luma).map((sum) => sum / (end - top));

const centresOf = (runs: readonly Run[]): number[] => runs.map(mean);

/** From where to where a band differs from paper. */
function tintedSpan(picture: Rows, { top, end }: Band): Run | null {
  const spans = mergedRuns(
    runsOf(columnMeans(picture, top, end), (value) => value < TINTED),
    3,
  );
  const length = ([first, last]: Run) => last - first;
  return spans.length ? spans.reduce((a, b) => (length(b) > length(a) ? b : a)) : null;
}

/** The dark line that closes the grid beside a band: the window of the band may sit half a cell off. */
function nearestLine({ luma, w, h }: Rows, near: number, pitch: number, [from, to]: Run): number | null {
  const reach = Math.round(pitch);
  const isLine = (y: number) => {
    if (y < 1 || y > h - 1) return false;
    const dark = luma(y).subarray(Math.max(0, from), Math.min(w - 1, to) + 1);
    return dark.reduce((count, value) => count + Number(value < DARK), 0) >= 0.55 * (to - from);
  };
  for (let distance = 0; distance <= 0.85 * reach; distance++) {
    if (isLine(near - distance)) return near - distance;
    if (isLine(near + distance)) return near + distance;
  }
  return null;
}

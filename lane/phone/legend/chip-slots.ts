import type { PerAxis } from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';
import { isChipPixel } from '../../legend/chips/find-strip.ts';
import { gaps, upperMedian } from '../../math/numeric.ts';
import { mergedRuns, type Run, runLength, runsOf } from '../../math/runs.ts';

/** The columns of one chip. */
export interface Slot {
  x0: number;
  x1: number;
  /** Placed where the chips' rhythm wants one and some colour is, though none was seen. */
  isVirtual: boolean;
}

/** A row of chips, with quantities below it if the legend prints them there. */
export interface ChipBand {
  /** The chips themselves. */
  core: Run;
  last: number;
  slots: Slot[];
}

const BAND = 0.12;
const VIRTUAL = 0.06;

/** Slices a legend of colour chips into its chips, and fills their rows where one was not seen. */
export function findChipBands(image: PixelImage, pitch: PerAxis<number>): ChipBand[] {
  const coloured = rowShares(image, [0, image.h - 1]);
  const high = runsOf(coloured, (share) => share >= BAND).filter(
    (run) => runLength(run) >= Math.max(6, 0.3 * pitch.Y),
  );
  return mergedRuns(high, 0.35 * pitch.Y).flatMap(([first, last]) => {
    const rows = coloured.subarray(first, last + 1);
    const peak = Math.max(...rows);
    const core = runsOf(rows, (share) => share >= 0.6 * peak).find(
      (run) => runLength(run) >= Math.max(4, 0.2 * pitch.Y),
    );
    if (!core) return [];
    const band: Run = [first + core[0], first + core[1]];
    const slots = slotsIn(image, band, pitch.X);
    return slots.length ? [{ core: band, last, slots }] : [];
  });
}

/** The share of chip pixels in each of some rows. */
export const rowShares = ({ rgb, w }: PixelImage, [first, last]: Run): Float64Array =>
  Float64Array.from({ length: last - first + 1 }, (_, row) => {
    let count = 0;
    for (let x = 0; x < w; x += 2) if (isChipPixel(rgb, ((first + row) * w + x) * 3)) count++;
    return count / Math.ceil(w / 2);
  });

/** The share of chip pixels in each column. */
export function columnShares({ rgb, w }: PixelImage, [first, last]: Run): Float64Array {
  const rows = Math.floor((last - first) / 2) + 1;
  return Float64Array.from({ length: w }, (_, x) => {
    let count = 0;
    for (let y = first; y <= last; y += 2) if (isChipPixel(rgb, (y * w + x) * 3)) count++;
    return count / rows;
  });
}

function slotsIn(image: PixelImage, core: Run, pitchX: number): Slot[] {
  const shares = columnShares(image, core);
  const seen = mergedRuns(
    runsOf(shares, (share) => share >= 0.5),
    Math.max(3, 0.06 * pitchX),
  ).filter((run) => runLength(run) >= Math.max(8, 0.18 * pitchX) && runLength(run) <= 5 * pitchX);
  if (!seen.length) return [];
  const width = upperMedian(seen.map(runLength));
  const step = seen.length > 1 ? upperMedian(gaps(seen.map(([first]) => first))) : 1.1 * width;

  const slots = seen.flatMap((run) => cutRun(run, width));
  const tryAt = (start: number): boolean => {
    const slot = { x0: Math.round(start), x1: Math.round(start + width - 1), isVirtual: true };
    const under = shares.subarray(Math.max(0, slot.x0), Math.max(0, slot.x1 + 1));
    const isThere =
      under.length > 0 && under.reduce((sum, share) => sum + share, 0) >= VIRTUAL * under.length;
    if (isThere) slots.push(slot);
    return isThere;
  };
  for (let x = seen[0][0] - step; x >= -0.3 * step && tryAt(x); x -= step);
  for (const [i, next] of seen.slice(1).entries()) fillGap(seen[i][1], next[0], width, step, tryAt);
  const end = seen[seen.length - 1][1];
  for (let x = end + 1; x + width - 1 <= image.w - 1 + 0.3 * step && tryAt(x); x += step);
  return slots.sort((a, b) => a.x0 - b.x0);
}

/** Chips that touch each other are parted by their usual width. */
function cutRun([first, last]: Run, width: number): Slot[] {
  if (last - first + 1 <= 1.7 * width) return [{ x0: first, x1: last, isVirtual: false }];
  const slots: Slot[] = [];
  for (let x0 = first; x0 <= last; x0 += width)
    slots.push({ x0, x1: Math.min(last, x0 + width - 1), isVirtual: false });
  return slots;
}

function fillGap(
  before: number,
  next: number,
  width: number,
  step: number,
  tryAt: (start: number) => boolean,
): void {
  let end = before;
  for (let x = before + 1 + step - width; x + width - 1 <= next - 1 + 0.4 * step; x += step) {
    if (tryAt(x)) end = Math.round(x + width - 1);
  }
  const room = next - 1 - end;
  if (room > 0.55 * width && room < 1.1 * step) tryAt(end + 1);
}

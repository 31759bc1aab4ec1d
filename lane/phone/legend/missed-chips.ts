/*
 * Looks for colour chips in the legend's rows that no known text accounts for, and offers what is
 * needed to identify them. findMissedChips gives boxes, and chipColour a box's body colour, which
 * chipJobs and beadOfColour can take. chipJobs only prepares the reads; agreedReading votes on
 * texts once they are read, while beadOfColour names a bead from colour alone. Both answer null
 * when their evidence is too thin.
 */
import { colourDistance, type Rgb, rgbToLab } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import { cropped } from '../../image/cut.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { type Run, runLength, runsOf } from '../../math/runs.ts';
import { jobsFor, type ReadJob } from '../../text/read.ts';
import { bodyColour, grown } from './chip-plan.ts';
import { columnShares, rowShares } from './chip-slots.ts';
import { chipCode, chipCodeAndQuantity, mostOften } from './chip-text.ts';
import type { LegendRows } from './types.ts';

const middleOf = ({ x0, x1 }: PixelBox): number => (x0 + x1) / 2;

/** Chips in the legend's rows beside which no known text stands. */
export function findMissedChips(
  image: PixelImage,
  { rows }: LegendRows,
  textPlaces: readonly number[],
): PixelBox[] {
  const missed: PixelBox[] = [];
  for (const { by0, by1 } of rows) {
    const [first, last] = [Math.max(0, Math.round(by0)), Math.min(image.h - 1, Math.round(by1))];
    const band = last - first < 8 ? null : chipRows(image, [first, last]);
    if (!band) continue;
    const height = runLength(band);
    for (const run of runsOf(columnShares(image, band), (share) => share >= 0.5)) {
      const width = runLength(run);
      const box = { x0: run[0], x1: run[1], y0: band[0], y1: band[1] };
      // At a height of 20 a chip may be 10 to 60 wide; narrower runs and long stripes are dropped.
      const isChip = width >= Math.max(10, 0.5 * height) && width <= 3 * height;
      // Boxes already collected count as known too. A chip 30 wide is known if a place lies less
      // than 18 from its middle.
      const isKnown = [...textPlaces, ...missed.map(middleOf)].some(
        (x) => Math.abs(x - middleOf(box)) < 0.6 * width,
      );
      if (isChip && !isKnown) missed.push(box);
    }
  }
  return missed;
}

/** The rows of a legend's band in which its chips are; null where there are none. */
function chipRows(image: PixelImage, [first, last]: Run): Run | null {
  const shares = rowShares(image, [first, last]);
  const peak = Math.max(...shares);
  if (peak < 0.05) return null;
  // The peak row itself meets the limit, so there is a run to take. If the first one is a single
  // row, the whole band is used instead.
  const [run] = runsOf(shares, (share) => share >= 0.6 * peak);
  return runLength(run) > 1 ? [first + run[0], first + run[1]] : [first, last];
}

/** How a chip's text is read: with more or less around it, and with only its dark or its light print left. */
export function chipJobs(image: PixelImage, chip: PixelBox, colour: Rgb): ReadJob[] {
  const { w, h } = boxSize(chip);
  const larger = grown(image, chip, Math.round(0.12 * (w - 1)), Math.round(0.15 * (h - 1)));
  const jobs = jobsFor([chip, larger], [true, false]);
  if (w < 10 || h < 8) return jobs;
  const part = cropped(image, { x: chip.x0, y: chip.y0, w, h });
  // This box is in the crop's own pixels, so each job must carry the crop's raster and width along
  // in its from.
  const whole = { x0: 0, x1: w - 1, y0: 0, y1: h - 1 };
  for (const isInk of [(pixel: Rgb) => Math.max(...pixel) < 200, (pixel: Rgb) => Math.min(...pixel) > 170]) {
    const from = { rgb: twoTone(part, colour, isInk), w };
    for (const scale of [true, false]) jobs.push({ box: whole, scale, from });
  }
  return jobs;
}

/**
 * Makes ink black on white whichever way it was printed. On a chip of 200, 30, 40 a white pixel
 * differs by 55 + 225 + 215 = 495 and passes the light test, so light print turns black too.
 */
function twoTone({ rgb }: PixelImage, colour: Rgb, isInk: (pixel: Rgb) => boolean): Uint8Array {
  const raster = new Uint8Array(rgb.length).fill(255);
  for (let i = 0; i < rgb.length; i += 3) {
    const pixel: Rgb = [rgb[i], rgb[i + 1], rgb[i + 2]];
    const distance = pixel.reduce((sum, value, channel) => sum + Math.abs(value - colour[channel]), 0);
    if (distance > 90 && isInk(pixel)) raster.fill(0, i, i + 3);
  }
  return raster;
}

/** What at least two of a chip's readings agree on. */
export function agreedReading(texts: readonly string[]): { code: string; qty: number | null } | null {
  const both = texts.map(chipCodeAndQuantity);
  const twice = <Value extends string>(values: (Value | null)[]): Value | null => {
    const most = mostOften(values);
    return values.filter((value) => value === most).length >= 2 ? most : null;
  };
  // Joined into one string, code and quantity must both be equal for two readings to count as the
  // same.
  const pair = twice(both.map((reading) => reading && `${reading.code} ${reading.qty}`));
  if (pair) return both.find((reading) => reading && `${reading.code} ${reading.qty}` === pair) ?? null;
  const code = twice(both.map((reading) => reading?.code ?? null));
  if (code) return { code, qty: null };
  // Bare codes are the last resort, and two legible ones suffice even if they differ: K3 and K8
  // give K3.
  const alone = texts.map(chipCode).filter((text) => text !== null);
  return alone.length >= 2 ? { code: mostOften(alone) as string, qty: null } : null;
}

/** The bead whose colour a chip clearly has; null where another one is nearly as close. */
export function beadOfColour(colour: Rgb): string | null {
  const lab = rgbToLab(...colour);
  const nearest = nearestTwo(MARD, (bead) => colourDistance(lab, rgbToLab(...bead)));
  // With distances of 8 and 13 the answer is null, with 8 and 14 it is the nearest bead.
  return nearest && nearest.distance < 15 && nearest.second - nearest.distance >= 6 ? nearest.code : null;
}

/** Also of the smallest chip, whose outer rows may show the page. */
export const chipColour = (image: PixelImage, chip: PixelBox): Rgb =>
  bodyColour(image, { ...chip, y0: chip.y0 + 2, y1: chip.y1 - 2 }, 1) ?? [128, 128, 128];

/*
 * Finds the badges of a colour list in two steps: rows of pixels are grouped into bands by their
 * coloured share, then each band is searched column by column. Clearly coloured columns are taken
 * first, the gaps around them are searched again for a weaker tint, and gaps that hold nothing but
 * print are judged by the median spread of their columns. Every candidate passes through badgeIn,
 * which shrinks it to its coloured pixels and may refuse it. The boxes of a row come in the order
 * of these searches, not from left to right.
 */
import type { PixelBox } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import {
  type Coloured,
  columnShares,
  isColoured,
  isTinted,
  type Run,
  runLength,
  runsAbove,
  type StripImage,
} from './strip-image.ts';

const LOWEST_ROW = 12;
/** Higher bands hold several rows of badges. */
const HIGHEST_ROW = 130;

/** The coloured badges of a list, row by row. `shares` says how much of each row of pixels is coloured. */
export const findBadges = (image: StripImage, shares: Float64Array): PixelBox[] =>
  badgeRows(shares).flatMap((row) => badgesOfRow(image, row));

/**
 * A band over 130 rows is searched again with 0.3 in place of 0.05, which parts rows of badges
 * that touch through weak colour.
 */
function badgeRows(shares: Float64Array): Run[] {
  const isRow = (run: Run) => runLength(run) >= LOWEST_ROW;
  // The last row may hold a single badge.
  return runsAbove(shares, 0.05)
    .filter(isRow)
    .flatMap((band) => {
      if (runLength(band) <= HIGHEST_ROW) return [band];
      // The subarray counts from 0, so band.from is added back: in a band from 100, a run from 10
      // to 59 becomes 110 to 159.
      const rows = runsAbove(shares.subarray(band.from, band.to + 1), 0.3)
        .filter(isRow)
        .map(({ from, to }) => ({ from: band.from + from, to: band.from + to }));
      return rows.length ? rows : [band];
    });
}

function badgesOfRow(image: StripImage, row: Run): PixelBox[] {
  const { w } = image;
  const [y0, y1] = [row.from, row.to];
  // Runs too narrow for a badge stay in: badgeIn refuses them, but they bound the gaps and tell
  // gapsWithPrint where print stands.
  const runs = runsAbove(columnShares(image, { x0: 0, x1: w - 1, y0, y1 }), 0.5).filter(
    (run) => runLength(run) >= 2,
  );
  const found: (PixelBox | null)[] = runs.map((run) => badgeIn(image, row, run, isColoured));
  for (const gap of gapsAround(runs, w)) {
    const tinted = columnShares(image, { x0: gap.from, x1: gap.to, y0, y1 }, isTinted);
    for (const run of longRuns(tinted, 0.5, gap)) found.push(badgeIn(image, row, run, isTinted));
  }
  for (const gap of gapsWithPrint(runs)) {
    const spreads = Float64Array.from({ length: runLength(gap) }, (_, i) =>
      columnSpread(image, gap.from + i, row),
    );
    for (const run of longRuns(spreads, 5, gap)) {
      if (runLength(run) >= 0.6 * runLength(gap)) found.push(badgeIn(image, row, run, isTinted, [200, 242]));
    }
  }
  return found.filter((badge) => badge !== null);
}

const longRuns = (values: Float64Array, threshold: number, { from }: Run): Run[] =>
  runsAbove(values, threshold)
    .filter((run) => runLength(run) >= 20)
    .map((run) => ({ from: from + run.from, to: from + run.to }));

const gapsBetween = (runs: readonly Run[]): Run[] =>
  runs
    .slice(1)
    .map((run, i) => ({ from: runs[i].to + 1, to: run.from - 1 }))
    .filter(({ from, to }) => to - from >= 20);

/** Where pale badges may stand, margins included. */
function gapsAround(runs: readonly Run[], w: number): Run[] {
  if (!runs.length) return [{ from: 0, to: w - 1 }];
  const [first, last] = [runs[0], runs[runs.length - 1]];
  const gaps = gapsBetween(runs);
  // Margins count from three columns on; longRuns drops what is too short in them.
  if (first.from > 2) gaps.unshift({ from: 0, to: first.from - 1 });
  if (last.to < w - 3) gaps.push({ from: last.to + 1, to: w - 1 });
  return gaps;
}

/** Gaps between badges in which only print showed: the badge around it is very pale. */
const gapsWithPrint = (runs: readonly Run[]): Run[] =>
  gapsBetween(runs.filter((run) => runLength(run) >= 40)).filter((gap) =>
    runs.some(({ from, to }) => from >= gap.from && to <= gap.to),
  );

/**
 * The median ignores print that covers less than half of the column.
 */
function columnSpread({ spread, w }: StripImage, x: number, { from, to }: Run): number {
  return upperMedian(Uint8Array.from({ length: to - from + 1 }, (_, i) => spread[(from + i) * w + x]));
}

/** The box of what is coloured in these rows and columns, if it is as large, as full and as dark as a badge. */
function badgeIn(
  image: StripImage,
  rows: Run,
  columns: Run,
  coloured: Coloured,
  [darkest, brightest] = [0, 255],
): PixelBox | null {
  const width = columns.to - columns.from;
  // Width is one less than the number of columns, so 41 to 261 columns pass.
  if (width < 40 || width > 260 || (coloured === isColoured && runLength(rows) > HIGHEST_ROW)) return null;
  const { w, brightness, spread } = image;
  // The box starts inside out, so the first coloured pixel sets all its sides.
  const box = { x0: w, x1: -1, y0: image.h, y1: -1 };
  let count = 0;
  for (let y = rows.from; y <= rows.to; y++) {
    for (let x = columns.from; x <= columns.to; x++) {
      if (!coloured(image, y * w + x)) continue;
      count++;
      box.x0 = Math.min(box.x0, x);
      box.x1 = Math.max(box.x1, x);
      box.y0 = Math.min(box.y0, y);
      box.y1 = y;
    }
  }
  const area = (box.x1 - box.x0 + 1) * (box.y1 - box.y0 + 1);
  // A box of 60 by 20 has 1200 pixels and needs 720 coloured ones; print may take the rest.
  if (count < 150 || box.x1 - box.x0 + 1 < 40 || box.y1 - box.y0 + 1 < 12 || count < 0.6 * area) return null;

  let [brightnesses, spreads] = [0, 0];
  for (let y = box.y0; y <= box.y1; y++) {
    for (let i = y * w + box.x0; i <= y * w + box.x1; i++) {
      brightnesses += brightness[i];
      spreads += spread[i];
    }
  }
  const level = brightnesses / area;
  // A bright box found by isColoured still passes if its mean spread is 8 or more.
  const isPaper = level > 250 && (coloured === isTinted || spreads / area < 8);
  return isPaper || level < darkest || level > brightest ? null : box;
}

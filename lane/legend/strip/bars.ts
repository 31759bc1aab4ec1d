import { colourDistance, type Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import { mean, upperMedian } from '../../math/numeric.ts';
import { type Run, runLength, runsAbove, type StripImage } from './strip-image.ts';

/** Columns that are looked at together; a bar's edge is known to half of that. */
const SLOT = 8;
const NARROWEST = 28;
/** Bars of one colour lie nearer to each other, through compression and print. */
const OTHER_COLOUR = 22;

/** The rows of joined colour bars in a strip. `shares` says how much of each row of pixels is coloured. */
export function findBars(ctx: EngineContext, image: StripImage, shares: Float64Array): PixelBox[][] {
  return barRows(ctx, shares).map((row) => {
    // The outermost rows are blurred.
    const body = { from: row.from + 1, to: row.to - 1 };
    const bars = colouredBars(image, body);
    const all = [...bars, ...whiteBars(image, body, bars)].sort((a, b) => a.from - b.from);
    return likeBars(
      ctx,
      image.w,
      all.filter((bar) => runLength(bar) >= NARROWEST),
    ).map(({ from, to }) => ({
      x0: from,
      x1: to,
      y0: body.from,
      y1: body.to,
    }));
  });
}

/** Rows of pixels that are mostly coloured, with paper above and below: a grid has none. */
function barRows({ setting }: EngineContext, shares: Float64Array): Run[] {
  const least = setting('LEG_BARROW_FG') || (setting('LEG_BARROW') ? 0.25 : 0.5);
  const rows: Run[] = [];
  for (let y = 0; y + SLOT <= shares.length; y++) {
    if (shares.subarray(y, y + SLOT).some((share) => share < least)) continue;
    let to = y + SLOT - 1;
    while (shares[to + 1] >= least - 0.05) to++;
    const isFree = !(shares[y - 1] >= 0.35 || shares[to + 1] >= 0.35);
    if (isFree) rows.push({ from: y, to });
    y = to;
  }
  return rows;
}

interface Slot {
  colour: Rgb;
  isOn: boolean;
}

function slotsOf({ rgb, w }: StripImage, { from, to }: Run): Slot[] {
  // Large print covers the middle.
  const edge = Math.max(1, Math.round(0.18 * (to - from + 1)));
  const rows = Array.from({ length: edge }, (_, i) => [from + i, to - i]).flat();
  const columns = Array.from({ length: w }, (_, x) => {
    const channel = (offset: number) => upperMedian(rows.map((y) => rgb[3 * (y * w + x) + offset]));
    return [channel(0), channel(1), channel(2)] as const;
  });
  return Array.from({ length: Math.ceil(w / SLOT) }, (_, slot) => {
    const own = columns.slice(slot * SLOT, (slot + 1) * SLOT);
    const middle = (of: (colour: Rgb) => number) => upperMedian(own.map(of));
    const spread = middle((colour) => Math.max(...colour) - Math.min(...colour));
    return {
      colour: [middle(([red]) => red), middle(([, green]) => green), middle(([, , blue]) => blue)],
      isOn: spread >= 10 || middle(mean) <= 215,
    };
  });
}

/** Stretches of one colour, as wide as a bar. */
function colouredBars(image: StripImage, body: Run): Run[] {
  const slots = slotsOf(image, body);
  const lastColumn = (slot: number) => Math.min(image.w, (slot + 1) * SLOT) - 1;
  const stretches = runsAbove(
    slots.map(({ isOn }) => Number(isOn)),
    0,
  ).flatMap(({ from, to }) => {
    const bars: Run[] = [];
    let first = slots[from];
    for (let slot = from; slot <= to; slot++) {
      const isNew = slot === from || colourDistance(slots[slot].colour, first.colour) >= OTHER_COLOUR;
      if (isNew) {
        first = slots[slot];
        bars.push({ from: slot * SLOT, to: lastColumn(slot) });
      } else bars[bars.length - 1].to = lastColumn(slot);
    }
    return bars;
  });
  return partTwins(stretches.filter((bar) => runLength(bar) >= NARROWEST));
}

/** Neighbours of nearly one colour look like one bar, twice as wide as the others. */
function partTwins(bars: readonly Run[]): Run[] {
  const widths = bars.map(runLength).sort((a, b) => a - b);
  const isMultiple = (width: number, of: number) =>
    Math.abs(width - Math.round(width / of) * of) <= 0.15 * of && width > 0.8 * of;
  const usual = widths.find(
    (width) => widths.filter((other) => isMultiple(other, width)).length > 0.8 * bars.length,
  );
  if (!usual) return [...bars];
  return bars.flatMap(({ from, to }) => {
    const width = to - from + 1;
    const count = Math.max(1, Math.round(width / usual));
    const start = (bar: number) => from + Math.round((bar * width) / count);
    return Array.from({ length: count }, (_, bar) => ({ from: start(bar), to: start(bar + 1) - 1 }));
  });
}

/** A white bar shows by its print alone. */
function whiteBars({ brightness, w }: StripImage, body: Run, bars: readonly Run[]): Run[] {
  const ends = [{ from: 0, to: -1 }, ...bars, { from: w, to: w }];
  return ends.slice(1).flatMap((bar, i) => {
    const gap = { from: ends[i].to + 1, to: bar.from - 1 };
    if (runLength(gap) < 20) return [];
    let count = 0;
    const print = { from: gap.to, to: gap.from };
    for (let y = body.from; y <= body.to; y++) {
      for (let x = gap.from; x <= gap.to; x++) {
        if (brightness[y * w + x] >= 180) continue;
        count++;
        print.from = Math.min(print.from, x);
        print.to = Math.max(print.to, x);
      }
    }
    if (count < 12 || runLength(print) < 5) return [];
    return [{ from: Math.max(gap.from, print.from - 1), to: Math.min(gap.to, print.to + 1) }];
  });
}

/** The bars, when they are as wide as each other and cover the strip; otherwise none. */
function likeBars({ setting }: EngineContext, w: number, bars: Run[]): Run[] {
  let alike = bars;
  if (!areAlike(bars)) {
    if (!setting('LEG_BARROW')) return [];
    const middle = upperMedian(bars.map(runLength));
    alike = bars.filter((bar) => Math.abs(runLength(bar) - middle) <= 0.3 * middle);
    if (!areAlike(alike)) return [];
  }
  const covered = alike.reduce((sum, bar) => sum + runLength(bar), 0);
  const least = setting('LEG_BARCOV') || (setting('LEG_BARROW') ? 0.15 : 0.5);
  return alike.length >= 3 && covered >= least * w ? alike : [];
}

function areAlike(bars: readonly Run[]): boolean {
  const widths = bars.map(runLength);
  const middle = mean(widths);
  return Math.sqrt(mean(widths.map((width) => (width - middle) ** 2))) <= 0.3 * middle;
}

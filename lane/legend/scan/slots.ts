/*
 * Looks for blocks that are missing from rows of found ones and returns a candidate for each place
 * that shows something. The found blocks are grouped into rows, each row's usual gap and width
 * tell where further blocks would sit, and the pixels at each such place are counted. Enough
 * coloured pixels make a colour slot; failing that, enough dark print makes a text slot, and
 * otherwise the place is dropped.
 */
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import { meanColour } from './block-colour.ts';
import { byLeft, type Candidate, groupRows, type ScanView } from './state.ts';

/** Where a row of blocks leaves room for one more. */
export interface Gap {
  left: number;
  /** The row's middle. */
  centre: number;
  /**
   * The mean width of the row's blocks, so it may be a fraction, as may `left`.
   */
  width: number;
  height: number;
}

/** What a gap shows: a block that was too pale to be found, print without a block, or nothing. */
interface GapPixels {
  total: number;
  /**
   * Places in the picture, y * w + x, of pixels whose channels sum to 361 up to 742; darker ones
   * are left out, so print doesn't count as colour.
   */
  coloured: number[];
  /** How many are as bright as paper. */
  bright: number;
  print: PixelBox & { count: number };
  /** The print's place in the gap, in whole pixels. */
  textArea: number;
}

/** Blocks as pale as the paper leave gaps in their rows. */
export function fillSlots(ctx: EngineContext, view: ScanView, solid: readonly Candidate[]): Candidate[] {
  const { loc, image } = view;
  const height = upperMedian(solid.map((box) => boxSize(box).h));
  // When tight, rows are told apart by block height rather than by grid pitch: with a pitch of 40
  // and blocks 30 high the reach falls from 80 to 30.
  const isTight = ctx.setting('LEG_SLOTFIX') && height > 0;
  const apart = Math.max(2 * loc.pitchY, 30);
  const slots: Candidate[] = [];
  for (const { centre, items } of groupRows(solid, isTight ? Math.min(apart, Math.max(height, 24)) : apart)) {
    // Two gaps at least are needed for a usual one to be told.
    if (items.length < 3) continue;
    const { gap, width } = spacing(items);
    const period = gap + width;
    const fill = (from: number, to: number) => {
      const count = Math.round((to - from) / period);
      // The first test matters where gaps are wider than blocks: with gap 50 and width 20 an
      // ordinary gap gives 50 / 70, which rounds to 1, but 50 is less than 75.
      if (to - from < 1.5 * gap || count < 1 || count > 3) return;
      // With gap 20 and width 40, one missing block leaves 80 pixels: 80 / 60 rounds to 1, and (80
      // - 40) / 2 puts 20 on either side.
      const between = (to - from - count * width) / (count + 1);
      for (let i = 0; i < count; i++) {
        const left = from + between + i * (width + between);
        const slot = slotAt(ctx, view, { left, centre, width, height: isTight ? height : width });
        if (slot) slots.push(slot);
      }
    };
    // Relies on spacing having sorted `items` in place; the two calls for the row's ends do too.
    for (const [i, item] of items.slice(1).entries()) fill(items[i].x1, item.x0);
    const last = items[items.length - 1].x1;
    // Beyond either end the search stops after two periods or at the picture's edge, so it adds
    // two slots a side at most.
    fill(last, Math.min(image.w, last + 2 * period));
    fill(Math.max(0, items[0].x0 - 2 * period), items[0].x0);
  }
  return slots;
}

/** How the blocks of a row follow each other; sorts them from left to right. */
export function spacing(row: Candidate[]): { gap: number; width: number } {
  row.sort(byLeft);
  return {
    gap: upperMedian(row.slice(1).map((item, i) => item.x0 - row[i].x1)),
    width: row.reduce((sum, item) => sum + boxSize(item).w, 0) / row.length,
  };
}

function slotAt(ctx: EngineContext, view: ScanView, gap: Gap): Candidate | null {
  const pixels = lookInto(view, gap);
  return isColoured(ctx, pixels) ? colourSlot(view, gap, pixels) : textSlot(gap, pixels);
}

export function lookInto({ image: { rgb, w }, top, bottom }: ScanView, gap: Gap): GapPixels {
  const { left, centre, width, height } = gap;
  const rows = (share: number) => ({
    y0: Math.max(top, Math.round(centre - share * height)),
    y1: Math.min(bottom - 1, Math.round(centre + share * height)),
  });
  // Colour is counted a little beyond the block's height, print a little within it: for height 40
  // around row 100, rows 76 to 124 and 82 to 118.
  const window = rows(0.6);
  const text = rows(0.45);
  const x0 = Math.round(Math.max(0, left));
  const x1 = Math.min(w - 1, Math.round(left + width));
  const coloured: number[] = [];
  // Starts as an inside-out box that the first print pixel sets right; while `count` is 0 its
  // edges mean nothing.
  const print = { count: 0, x0: w, x1: -1, y0: bottom, y1: -1 };
  let bright = 0;
  for (let y = window.y0; y <= window.y1; y++) {
    for (let x = x0; x <= x1; x++) {
      const at = (y * w + x) * 3;
      const sum = rgb[at] + rgb[at + 1] + rgb[at + 2];
      if (sum >= 743) bright++;
      else if (sum > 360) coloured.push(y * w + x);
      if (sum >= 300 || y < text.y0 || y > text.y1) continue;
      print.count++;
      print.x0 = Math.min(print.x0, x);
      print.x1 = Math.max(print.x1, x);
      print.y0 = Math.min(print.y0, y);
      // Rows are visited downwards, so the latest one is the lowest.
      print.y1 = y;
    }
  }
  const columns = Math.max(0, x1 - x0 + 1);
  const total = columns * Math.max(0, window.y1 - window.y0 + 1);
  return { total, coloured, bright, print, textArea: columns * (text.y1 - text.y0 + 1) };
}

/**
 * The check for any colour at all keeps a window without pixels from passing as 0 >= 0.
 */
export const isColoured = ({ setting }: EngineContext, { total, coloured }: GapPixels): boolean =>
  coloured.length > 0 && coloured.length >= setting('LEG_SLOTTHR') * total;

/**
 * The box comes from the gap, not from the coloured pixels, and isn't clipped to the picture. Its
 * colour is set here because scanLegend measures only blocks that aren't slots.
 */
export function colourSlot({ image }: ScanView, gap: Gap, { coloured }: GapPixels): Candidate {
  const { left, centre, width, height } = gap;
  const mean = meanColour(image, coloured);
  return {
    x0: Math.round(left),
    x1: Math.round(left + width),
    y0: Math.round(centre - height / 2),
    y1: Math.round(centre + height / 2),
    count: coloured.length,
    pixels: new Int32Array(),
    mean,
    colour: mean,
    slot: 'colour',
  };
}

export function textSlot({ width }: Gap, { print, textArea }: GapPixels): Candidate | null {
  // The floor of 20 pixels holds for areas up to about 3,300; an area of 10,000 needs 60.
  if (!print.count || print.count < Math.max(20, 0.006 * textArea)) return null;
  const white: Rgb = [255, 255, 255];
  return {
    ...print,
    pixels: new Int32Array(),
    mean: white,
    colour: white,
    slot: 'text',
    slotSize: Math.round(width),
  };
}

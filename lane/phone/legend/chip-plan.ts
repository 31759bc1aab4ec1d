/*
 * Decides which rectangles of a colour chip are worth reading as text, without reading any.
 * `planChip` takes the body colour first, since print on the chip is whatever differs from it, and
 * then looks for dark print below. That second look chooses between a code with its quantity
 * underneath and both on the chip. `textZone` narrows an area to its first line of text through an
 * ink mask and gives the box in picture coordinates.
 */
import type { Rgb } from '../../colour/lab.ts';
import { inkBox, inkComponents } from '../../glyph/ink.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { runsOf } from '../../math/runs.ts';
import type { ChipBand, Slot } from './chip-slots.ts';

/** Where a chip's texts stand. */
type ChipText =
  /** The code on the chip, the quantity below it. */
  | { code: PixelBox | null; quantity: PixelBox | null }
  /** Both on the chip; the whole chip is read as well. */
  | { inline: PixelBox; whole: PixelBox };

export interface ChipPlan {
  box: PixelBox;
  colour: Rgb;
  isVirtual: boolean;
  text: ChipText;
}

/**
 * `i` is the offset of a pixel's red byte in `rgb`, not the number of the pixel.
 */
type IsInk = (i: number) => boolean;

const DIFFERENT = 90;
const DARK = 150;

const clip = ({ w, h }: PixelImage, { x0, x1, y0, y1 }: PixelBox): PixelBox => ({
  x0: Math.max(0, x0),
  x1: Math.min(w - 1, x1),
  y0: Math.max(0, y0),
  y1: Math.min(h - 1, y1),
});

export const grown = (
  image: PixelImage,
  { x0, x1, y0, y1 }: PixelBox,
  columns: number,
  rows: number,
): PixelBox => clip(image, { x0: x0 - columns, x1: x1 + columns, y0: y0 - rows, y1: y1 + rows });

/** Plans what to read of a chip; null where it shows no print. */
export function planChip(image: PixelImage, band: ChipBand, slot: Slot, pitchY: number): ChipPlan | null {
  const { rgb } = image;
  const [top, bottom] = band.core;
  const box = clip(image, { x0: slot.x0, x1: slot.x1, y0: top, y1: bottom });
  const { w: width } = boxSize(box);
  const colour = bodyColour(image, box);
  if (!colour) return null;
  const [red, green, blue] = colour;
  // The three channel differences are added up: against a body of 200, 200, 200 a pixel of 170,
  // 170, 170 gives exactly 90 and is not print yet. Light print on a dark chip counts as well.
  const isPrinted: IsInk = (i) =>
    Math.abs(rgb[i] - red) + Math.abs(rgb[i + 1] - green) + Math.abs(rgb[i + 2] - blue) > DIFFERENT;
  const isDark: IsInk = (i) => Math.max(rgb[i], rgb[i + 1], rgb[i + 2]) < DARK;

  // Negative growth shrinks: a chip 60 wide whose rows span 30 loses 6 columns and 4 rows on each
  // side, which keeps its border out of the ink.
  const inner = grown(image, box, -Math.round(0.1 * width), -Math.round(0.14 * (bottom - top)));
  if (inkShare(image, inner, isPrinted) <= 0.01) return null;
  const below = clip(image, {
    x0: box.x0 - Math.round(0.1 * width),
    x1: box.x1 + Math.round(0.1 * width),
    y0: bottom + 1,
    y1: band.last + Math.round(0.8 * pitchY),
  });
  const plan = { box, colour, isVirtual: slot.isVirtual };
  const code = textZone(image, inner, isPrinted);
  // If the chip ends on the picture's last row, `below` is empty and its share 0, so the chip is
  // taken to hold both texts.
  if (inkShare(image, below, isDark) > 0.02)
    return { ...plan, text: { code, quantity: textZone(image, below, isDark) } };
  if (!code) return null;
  return { ...plan, text: { inline: code, whole: grown(image, box, Math.round(0.05 * width), 2) } };
}

/** The colour of the pixel in the middle of the chip's, from dark to light; null where it has too few. */
export function bodyColour({ rgb, w }: PixelImage, { x0, x1, y0, y1 }: PixelBox, fewest = 16): Rgb | null {
  const pixels: number[] = [];
  for (let y = y0; y <= y1; y += 2) for (let x = x0 + 2; x <= x1 - 2; x += 2) pixels.push((y * w + x) * 3);
  if (pixels.length < fewest) return null;
  const sum = (i: number) => rgb[i] + rgb[i + 1] + rgb[i + 2];
  // The median is the colour of a real pixel, and it stays on the body while print covers fewer
  // than half of the samples.
  const middle = pixels.sort((a, b) => sum(a) - sum(b))[pixels.length >> 1];
  return [rgb[middle], rgb[middle + 1], rgb[middle + 2]];
}

function inkMask({ w }: PixelImage, area: PixelBox, isInk: IsInk): Uint8Array {
  const { w: width, h: height } = boxSize(area);
  return Uint8Array.from({ length: Math.max(0, width) * Math.max(0, height) }, (_, at) => {
    const y = area.y0 + Math.floor(at / width);
    return Number(isInk((y * w + area.x0 + (at % width)) * 3));
  });
}

function inkShare(image: PixelImage, area: PixelBox, isInk: IsInk): number {
  const ink = inkMask(image, area, isInk);
  return ink.length ? ink.reduce((sum, value) => sum + value, 0) / ink.length : 0;
}

/** The box around the first line of text; what touches the window's edges are frames and round corners. */
function textZone(image: PixelImage, area: PixelBox, isInk: IsInk): PixelBox | null {
  const { w, h } = boxSize(area);
  if (w < 6 || h < 4) return null;
  const ink = inkMask(image, area, isInk);
  // Pieces at the edge have to go before the rows are counted, or a frame could set the peak.
  for (const { pts, x0, x1, y0, y1 } of inkComponents(ink, w, h)) {
    if (x0 === 0 || y0 === 0 || x1 === w - 1 || y1 === h - 1) for (const pixel of pts) ink[pixel] = 0;
  }
  const rows = Array.from({ length: h }, (_, y) =>
    ink.subarray(y * w, (y + 1) * w).reduce((sum, value) => sum + value, 0),
  );
  const peak = Math.max(...rows);
  if (peak < 3) return null;
  // A row counts from a quarter of the fullest one, but at least 2 pixels: a peak of 20 asks for
  // 5, a peak of 6 for 2.
  let [first, last] = runsOf(rows, (count) => count >= Math.max(2, 0.25 * peak))[0];
  // Fainter rows join too, across a gap of one empty row; past the area's end the lookup is
  // undefined and the loop stops.
  while (rows[last + 1] || rows[last + 2]) last++;
  while (rows[first - 1] || rows[first - 2]) first--;
  // A span of 4 gets 3 more rows at each end and becomes 10, as far as the area allows.
  const missing = Math.max(0, Math.ceil((9 - (last - first)) / 2));
  first = Math.max(0, first - missing);
  last = Math.min(h - 1, last + missing);
  const text = inkBox({ ink: ink.subarray(first * w, (last + 1) * w), w, h: last - first + 1 });
  if (!text) return null;
  const { x0, y0 } = area;
  const inPicture = {
    x0: x0 + text.x0,
    x1: x0 + text.x1,
    y0: y0 + first + text.y0,
    y1: y0 + first + text.y1,
  };
  return grown(image, inPicture, 2, 2);
}

import type { Rgb } from '../../colour/lab.ts';
import { medianColour, pixelsIn } from '../../image/box-pixels.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';

/* Where a legend prints a code's colour depends on its layout: under the code, around it, above it or left of it. */

const NEAR_WHITE = 235;

/** The part of a box that lies in the picture; null when it is a single row or column, or less. */
function clipped({ w, h }: PixelImage, { x0, x1, y0, y1 }: PixelBox): PixelBox | null {
  const inside = {
    x0: Math.max(0, x0),
    x1: Math.min(w - 1, x1),
    y0: Math.max(0, y0),
    y1: Math.min(h - 1, y1),
  };
  return inside.x1 > inside.x0 && inside.y1 > inside.y0 ? inside : null;
}

/** Too few pixels tell no colour. */
const colourOf = (image: PixelImage, pixels: Int32Array, least: number): Rgb | null =>
  pixels.length < least ? null : medianColour(image, pixels);

/** A thin ring close around the box: the colour that a code stands on, or the page's. */
export function swatchAround(image: PixelImage, box: PixelBox): Rgb | null {
  const width = Math.max(2, Math.round(0.12 * (box.y1 - box.y0)));
  const outer = { x0: box.x0 - width, x1: box.x1 + width, y0: box.y0 - width, y1: box.y1 + width };
  const area = clipped(image, outer);
  if (!area) return null;
  const ring = pixelsIn(image, area).filter((pixel) => {
    const [x, y] = [pixel % image.w, Math.floor(pixel / image.w)];
    return x < box.x0 || x > box.x1 || y < box.y0 || y > box.y1;
  });
  return colourOf(image, ring, 20);
}

/** A band above the box: the upper part of a capsule, or a block above its code. Seams between blocks don't count. */
export function swatchAbove(image: PixelImage, { x0, x1, y0, y1 }: PixelBox): Rgb | null {
  const [width, height] = [x1 - x0, y1 - y0];
  const area = clipped(image, {
    x0: Math.round(x0 - 0.15 * width),
    x1: Math.round(x1 + 0.15 * width),
    y0: Math.round(y0 - 1.25 * height),
    y1: Math.round(y0 - 0.2 * height),
  });
  if (!area) return null;
  const pixels = pixelsIn(image, area);
  const { rgb } = image;
  const tinted = pixels.filter(
    (pixel) => Math.min(rgb[3 * pixel], rgb[3 * pixel + 1], rgb[3 * pixel + 2]) <= NEAR_WHITE,
  );
  return colourOf(image, tinted, 20) ?? colourOf(image, pixels, 20);
}

/** The box with its surroundings: a block's colour when the code is printed in it, and takes few of its pixels. */
export function swatchUnder(image: PixelImage, { x0, x1, y0, y1 }: PixelBox, grow = 0.6): Rgb | null {
  const [more, higher] = [grow * (x1 - x0), grow * (y1 - y0)];
  const area = clipped(image, {
    x0: Math.round(x0 - more),
    x1: Math.round(x1 + more),
    y0: Math.round(y0 - higher),
    y1: Math.round(y1 + higher),
  });
  return area && colourOf(image, pixelsIn(image, area, 2), 16);
}

/** A band left of the box: the block of a row that prints block, code and quantity side by side. */
export function swatchLeft(image: PixelImage, { x0, y0, y1 }: PixelBox): Rgb | null {
  const area = {
    x0: Math.max(0, Math.round(x0 - 1.5 * (y1 - y0))),
    x1: Math.min(image.w, x0) - 1,
    y0: Math.max(0, y0),
    y1: Math.min(image.h - 1, y1),
  };
  return area.x1 > area.x0 ? colourOf(image, pixelsIn(image, area), 6) : null;
}

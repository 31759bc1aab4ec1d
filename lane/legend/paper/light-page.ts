import type { Rgb } from '../../colour/lab.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { forGround } from './paper.ts';

/** Three channels added up. */
const DARK = 240;
/** So far around the grid reaches its page, as a share of the grid's longer side; a chat may lie beyond. */
const NEAR = 0.08;

/** Whether a chart shows light print on a dark ground, as apps do at night. */
export function isDarkPage(image: PixelImage, grid: PixelBox): boolean {
  const reach = NEAR * Math.max(grid.x1 - grid.x0, grid.y1 - grid.y0);
  let dark = 0;
  let all = 0;
  forGround(image, grid, (x, y, at) => {
    if (x < grid.x0 - reach || x > grid.x1 + reach || y < grid.y0 - reach || y > grid.y1 + reach) return;
    all++;
    if (image.rgb[at] + image.rgb[at + 1] + image.rgb[at + 2] < DARK) dark++;
  });
  return dark > 0.6 * all;
}

const shiftOf = (red: number, green: number, blue: number): number =>
  255 - Math.max(red, green, blue) - Math.min(red, green, blue);

/** Makes dark colours light and light ones dark, each in its own hue; done twice it changes nothing. */
export function swapLightness([red, green, blue]: Rgb): Rgb {
  const shift = shiftOf(red, green, blue);
  return [red + shift, green + shift, blue + shift];
}

export function withLightnessSwapped({ rgb, w, h }: PixelImage): PixelImage {
  const swapped = new Uint8Array(rgb.length);
  for (let at = 0; at < rgb.length; at += 3) {
    const shift = shiftOf(rgb[at], rgb[at + 1], rgb[at + 2]);
    for (let i = at; i < at + 3; i++) swapped[i] = rgb[i] + shift;
  }
  return { rgb: swapped, w, h };
}

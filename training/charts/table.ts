/*
 * Turns a flat chart into a photo of a printed sheet on a table. The chart gets a paper margin,
 * the camera maps each photo pixel back to a point of the sheet, and the loop writes over the
 * table's pixels in place, with sheet or with shadow. Blur, light and compression then act on the
 * whole photo, so sheet and table share them. The truth goes the other way, from chart to photo,
 * through the same camera.
 */
import type { PixelImage } from '../../lane/image/types.ts';
import { type Pose, placeCamera } from './camera.ts';
import { chooseLight, relight } from './photo.ts';
import { blur, recompress } from './pixels.ts';
import type { Random } from './random.ts';
import { drawTable } from './table-top.ts';
import type { Chart } from './truth.ts';
import { moveTruth } from './wear.ts';

/** A printed sheet photographed where it lies. */
export function onTable(random: Random, { picture, truth }: Chart, pose: Pose): Chart {
  const long = random.pick([2400, 3000]);
  const [w, h] = random.chance(0.6) ? [long * 0.75, long] : [long, long * 0.75];
  const margin = Math.round(random.between(0.01, 0.08) * picture.w);
  const sheet = withMargin(picture, margin);
  const photo = drawTable(random, w, h);
  const camera = placeCamera(random, sheet, photo, pose);
  const shadow = 30 * camera.reduction;
  const { rgb } = photo;
  for (let v = 0, to = 0; v < h; v++) {
    for (let u = 0; u < w; u++, to += 3) {
      const { x, y, light } = camera.sheetPoint(u, v);
      // The distance past the furthest edge; zero or less on the sheet.
      const outside = Math.max(-x, -y, x - sheet.w + 1, y - sheet.h + 1);
      if (outside > 0) {
        // The shadow is darkest at the edge, 0.6, and fades out: with `shadow` 40, a point 10
        // outside gets 0.7.
        const shade = Math.min(1, 0.6 + (0.4 * outside) / shadow);
        for (let i = to; i < to + 3; i++) rgb[i] *= shade;
      } else copyPixel(sheet, x - 0.5, y - 0.5, light, rgb, to);
    }
  }
  const seen = random.chance(0.7) ? blur(photo, random.between(0.4, 1.1)) : photo;
  const light = chooseLight(random);
  // Lamplight leaves a third of the brightness, and strong noise.
  const lit = random.chance(0.15) ? { ...light, level: 0.4, noise: 9 } : { ...light, haze: 0.6 * light.haze };
  // The truth's places count from the chart without its margin, so that is added before the camera
  // maps them.
  const moved = moveTruth(truth, (x, y) => camera.photoPoint([x + margin, y + margin]));
  return {
    picture: recompress(relight(random, seen, lit), random.between(75, 95)),
    truth: { ...moved, tags: [...truth.tags, 'table', pose.bend.kind] },
  };
}

function withMargin({ rgb, w, h }: PixelImage, margin: number): PixelImage {
  const sheet = { w: w + 2 * margin, h: h + 2 * margin };
  const pixels = new Uint8Array(sheet.w * sheet.h * 3).fill(250);
  for (let y = 0; y < h; y++) {
    pixels.set(rgb.subarray(y * w * 3, (y + 1) * w * 3), ((y + margin) * sheet.w + margin) * 3);
  }
  return { rgb: pixels, ...sheet };
}

function copyPixel(
  { rgb, w, h }: PixelImage,
  x: number,
  y: number,
  light: number,
  into: Uint8Array,
  to: number,
): void {
  // Stopping at w - 2 and h - 2 keeps the right and lower neighbours inside the picture, which
  // must be at least 2 by 2.
  const left = Math.max(0, Math.min(w - 2, Math.floor(x)));
  const top = Math.max(0, Math.min(h - 2, Math.floor(y)));
  const [fx, fy] = [Math.max(0, Math.min(1, x - left)), Math.max(0, Math.min(1, y - top))];
  const from = (top * w + left) * 3;
  for (let i = 0; i < 3; i++) {
    const above = rgb[from + i] * (1 - fx) + rgb[from + i + 3] * fx;
    const below = rgb[from + i + 3 * w] * (1 - fx) + rgb[from + i + 3 * w + 3] * fx;
    // A Uint8Array wraps instead of clamping: without the limit 300 would turn into 44.
    into[to + i] = Math.min(255, (above * (1 - fy) + below * fy) * light);
  }
}

/*
 * Turns a clean chart into a phone photo of its printout and updates the truth to match. The order
 * follows the light: ink dots, lens blur, lighting, one colour per sensor pixel, then the phone's
 * own smoothing, sharpening and compression. Sizes and lattice are left as they are.
 */
import type { PixelImage } from '../../lane/image/types.ts';
import { grey, lumaOf } from './colours.ts';
import { chooseLight, relight } from './photo.ts';
import { blur, recompress } from './pixels.ts';
import type { Random } from './random.ts';
import { channelAt, develop } from './sensor.ts';
import type { Chart } from './truth.ts';

/** Printed, at times without colour, and photographed with a phone, which smooths and sharpens what it saw. */
export function photographPrint(random: Random, { picture, truth }: Chart): Chart {
  const sheet = halftone(random, random.chance(0.25) ? withoutColour(picture) : picture);
  const [softness, smoothness] = [random.between(0.3, 0.9), random.between(0.2, 0.6)];
  const light = chooseLight(random);
  const seen = relight(random, blur(sheet, softness), light);
  const developed = develop(mosaic(seen), seen.w, seen.h);
  const photo = sharpen(blur(developed, smoothness), random.between(0.8, 1.6), random.between(0.2, 1.5));
  // Both blurs join as squares and become a share of a cell: 0.6 and 0.25 make 0.65 pixels, or
  // 0.0325 of a pitch of 20.
  const share = Math.hypot(softness, smoothness) / Math.min(truth.lattice.pitchX, truth.lattice.pitchY);
  const print = truth.print && {
    ...truth.print,
    blur: Math.hypot(truth.print.blur, share),
    noise: light.noise / 2,
    light: light.level,
  };
  return {
    picture: recompress(photo, random.between(70, 95)),
    truth: { ...truth, print, tags: [...truth.tags, 'paper'] },
  };
}

function withoutColour({ rgb, w, h }: PixelImage): PixelImage {
  const out = new Uint8Array(rgb.length);
  for (let i = 0; i < rgb.length; i += 3) out.set(grey(lumaOf([rgb[i], rgb[i + 1], rgb[i + 2]])), i);
  return { rgb: out, w, h };
}

/** Printers mix colours from dots of full ink; those are about as large as a camera's pixels. */
function halftone(random: Random, { rgb, w, h }: PixelImage): PixelImage {
  const angle = random.between(0, Math.PI / 2);
  const period = random.size(1.6, 4);
  // These become radians per pixel: at angle 0 and period 4 the wave advances 1.57 a pixel and
  // repeats after four.
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)].map((share) => (2 * Math.PI * share) / period);
  const strength = random.chance(0.6) ? random.between(0, 0.6) : 0;
  // Without dots the caller gets the same pixel array back, not a copy.
  if (!strength) return { rgb, w, h };
  const out = new Uint8Array(rgb.length);
  for (let y = 0, at = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const threshold = 127 + 64 * (Math.cos(x * cos + y * sin) + Math.cos(y * cos - x * sin));
      for (const end = at + 3; at < end; at++) {
        // A value of 200 against a threshold of 180 gives 187; at strength 0.5 the pixel ends at
        // 193.
        const dot = Math.max(0, Math.min(255, 127 + 3 * (rgb[at] - threshold)));
        out[at] = rgb[at] + strength * (dot - rgb[at]);
      }
    }
  }
  return { rgb: out, w, h };
}

/** What the sensor keeps of a picture: one colour for each pixel. */
const mosaic = ({ rgb, w, h }: PixelImage): Float32Array =>
  Float32Array.from({ length: w * h }, (_, i) => rgb[3 * i + channelAt(i % w, Math.floor(i / w))]);

function sharpen(picture: PixelImage, spread: number, strength: number): PixelImage {
  const soft = blur(picture, spread).rgb;
  // A value of 200 over a soft 180 rises to 220 at strength 1. The clamped array stops overshoot
  // at 0 and 255, where a plain one would wrap.
  const rgb = Uint8ClampedArray.from(picture.rgb, (value, i) => value + strength * (value - soft[i]));
  return { ...picture, rgb: new Uint8Array(rgb.buffer) };
}

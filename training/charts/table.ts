import { createCanvas } from '@napi-rs/canvas';
import type { PixelImage } from '../../lane/image/types.ts';
import { type Pose, placeCamera } from './camera.ts';
import { css, grey } from './colours.ts';
import { chooseLight, relight } from './photo.ts';
import { blur, pixelsOf, recompress } from './pixels.ts';
import type { Random } from './random.ts';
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
      const outside = Math.max(-x, -y, x - sheet.w + 1, y - sheet.h + 1);
      if (outside > 0) {
        const shade = Math.min(1, 0.6 + (0.4 * outside) / shadow);
        for (let i = to; i < to + 3; i++) rgb[i] *= shade;
      } else copyPixel(sheet, x - 0.5, y - 0.5, light, rgb, to);
    }
  }
  const seen = random.chance(0.7) ? blur(photo, random.between(0.4, 1.1)) : photo;
  const light = chooseLight(random);
  // Lamplight leaves a third of the brightness, and strong noise.
  const lit = random.chance(0.15) ? { ...light, level: 0.4, noise: 9 } : { ...light, haze: 0.6 * light.haze };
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
  const left = Math.max(0, Math.min(w - 2, Math.floor(x)));
  const top = Math.max(0, Math.min(h - 2, Math.floor(y)));
  const [fx, fy] = [Math.max(0, Math.min(1, x - left)), Math.max(0, Math.min(1, y - top))];
  const from = (top * w + left) * 3;
  for (let i = 0; i < 3; i++) {
    const above = rgb[from + i] * (1 - fx) + rgb[from + i + 3] * fx;
    const below = rgb[from + i + 3 * w] * (1 - fx) + rgb[from + i + 3 * w + 3] * fx;
    into[to + i] = Math.min(255, (above * (1 - fy) + below * fy) * light);
  }
}

/** Wood, cloth, a cutting mat with lines of its own, stone, or a plain table. */
function drawTable(random: Random, w: number, h: number): PixelImage {
  const ctx = createCanvas(w, h).getContext('2d');
  const kind = random.pick(['wood', 'cloth', 'mat', 'stone', 'dark', 'plain'] as const);
  const reach = Math.hypot(w, h) / 2;
  const hue = random.whole(15, 45);
  ctx.fillStyle = {
    wood: `hsl(${hue}, 40%, 55%)`,
    cloth: `hsl(${random.whole(0, 360)}, 25%, 60%)`,
    mat: 'rgb(40, 110, 80)',
    stone: css(grey(random.whole(120, 190))),
    dark: css(grey(random.whole(25, 60))),
    plain: css(grey(random.whole(90, 235))),
  }[kind];
  ctx.fillRect(0, 0, w, h);
  ctx.translate(w / 2, h / 2);
  ctx.rotate(random.between(-0.5, 0.5));
  const across = (y: number, thick: number) => ctx.fillRect(-reach, y, 2 * reach, thick);
  const down = (x: number, thick: number) => ctx.fillRect(x, -reach, thick, 2 * reach);
  if (kind === 'wood') {
    for (let y = -reach; y < reach; y += random.between(3, 22)) {
      ctx.fillStyle = `hsla(${hue}, 40%, ${random.whole(25, 65)}%, ${random.between(0.1, 0.5)})`;
      across(y, random.between(1, 10));
    }
    ctx.fillStyle = 'rgba(40, 20, 10, 0.7)';
    for (let y = -reach; y < reach; y += 330) across(y, 5);
  } else if (kind === 'cloth') {
    for (let at = -reach; at < reach; at += 12) {
      ctx.fillStyle = 'rgba(255, 255, 255, 0.18)';
      across(at, 5);
      ctx.fillStyle = 'rgba(0, 0, 0, 0.15)';
      down(at, 5);
    }
  } else if (kind === 'mat') {
    ctx.fillStyle = 'rgba(230, 240, 200, 0.8)';
    for (let at = -reach; at < reach; at += 75) {
      across(at, 3);
      down(at, 3);
    }
  } else if (kind === 'stone') {
    for (let speck = 0; speck < 1500; speck++) {
      ctx.fillStyle = css(grey(random.pick([0, 255])), 0.1);
      ctx.beginPath();
      ctx.arc(
        random.between(-reach, reach),
        random.between(-reach, reach),
        random.size(3, 80),
        0,
        2 * Math.PI,
      );
      ctx.fill();
    }
  }
  return pixelsOf(ctx);
}

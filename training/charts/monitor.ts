import { createCanvas } from '@napi-rs/canvas';
import { redraw } from '../../lane/image/redraw.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import type { Point } from './camera.ts';
import { css, grey } from './colours.ts';
import { cssFont, type Face } from './fonts.ts';
import { chooseLight, relight } from './photo.ts';
import { blur, canvasOf, pixelsOf, recompress } from './pixels.ts';
import type { Random } from './random.ts';
import { channelAt, develop } from './sensor.ts';
import type { Chart } from './truth.ts';
import { moveTruth } from './wear.ts';

const BEZEL = 60;

/** What lens, screen pixels and missing colours make of a sharp edge, in the camera's pixels. */
const CAMERA_BLUR = 1.2;

/** A chart in a viewer's window on a monitor, photographed by hand; `straightened` as for `photographScreen`. */
export function onMonitor(random: Random, faces: readonly Face[], chart: Chart, straightened = false): Chart {
  const desktop = drawDesktop(random, random.pick(faces), chart.picture);
  const truth = moveTruth(chart.truth, (x, y) => [x + desktop.x, y + desktop.y]);
  return photographScreen(random, { picture: desktop.screen, truth }, straightened);
}

/** A camera before the middle of a screen: turned a little, one side a little nearer. */
interface Stand {
  /** The camera's pixels for one of the screen. */
  scale: number;
  turn: number;
  nearerX: number;
  nearerY: number;
}

/** Which points of the photo and of the screen belong together. */
function placeBefore({ w, h }: PixelImage, { scale, turn, nearerX, nearerY }: Stand) {
  const photo = { w: Math.round(w * scale + 2 * BEZEL), h: Math.round(h * scale + 2 * BEZEL) };
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  return {
    ...photo,
    screenPoint(u: number, v: number): Point {
      const [a, b] = [u - photo.w / 2, v - photo.h / 2];
      const depth = (1 + nearerX * a + nearerY * b) * scale;
      return [w / 2 + (cos * a - sin * b) / depth, h / 2 + (sin * a + cos * b) / depth];
    },
    photoPoint(x: number, y: number): Point {
      const [p, q] = [(x - w / 2) * scale, (y - h / 2) * scale];
      const [a, b] = [cos - p * nearerX, -sin - p * nearerY];
      const [c, d] = [sin - q * nearerX, cos - q * nearerY];
      const determinant = a * d - b * c;
      return [photo.w / 2 + (p * d - q * b) / determinant, photo.h / 2 + (q * a - p * c) / determinant];
    },
  };
}

/**
 * A screen under a camera: its coloured stripes beat with the camera's own pixels, on the white paper too.
 * `straightened` sets the photo upright again, as the engine does before it cuts cells.
 */
export function photographScreen(
  random: Random,
  { picture: screen, truth }: Chart,
  straightened = false,
): Chart {
  const scale = Math.min(random.between(1.3, 2.4), 2900 / screen.w);
  const turn = random.normal(0.02);
  const [nearerX, nearerY] = [random.normal(3e-5), random.normal(3e-5)];
  const camera = placeBefore(screen, { scale, turn, nearerX, nearerY });
  const sensor = expose(random, screen, camera.w, camera.h, camera.screenPoint);
  const light = chooseLight(random);
  const lit = {
    ...light,
    level: random.between(0.85, 1.1),
    haze: light.haze / 2,
    noise: Math.min(4, light.noise),
  };
  const shot = relight(random, blur(develop(sensor, camera.w, camera.h), random.between(0.5, 1)), lit);
  const photo = recompress(shot, random.between(75, 95));
  const blurred = CAMERA_BLUR / (scale * Math.min(truth.lattice.pitchX, truth.lattice.pitchY));
  const tagged = {
    ...truth,
    print: truth.print && {
      ...truth.print,
      blur: Math.hypot(truth.print.blur, blurred),
      noise: lit.noise,
      light: lit.level,
    },
    tags: [...truth.tags, 'monitor'],
  };
  if (!straightened) return { picture: photo, truth: moveTruth(tagged, camera.photoPoint) };
  const upright = placeBefore(screen, { scale, turn: 0, nearerX: 0, nearerY: 0 });
  return {
    picture: redraw(photo, (u, v) => camera.photoPoint(...upright.screenPoint(u, v))),
    truth: moveTruth(tagged, upright.photoPoint),
  };
}

/** A viewer's window with the chart in it, and a list of files beside it where there is room. */
function drawDesktop(random: Random, face: Face, chart: PixelImage) {
  const w = Math.max(chart.w + random.whole(60, 500), 900);
  const h = Math.max(chart.h + random.whole(90, 260), 700);
  const ctx = createCanvas(w, h).getContext('2d');
  ctx.fillStyle = css(grey(random.pick([255, 250, 240, 60])));
  ctx.fillRect(0, 0, w, h);
  ctx.fillStyle = css(grey(222));
  ctx.fillRect(0, 0, w, 40);
  ctx.fillStyle = css(grey(90));
  ctx.font = cssFont(face, 16);
  ctx.fillText('图纸.png - 查看器', 60, 26);
  const x = random.whole(20, w - chart.w - 10);
  const y = random.whole(50, h - chart.h - 10);
  for (let line = 70; x > 180 && line < h; line += 34) ctx.fillText(`图纸 ${line}`, 20, line);
  ctx.drawImage(canvasOf(chart), x, y);
  return { screen: pixelsOf(ctx), x, y };
}

/** What each pixel of the camera gets of the screen's red, green and blue stripes and the dark gaps between them. */
function expose(
  random: Random,
  screen: PixelImage,
  w: number,
  h: number,
  screenPoint: (u: number, v: number) => Point,
): Float32Array {
  const gap = random.between(0.1, 0.25);
  const spread = random.between(0.4, 0.75);
  const sensor = new Float32Array(w * h);
  for (let v = 0; v < h; v++) {
    const rays = raysAround(screenPoint, w / 2, v + 0.5, spread);
    for (let u = 0; u < w; u++) {
      const channel = channelAt(u, v);
      const [middleX, middleY] = screenPoint(u + 0.5, v + 0.5);
      let sum = 0;
      for (let ray = 0; ray < rays.length; ray += 2) {
        const x = middleX + rays[ray];
        const y = middleY + rays[ray + 1];
        const column = Math.floor(x);
        const row = Math.floor(y);
        if (column < 0 || row < 0 || column >= screen.w || row >= screen.h) sum += 12;
        else if (y - row < gap) sum += 10;
        else {
          const value = screen.rgb[(row * screen.w + column) * 3 + channel];
          const inStripe = (x - column) * 3 - channel;
          sum += inStripe >= 0 && inStripe < 0.9 ? 2.6 * value : 0.22 * value + 4;
        }
      }
      sensor[v * w + u] = Math.min(255, (0.95 * sum) / 16);
    }
  }
  return sensor;
}

/** Where sixteen rays of one pixel meet the screen, from its middle one on: x, y, x, y. They hardly change along a row. */
function raysAround(
  screenPoint: (u: number, v: number) => Point,
  u: number,
  v: number,
  spread: number,
): Float64Array {
  const [x, y] = screenPoint(u, v);
  const rays = new Float64Array(32);
  for (let ray = 0; ray < 16; ray++) {
    const [rayX, rayY] = screenPoint(u + ((ray & 3) - 1.5) * spread, v + ((ray >> 2) - 1.5) * spread);
    rays.set([rayX - x, rayY - y], 2 * ray);
  }
  return rays;
}

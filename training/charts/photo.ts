import { redraw } from '../../lane/image/redraw.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import type { Random } from './random.ts';

type Point = readonly [x: number, y: number];

/** How a sheet lies under the camera: turned a little, one side a little nearer. */
export interface Tilt {
  angle: number;
  nearerX: number;
  nearerY: number;
}

/** At most `drift` pixels off its place anywhere on the picture. */
export function chooseTilt(random: Random, { w, h }: PixelImage, drift: number): Tilt {
  const reach = Math.max(w, h) / 2;
  const most = (0.6 * drift) / reach;
  return {
    angle: random.between(-most, most),
    nearerX: (random.between(-most, most) * 0.5) / reach,
    nearerY: (random.between(-most, most) * 0.5) / reach,
  };
}

/** Where a point of the photograph lies on the sheet. */
function sheetPoint(tilt: Tilt, { w, h }: PixelImage, [x, y]: Point): Point {
  const u = x - w / 2;
  const v = y - h / 2;
  const depth = 1 + tilt.nearerX * u + tilt.nearerY * v;
  const cos = Math.cos(tilt.angle);
  const sin = Math.sin(tilt.angle);
  return [w / 2 + (cos * u - sin * v) / depth, h / 2 + (sin * u + cos * v) / depth];
}

/** Where a point of the sheet lies on the photograph. The tilt is slight, so a few steps settle it. */
export function photoPoint(tilt: Tilt, picture: PixelImage, [x, y]: Point): Point {
  let at: Point = [x, y];
  for (let step = 0; step < 8; step++) {
    const [sheetX, sheetY] = sheetPoint(tilt, picture, at);
    at = [at[0] + x - sheetX, at[1] + y - sheetY];
  }
  return at;
}

export const tiltPicture = (picture: PixelImage, tilt: Tilt): PixelImage =>
  redraw(picture, (x, y) => sheetPoint(tilt, picture, [x, y]));

export interface Light {
  /** Over the whole picture; 1 leaves it as bright as it was. */
  level: number;
  /** How much brighter the right and the lower side are than the left and the upper one. */
  slopeX: number;
  slopeY: number;
  /** What each channel gets of it. */
  cast: readonly [number, number, number];
  /** Stray light, added to everything. */
  haze: number;
  /** The spread of the camera's noise. */
  noise: number;
  /** A shadow (below 0) or a glare around a point; places and size are shares of the picture. */
  spot: { strength: number; x: number; y: number; size: number };
}

/** Uneven light, a warm or cold cast, now and then a shadow or a glare. */
export function chooseLight(random: Random): Light {
  const warmth = random.normal(random.chance(0.3) ? 0.12 : 0.04);
  const spot = random.chance(0.35);
  return {
    level: random.between(0.6, 1.05),
    slopeX: random.normal(0.18),
    slopeY: random.normal(0.18),
    cast: [1 + warmth, 1 + random.normal(0.02), 1 - warmth],
    haze: random.between(0, 20),
    noise: random.chance(0.8) ? random.between(1, 9) : 0,
    spot: {
      strength: spot ? random.pick([random.between(-0.4, -0.1), random.between(0.05, 0.3)]) : 0,
      x: random.share(),
      y: random.share(),
      size: random.between(0.02, 0.2),
    },
  };
}

export function relight(random: Random, { rgb, w, h }: PixelImage, light: Light): PixelImage {
  const { level, slopeX, slopeY, cast, haze, noise, spot } = light;
  const out = new Uint8Array(rgb.length);
  const grain = Float32Array.from({ length: GRAINS }, () => noise * random.normal(1));
  let seed = random.whole(0, GRAINS);
  let at = 0;
  for (let y = 0; y < h; y++) {
    const v = y / h;
    for (let x = 0; x < w; x++) {
      const u = x / w;
      let here = level * (1 + slopeX * (u - 0.5) + slopeY * (v - 0.5));
      if (spot.strength) {
        here *= 1 + spot.strength * Math.exp(-((u - spot.x) ** 2 + (v - spot.y) ** 2) / spot.size);
      }
      for (let i = 0; i < 3; i++, at++) {
        // A full random number for each byte would take most of the time.
        seed = (Math.imul(seed, 1103515245) + 12345) & 0x7fffffff;
        const value = rgb[at] * here * cast[i] + haze + grain[(seed >>> 12) % GRAINS];
        out[at] = Math.max(0, Math.min(255, value));
      }
    }
  }
  return { rgb: out, w, h };
}

const GRAINS = 4096;

/*
 * Spoils a finished chart photo at random and hands back picture and truth together, so that the
 * truth still fits what can be seen. The entry point draws one or two names from the table and
 * folds them over the chart, each mishap working on the picture and truth the one before returned.
 * Shadow and glare are brightness functions applied pixel by pixel; blur and shake share a helper
 * that also widens the print's recorded blur. The chat entry changes the scale, so it takes its
 * truth from the rescaling.
 */
import type { PixelImage } from '../../lane/image/types.ts';
import { css } from './colours.ts';
import { relight } from './photo.ts';
import { blur, canvasOf, pixelsOf, recompress } from './pixels.ts';
import type { Random } from './random.ts';
import type { Chart } from './truth.ts';
import { rescaled } from './wear.ts';

/** What happens to photographs taken in a hurry. */
const MISHAPS = {
  'hand shadow': (random, chart) => lit(chart, handShadow(random, chart.picture)),
  // The finger starts outside the grid and runs away from it, so what the truth says of the cells
  // can stay.
  finger: (random, chart) => ({ ...chart, picture: withFinger(random, chart) }),
  glare: (random, chart) => lit(chart, glare(random, chart.picture)),
  lamplight: (random, { picture, truth }) => {
    const warmth = random.between(0.05, 0.2);
    const [level, noise] = [random.between(0.45, 0.65), random.between(7, 13)];
    const cast = [1 + warmth, 1, 1 - warmth] as const;
    const spot = { strength: 0, x: 0, y: 0, size: 1 };
    const light = {
      level,
      noise,
      cast,
      spot,
      slopeX: random.normal(0.2),
      slopeY: random.normal(0.2),
      haze: 0,
    };
    // Light multiplies what the print already had, so 0.9 under a level of 0.5 becomes 0.45, while
    // noise is replaced. A missing print stays missing.
    const print = truth.print && { ...truth.print, noise, light: truth.print.light * level };
    return { picture: relight(random, picture, light), truth: { ...truth, print } };
  },
  'soft focus': (random, chart) => {
    const spread = random.between(0.03, 0.07);
    return softened(chart, spread, (picture, pitch) => blur(picture, spread * pitch));
  },
  shaken: (random, chart) => {
    const reach = random.between(0.06, 0.18);
    const angle = random.between(0, Math.PI);
    // An even streak of length L has a standard deviation of L / √12, about 0.29 L, hence the 0.3.
    return softened(chart, 0.3 * reach, (picture, pitch) => shake(picture, reach * pitch, angle));
  },
  // Messengers halve a photo, but nobody sends on what he can't read himself.
  chat: (random, chart) => {
    const { pitchX, pitchY } = chart.truth.lattice;
    // A pitch of 20 pixels gives 0.8, one of 40 stops at 0.5, and one of 12 stays at 1: the photo
    // never grows.
    const scale = Math.max(0.5, Math.min(1, 16 / Math.min(pitchX, pitchY)));
    const { picture, truth } = rescaled(chart, scale, 'high');
    return { picture: recompress(picture, random.between(50, 70)), truth };
  },
} satisfies Record<string, (random: Random, chart: Chart) => Chart>;

type Mishap = keyof typeof MISHAPS;

/** The photo after one mishap, or now and then two. */
export function mishandled(random: Random, photo: Chart): Chart {
  const names = Object.keys(MISHAPS) as Mishap[];
  const first = random.pick(names);
  // If the second pick repeats the first, the filter below keeps the name once and a single mishap
  // remains.
  const second = random.chance(0.25) ? random.pick(names) : first;
  // Whatever else went wrong, a messenger got it last.
  const order = names.filter((name) => name === first || name === second);
  const { picture, truth } = order.reduce((chart, name) => MISHAPS[name](random, chart), photo);
  return { picture, truth: { ...truth, tags: [...truth.tags, ...order] } };
}

/** What becomes of a point's brightness: multiplied, then drawn so far towards white. */
type LightAt = (x: number, y: number) => readonly [gain: number, white: number];

function lit({ picture: { rgb, w, h }, truth }: Chart, lightAt: LightAt): Chart {
  const out = new Uint8Array(rgb.length);
  for (let y = 0, at = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const [gain, white] = lightAt(x, y);
      // With gain 0.8 and white 0.25, 200 becomes 120 + 63.75, stored as 183. Gain must stay
      // within 0 to 1 and so must white, because a Uint8Array wraps round above 255 instead of
      // clamping.
      for (const end = at + 3; at < end; at++) out[at] = rgb[at] * gain * (1 - white) + 255 * white;
    }
  }
  return { picture: { rgb: out, w, h }, truth };
}

/** An arm between the lamp and the sheet, from the fingers' tip out of the picture. */
function handShadow(random: Random, { w, h }: PixelImage): LightAt {
  const long = Math.max(w, h);
  const tip = [random.between(0.2, 0.8) * w, random.between(0.2, 0.8) * h];
  const angle = random.between(0, 2 * Math.PI);
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const width = random.between(0.06, 0.2) * long;
  const soft = random.between(0.02, 0.1) * long;
  const depth = random.between(0.15, 0.45);
  return (x, y) => {
    const [u, v] = [x - tip[0], y - tip[1]];
    // Ahead of the tip only the distance sideways from the arm's axis counts; behind it the
    // distance to the tip itself, which rounds the end.
    const distance = Math.hypot(Math.min(0, u * cos + v * sin), v * cos - u * sin);
    // Exactly `width` from the axis this is 0.5; it reaches 1 half of `soft` further in and 0 half
    // of `soft` further out.
    const inside = Math.max(0, Math.min(1, 0.5 + (width - distance) / soft));
    return [1 - depth * inside * inside * (3 - 2 * inside), 0];
  };
}

/** Holds the sheet down beside its grid. */
function withFinger(random: Random, { picture, truth }: Chart): PixelImage {
  const { originX, originY, pitchX, pitchY, cols, rows } = truth.lattice;
  const canvas = canvasOf(picture);
  const ctx = canvas.getContext('2d');
  const [halfW, halfH] = [(cols * pitchX) / 2, (rows * pitchY) / 2];
  const width = random.between(0.06, 0.12) * Math.max(picture.w, picture.h);
  // Beyond the corners of a grid that leans a little, too.
  const apart = 0.08 * (halfW + halfH) + width / 2;
  const quarters = random.whole(0, 3);
  // After an odd number of quarter turns the finger points along the picture's height, so the two
  // half sizes swap roles.
  const [far, aside] = quarters % 2 ? [halfH, halfW] : [halfW, halfH];
  ctx.translate(originX + halfW, originY + halfH);
  ctx.rotate((quarters * Math.PI) / 2);
  ctx.translate(far + apart, random.between(-0.8, 0.8) * aside);
  const skin = random.pick([
    [232, 190, 165],
    [205, 150, 120],
    [120, 80, 60],
  ] as const);
  ctx.strokeStyle = css(skin);
  ctx.lineCap = 'round';
  ctx.lineWidth = width;
  ctx.shadowColor = 'rgba(0, 0, 0, 0.5)';
  ctx.shadowBlur = width / 3;
  ctx.beginPath();
  ctx.moveTo(0, 0);
  ctx.lineTo(2 * Math.max(picture.w, picture.h), random.normal(0.3) * picture.w);
  ctx.stroke();
  return pixelsOf(ctx);
}

/** A lamp or a window mirrored in glossy paper or a screen. */
function glare(random: Random, { w, h }: PixelImage): LightAt {
  const [left, top] = [random.share() * w, random.share() * h];
  const size = random.between(0.05, 0.2) * Math.max(w, h);
  const strength = random.between(0.2, 0.6);
  return (x, y) => [1, strength * Math.exp(-((x - left) ** 2 + (y - top) ** 2) / size ** 2)];
}

/** `spread` is a share of a cell. */
function softened(
  { picture, truth }: Chart,
  spread: number,
  soften: (picture: PixelImage, pitch: number) => PixelImage,
): Chart {
  const { pitchX, pitchY } = truth.lattice;
  // Independent blurs add as squares: 0.03 and 0.04 make 0.05.
  const print = truth.print && { ...truth.print, blur: Math.hypot(truth.print.blur, spread) };
  return { picture: soften(picture, Math.min(pitchX, pitchY)), truth: { ...truth, print } };
}

/** The camera moved by some pixels while it took the picture. */
function shake({ rgb, w, h }: PixelImage, pixels: number, angle: number): PixelImage {
  // A reach of 2.4 pixels gives 4 moments, at -1.2, -0.4, 0.4 and 1.2. The reach must be above 0,
  // or the single moment would divide 0 by 0 below.
  const moments = Math.ceil(pixels) + 1;
  // Sixteen bits hold 257 moments of 255 before a sum overflows.
  const sums = new Uint16Array(rgb.length);
  for (let moment = 0; moment < moments; moment++) {
    const along = pixels * (moment / (moments - 1) - 0.5);
    const [dx, dy] = [Math.round(along * Math.cos(angle)), Math.round(along * Math.sin(angle))];
    for (let y = 0, to = 0; y < h; y++) {
      const row = Math.max(0, Math.min(h - 1, y + dy)) * w;
      for (let x = 0; x < w; x++) {
        const from = 3 * (row + Math.max(0, Math.min(w - 1, x + dx)));
        for (let i = 0; i < 3; i++) sums[to++] += rgb[from + i];
      }
    }
  }
  return { rgb: Uint8Array.from(sums, (sum) => sum / moments), w, h };
}

/*
 * Sets a finished chart into a made-up phone screen and moves its truth to the new place. onScreen
 * settles where the chart goes, then paints from back to front: ground, status bar, filler around
 * the place, the chart, and at times a button over it. Filler is stacked downwards by `fill`,
 * which picks drawers from DRAW by weight and moves on by the height each returns. Random stream,
 * context, font and ink are shared through one Surroundings object.
 */
import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas';
import { BEADS, css, grey } from './colours.ts';
import { cssFont, type Face } from './fonts.ts';
import { canvasOf, pixelsOf } from './pixels.ts';
import type { Random } from './random.ts';
import { drawPixelPicture } from './surroundings.ts';
import type { Box, Chart } from './truth.ts';
import { moveTruth } from './wear.ts';

const PHRASES = [
  '拼豆图纸分享',
  '今天做了一只小猫',
  '收藏 1.2万',
  '评论 328',
  '发布于 3天前',
  '¥ 12.80',
  '关注',
  '相似图纸',
  '共 1024 颗',
  '保存图片',
  '推荐给你',
];

/** What an app puts around pictures, all in one font and ink. */
interface Surroundings {
  random: Random;
  ctx: SKRSContext2D;
  face: Face;
  ink: string;
}

/** A phone's screen with the chart as a picture of its own among an app's texts, portraits, icons and thumbnails. */
export function onScreen(random: Random, faces: readonly Face[], chart: Chart): Chart {
  const w = random.pick([1080, 1170, 1242, 1440]);
  const h = Math.round(w * random.between(1.78, 2.17));
  const ctx = createCanvas(w, h).getContext('2d');
  const dark = random.chance(0.25);
  drawGround(random, ctx, dark);
  const around = { random, ctx, face: random.pick(faces), ink: css(grey(dark ? 230 : 40)) };

  const room = w * (random.chance(0.5) ? 1 : random.between(0.7, 0.97));
  const { picture } = chart;
  // The tighter limit wins, so the proportions stay. On a screen of 1080 by 2000 with full room, a
  // chart of 1000 by 3000 gets min(1.08, 0.52) and becomes 520 by 1560.
  const scale = Math.min(room / picture.w, (0.78 * h) / picture.h);
  const place: Box = { x: 0, y: 0, w: Math.round(picture.w * scale), h: Math.round(picture.h * scale) };
  place.x = Math.round(random.chance(0.7) ? (w - place.w) / 2 : random.between(0, w - place.w));
  // The screen is at least 1922 high, so the chart starts at 154 or lower, clear of the status
  // bar. Being at most 0.78 of the height, it always finds room above the 0.9 mark.
  place.y = Math.round(random.between(0.08 * h, Math.max(0.08 * h, 0.9 * h - place.h)));
  const under = place.y + place.h;

  drawStatusBar(around);
  // Ends 10 pixels above the chart. For a chart at 154 only 54 pixels are left, too few for `fill`
  // to draw anything.
  fill(around, { x: 0, y: 90, w, h: place.y - 100 });
  // Limited by the height left under the chart as well as by the width; at 300 or less, ordinary
  // filler takes its place.
  const second = Math.min(random.between(0.4, 1) * w, h - under - 60);
  if (random.chance(0.3) && second > 300) {
    drawPixelPicture(random, ctx, place.x, under + 30, second);
  } else fill(around, { x: 0, y: under + 10, w, h: h - under - 10 });
  const beside = place.x + place.w + 10;
  // Only the strip on the right is filled. A chart as wide as the screen leaves none.
  if (w - beside > 130) fill(around, { x: beside, y: place.y, w: w - beside, h: place.h });

  ctx.imageSmoothingQuality = 'high';
  // Drawn after the filler, because long phrases and the last thing in a box can run over into the
  // chart's place.
  ctx.drawImage(canvasOf(picture), place.x, place.y, place.w, place.h);
  if (random.chance(0.35)) drawRoundButton(around, place);
  // The same shift and scale as the drawn picture, or the truth would no longer fit it: with a
  // scale of 0.52 and a place at 280, x = 100 moves to 332.
  const truth = moveTruth(chart.truth, (x, y) => [place.x + x * scale, place.y + y * scale]);
  // The tags go into a new list, so the list they came from isn't changed.
  return { picture: pixelsOf(ctx), truth: { ...truth, tags: [...truth.tags, 'app'] } };
}

function drawGround(random: Random, ctx: SKRSContext2D, dark: boolean): void {
  const { width, height } = ctx.canvas;
  ctx.fillStyle = css(grey(dark ? random.whole(0, 30) : random.pick([255, 255, 248, 238])));
  if (random.chance(0.33)) {
    // A blurred photo is little more than its colours.
    const blurred = ctx.createLinearGradient(0, 0, width, height);
    // Five stops, at 0, 0.25, 0.5, 0.75 and 1, each with a hue of its own.
    for (let stop = 0; stop <= 4; stop++) {
      blurred.addColorStop(stop / 4, `hsl(${random.whole(0, 360)}, 40%, ${random.whole(30, 80)}%)`);
    }
    ctx.fillStyle = blurred;
  }
  ctx.fillRect(0, 0, width, height);
}

function drawStatusBar({ random, ctx, face, ink }: Surroundings): void {
  ctx.fillStyle = ink;
  ctx.font = cssFont(face, 36);
  ctx.textAlign = 'left';
  ctx.fillText(`${random.whole(0, 23)}:${random.whole(10, 59)}`, 50, 60);
  ctx.fillRect(ctx.canvas.width - 110, 34, 60, 26);
}

/** Fills a box from the top with whatever an app shows there. */
function fill(around: Surroundings, box: Box): void {
  // These names must be keys of DRAW, since the one picked is looked up there.
  const kinds = { text: 50, icons: 15, portrait: 12, thumbnails: 15, dots: 8 };
  const bottom = box.y + box.h;
  let { y } = box;
  // Each drawer has to return more than 0, or this would never end. The last one may reach past
  // the bottom: a portrait takes 110 even if just over 60 are left.
  while (bottom - y > 60) y += DRAW[around.random.weighted(kinds)](around, { ...box, y, h: bottom - y });
}

const phrase = (random: Random): string => random.pick(PHRASES);

/** Each draws one thing at the top of the box and answers how high it is. */
const DRAW = {
  text({ random, ctx, face, ink }: Surroundings, { x, y, w, h }: Box): number {
    // Keeps the letters within the space that is left: 61 pixels allow a size of about 40.
    const size = Math.min(random.size(20, 60), h / 1.5);
    ctx.fillStyle = ink;
    ctx.font = cssFont(face, size);
    ctx.textAlign = 'left';
    const words = random.chance(0.5) ? `${phrase(random)}  ${phrase(random)}` : phrase(random);
    ctx.fillText(words, x + random.between(10, w * 0.2), y + size);
    return size * random.between(1.3, 2);
  },
  portrait({ random, ctx, face, ink }: Surroundings, { x, y }: Box): number {
    ctx.fillStyle = css(random.pick(BEADS).colour);
    ctx.beginPath();
    ctx.arc(x + 70, y + 50, 40, 0, 2 * Math.PI);
    ctx.fill();
    ctx.fillStyle = ink;
    ctx.font = cssFont(face, 32);
    ctx.textAlign = 'left';
    ctx.fillText(phrase(random), x + 130, y + 60);
    return 110;
  },
  thumbnails(around: Surroundings, { x, y, w, h }: Box): number {
    const count = around.random.whole(2, 6);
    // Stays above 0 even in the narrowest strip that onScreen fills: six thumbnails in 130 pixels
    // still get over 9 each.
    const side = Math.min(w / count - 12, h);
    for (let i = 0; i < count; i++) {
      drawPixelPicture(around.random, around.ctx, x + 6 + (i * w) / count, y, side);
    }
    return side + 20;
  },
  icons({ random, ctx, ink }: Surroundings, { x, y, w }: Box): number {
    ctx.strokeStyle = ink;
    ctx.lineWidth = 4;
    for (let i = 0; i < 5; i++) {
      ctx.beginPath();
      // The end angle runs from just under half a circle to beyond a full one, so some icons are
      // open arcs and others closed rings.
      ctx.arc(x + ((i + 0.5) * w) / 5, y + 30, 20, 0, random.between(3, 7));
      ctx.stroke();
    }
    return 80;
  },
  dots({ ctx }: Surroundings, { x, y, w }: Box): number {
    for (let i = 0; i < 6; i++) {
      // Only the first dot is dark, like the mark of the current page.
      ctx.fillStyle = css(grey(i ? 190 : 90));
      ctx.beginPath();
      ctx.arc(x + w / 2 + (i - 3) * 26, y + 15, 7, 0, 2 * Math.PI);
      ctx.fill();
    }
    return 40;
  },
};

/** Lies over a corner of the picture. */
function drawRoundButton({ random, ctx }: Surroundings, { x, y, w, h }: Box): void {
  const radius = ctx.canvas.width * 0.06;
  // Without save and restore, whatever is drawn later on this context would cast the same shadow.
  ctx.save();
  ctx.shadowColor = 'rgba(0, 0, 0, 0.4)';
  ctx.shadowBlur = 20;
  ctx.fillStyle = css(random.pick(BEADS).colour);
  ctx.beginPath();
  // The centre lies inside the chart's lower right corner, but the button sticks out by 0.3 of its
  // radius on the right and 0.6 below.
  ctx.arc(x + w - radius * 0.7, y + h - radius * 0.4, radius, 0, 2 * Math.PI);
  ctx.fill();
  ctx.restore();
}

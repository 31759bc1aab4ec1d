import { createCanvas } from '@napi-rs/canvas';
import type { Rgb } from '../../lane/colour/lab.ts';
import { rulerDigitCell } from '../../lane/glyph/digits.ts';
import { glyphCell } from '../../lane/glyph/glyph-cell.ts';
import type { CellPatch, PixelImage } from '../../lane/image/types.ts';
import { type GlyphRun, glyphsOnBand } from '../../lane/rulers/glyphs.ts';
import { BEADS, css, grey, lumaOf, mix, WHITE } from '../charts/colours.ts';
import { cssFont, type Face } from '../charts/fonts.ts';
import { blur, pixelsOf, recompress, resize } from '../charts/pixels.ts';
import type { Random } from '../charts/random.ts';
import { type CellLabel, cellRecord } from './cell-record.ts';
import { stream } from './stream.ts';

const HEIGHT = 48;
const CHARACTERS = 14;
/** What stands beside numbers on rulers and in titles, and must not be read as one. */
const NO_DIGITS = [...'xX×/[]()ACEFGHKMNPRTY共颗色粒豆图纸拼一中:.-+'];

interface Character {
  text: string;
  from: number;
  to: number;
}

/** A line of digits and other characters, as small and as worn as on a chart. */
function drawLine(random: Random, face: Face): { picture: PixelImage; characters: Character[] } {
  const base: Rgb = random.pick([
    WHITE,
    WHITE,
    mix(WHITE, random.pick(BEADS).colour, 0.25),
    random.pick(BEADS).colour,
  ]);
  const canvas = createCanvas(CHARACTERS * 44, HEIGHT);
  const ctx = canvas.getContext('2d');
  ctx.fillStyle = css(base);
  ctx.fillRect(0, 0, canvas.width, HEIGHT);
  ctx.fillStyle = css(lumaOf(base) > 128 ? grey(random.whole(0, 110)) : grey(random.whole(220, 255)));
  ctx.font = cssFont(face, 32);
  const characters: Character[] = [];
  // Sometimes so close that characters touch.
  const gap = random.between(-1.5, 8);
  let x = 8 + random.share();
  for (let i = 0; i < CHARACTERS; i++) {
    const text = random.chance(0.72) ? String(random.whole(0, 9)) : random.pick(NO_DIGITS);
    const { width } = ctx.measureText(text);
    ctx.fillText(text, x, 35 + random.share());
    characters.push({ text, from: x, to: x + width });
    x += width + gap;
  }
  // Digits are from 6 to some 26 pixels high.
  const scale = random.size(0.25, 1.1);
  let picture = resize(
    pixelsOf(ctx),
    Math.round(canvas.width * scale),
    Math.round(HEIGHT * scale),
    random.pick(['medium', 'high']),
  );
  if (random.chance(0.2)) picture = blur(picture, random.between(0.3, 0.6));
  if (random.chance(0.7)) picture = recompress(picture, random.between(55, 95));
  return {
    picture,
    characters: characters.map(({ text, from, to }) => ({ text, from: from * scale, to: to * scale })),
  };
}

/** A run's character if it is one whole digit; anything else is to be read as none. */
function labelOf(
  { first, last }: GlyphRun,
  zoom: number,
  characters: readonly Character[],
): CellLabel | null {
  const met = characters.filter(({ from, to }) => {
    const overlap = Math.min(to, (last + 1) / zoom) - Math.max(from, first / zoom);
    return overlap > 0.25 * (to - from);
  });
  if (met.length !== 1) return met.length ? { kind: 'off-lattice' } : null;
  const [{ text, from, to }] = met;
  if (!/\d/.test(text)) return { kind: 'off-lattice' };
  // A broken digit's part is no digit; a thin "1" is as wide as it gets.
  const isWhole = text === '1' || (last + 1 - first) / zoom > 0.6 * (to - from);
  return isWhole ? { kind: 'digit', number: Number(text) } : { kind: 'off-lattice' };
}

await stream((random, faces) => {
  const { picture, characters } = drawLine(random, random.pick(faces));
  const zoom = random.pick([1, 1, 2, 3]);
  const threshold = random.pick([28, 28, 18, 65]);
  const whole = { x0: 0, y0: 0, x1: picture.w, y1: picture.h };
  const print = glyphsOnBand(picture, whole, 'X', { threshold, zoom });
  const soft = random.chance(0.2);
  const cells: [CellPatch, CellLabel][] = [];
  for (const run of print.glyphs) {
    const label = labelOf(run, zoom, characters);
    if (!label || run.furthest - run.nearest < 5) continue;
    const box = { x0: run.first, x1: run.last, y0: run.nearest, y1: run.furthest };
    const patch = soft ? glyphCell(print, box) : rulerDigitCell(box, print);
    cells.push([patch, label]);
  }
  return cells.map(([patch, label]) => cellRecord(patch, label));
});

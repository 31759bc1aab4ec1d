import { createCanvas } from '@napi-rs/canvas';
import type { CellPatch } from '../../lane/image/types.ts';
import { digitCell } from '../../lane/legend/render-cell.ts';
import { glyphSpans } from '../../lane/legend/wide-block.ts';
import { cssFont, type Face } from '../charts/fonts.ts';
import { pixelsOf, recompress, resize } from '../charts/pixels.ts';
import type { Random } from '../charts/random.ts';
import type { CellLabel } from './cell-record.ts';

const WIDTH = 260;
const HEIGHT = 60;
/** Quantities are dark print on paper: the sum of a pixel's channels stays below this. */
const DARK = 360;

/** The digits of a printed quantity as the legend scanner cuts them out. */
export function* digitsOf(random: Random, face: Face): Generator<[CellPatch, CellLabel]> {
  const text = String(random.whole(0, 99999));
  const ctx = createCanvas(WIDTH, HEIGHT).getContext('2d');
  ctx.fillStyle = '#fff';
  ctx.fillRect(0, 0, WIDTH, HEIGHT);
  ctx.fillStyle = `rgb(${random.whole(0, 70)}, 0, 0)`;
  ctx.font = cssFont(face, random.size(12, 46));
  ctx.letterSpacing = `${random.between(0, 2)}px`;
  ctx.fillText(text, 10 + random.share(), 45 + random.share());
  let picture = pixelsOf(ctx);
  const scale = random.chance(0.5) ? random.between(0.6, 2) : 1;
  if (scale !== 1) picture = resize(picture, Math.round(WIDTH * scale), Math.round(HEIGHT * scale), 'low');
  if (random.chance(0.6)) picture = recompress(picture, random.between(55, 95));

  const { rgb, w, h } = picture;
  const ink = Uint8Array.from({ length: w * h }, (_, i) =>
    Number(rgb[3 * i] + rgb[3 * i + 1] + rgb[3 * i + 2] < DARK),
  );
  const glyphs = glyphSpans({ ink, w, h }).filter(({ height }) => height >= 4);
  // Digits that touch or broke apart can't be named.
  if (glyphs.length !== text.length) return;
  for (const [i, { first, last, y0, y1 }] of glyphs.entries()) {
    yield [
      digitCell({ ink, w, h }, { x0: first, x1: last, y0, y1 }),
      { kind: 'digit', number: Number(text[i]) },
    ];
  }
}

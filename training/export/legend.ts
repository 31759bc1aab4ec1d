import { LETTERS } from '../../lane/colour/codes.ts';
import type { Rgb } from '../../lane/colour/lab.ts';
import { testContext } from '../../lane/core/testing.ts';
import { downscaleRGB } from '../../lane/image/resample.ts';
import type { CellPatch, PixelImage } from '../../lane/image/types.ts';
import { type ColourBlock, findCode } from '../../lane/legend/code-cell.ts';
import type { InkMask } from '../../lane/legend/ink.ts';
import { cellOfMask } from '../../lane/legend/render-cell.ts';
import { median } from '../../lane/math/numeric.ts';
import type { Random } from '../charts/random.ts';
import { sentLegend } from '../charts/swatches.ts';
import type { Box, ChartTruth, LegendEntry } from '../charts/truth.ts';
import { type CellLabel, cellRecord } from './cell-record.ts';
import { digitsOf } from './digits.ts';
import { stream } from './stream.ts';

const ctx = testContext();
/** Legends of small pictures are read at twice their size. */
const ENLARGED_BELOW = 1500;

/** The picture as legends are scanned in, and how much larger that is. */
function scanImage(random: Random, picture: PixelImage): [PixelImage, number] {
  const edge = Math.max(picture.w, picture.h);
  return edge <= ENLARGED_BELOW && random.chance(0.6) ? [downscaleRGB(picture, 2 * edge), 2] : [picture, 1];
}

/** A box as the scanner finds it, up to two pixels off on each side, with the colour that most of it has. */
function blockAt(random: Random, { rgb, w, h }: PixelImage, box: Box, scale: number): ColourBlock | null {
  const side = (place: number) => Math.round(place * scale) + random.whole(-2, 2);
  const found = {
    x0: side(box.x),
    x1: side(box.x + box.w) - 1,
    y0: side(box.y),
    y1: side(box.y + box.h) - 1,
  };
  if (found.x0 < 0 || found.y0 < 0 || found.x1 >= w || found.y1 >= h) return null;
  if (found.x1 - found.x0 < 9 || found.y1 - found.y0 < 9) return null;
  const channels: [number[], number[], number[]] = [[], [], []];
  for (let y = found.y0 + 2; y < found.y1 - 1; y++) {
    for (let x = found.x0 + 2; x < found.x1 - 1; x++) {
      for (const [i, values] of channels.entries()) values.push(rgb[(y * w + x) * 3 + i]);
    }
  }
  return { ...found, cc: channels.map((values) => Math.round(median(values))) as unknown as Rgb };
}

/** Whether every character has left ink of its own: a code with one missing would teach to guess. */
function isWhole({ ink, w, h }: InkMask, glyphs: readonly number[]): boolean {
  const inkBetween = (from: number, to: number) => {
    let count = 0;
    for (let y = 0; y < h; y++) {
      for (let x = Math.max(0, Math.ceil(from)); x < Math.min(w, to); x++) count += ink[y * w + x];
    }
    return count;
  };
  const shares = glyphs.slice(1).map((end, i) => inkBetween(glyphs[i], end) / (end - glyphs[i]));
  return Math.min(...shares) > 0.35 * Math.max(...shares);
}

/** A block's code, or what is printed below it, which is none. */
function* cellsOf(
  random: Random,
  picture: PixelImage,
  scale: number,
  entry: LegendEntry,
  { padded, tags }: ChartTruth,
) {
  const block = blockAt(random, picture, entry.box, scale);
  if (!block) return;
  const mask = findCode(ctx, picture.rgb, picture.w, block);
  const glyphs = entry.glyphs.map((place) => place * scale - block.x0);
  const number = Number(entry.code.slice(1));
  if (isWhole(mask, glyphs)) {
    const letter = LETTERS.indexOf(entry.code[0]);
    const label: CellLabel = { kind: 'code', letter, number, twoDigits: padded || number > 9 };
    yield [cellOfMask(mask), label] as const;
    yield* partsOf(random, mask, glyphs, label);
  } else if (!mask.ink.includes(1) && random.chance(0.15)) yield INKLESS;

  if (!tags.includes('legend-blocks') || !random.chance(0.2)) return;
  const { w, h } = entry.box;
  const elsewhere = {
    ...entry.box,
    x: entry.box.x + random.between(-0.5, 0.5) * w,
    y: entry.box.y + h * random.between(0.9, 1.1),
  };
  const paper = blockAt(random, picture, elsewhere, scale);
  if (!paper) return;
  const print = findCode(ctx, picture.rgb, picture.w, paper);
  if (print.ink.includes(1)) yield [cellOfMask(print), { kind: 'empty' }] as const;
}

/** Other readers hand single letters and digits to the same model. */
function* partsOf(random: Random, mask: InkMask, glyphs: readonly number[], { letter }: CellLabel) {
  const from = Math.max(0, Math.round(glyphs[0]));
  const between = Math.round(glyphs[1]);
  if (!random.chance(0.05) || between <= from) return;
  const ink = mask.ink.map((value, i) => (i % mask.w < between ? value : 0));
  yield [cellOfMask({ ...mask, ink }), { kind: 'letter', letter } as CellLabel] as const;
}

/** Without ink the scanner takes the model's best code all the same: let it be one that exists. */
const INKLESS: readonly [CellPatch, CellLabel] = [
  new Uint8Array(32 * 32 * 3).fill(255),
  { kind: 'inkless', letter: LETTERS.indexOf('H'), number: 7 },
];

await stream((random, faces) => {
  const { picture, truth } = sentLegend(random, faces);
  const [scan, scale] = scanImage(random, picture);
  const cells = truth.legend.flatMap((entry) => [...cellsOf(random, scan, scale, entry, truth)]);
  // The model also reads the quantities where no other does.
  for (let i = 0; i < 3; i++) cells.push(...digitsOf(random, random.pick(faces)));
  return cells.map(([patch, label]) => cellRecord(patch, label));
});

/*
 * Streams labelled cells cut from a freshly drawn legend that may be scanned at twice its size.
 * For each entry, the true box is shifted a little into a block, ink is searched for in that
 * block, and the resulting mask is paired with the code known from the drawing. Positions in the
 * truth stay in unscaled pixels, so the scale travels along to wherever a place is turned into a
 * scan pixel.
 */
import { LETTERS } from '../../lane/colour/codes.ts';
import { testContext } from '../../lane/core/testing.ts';
import { whiteCell } from '../../lane/glyph/glyph-cell.ts';
import type { InkMask } from '../../lane/glyph/ink.ts';
import type { CellPatch, PixelImage } from '../../lane/image/types.ts';
import { findCode } from '../../lane/legend/code-cell.ts';
import { cellOfMask } from '../../lane/legend/render-cell.ts';
import type { Random } from '../charts/random.ts';
import { sentLegend } from '../charts/swatches.ts';
import type { ChartTruth, LegendEntry } from '../charts/truth.ts';
import { type CellLabel, cellRecord } from './cell-record.ts';
import { digitsOf } from './digits.ts';
import { blockAt, isWhole, scanImage } from './legend-blocks.ts';
import { stream } from './stream.ts';

const ctx = testContext();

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
  const mask = findCode(ctx, picture, block);
  // Glyph edges become columns counted from the block's left side, as the mask is indexed: at
  // scale 2 with x0 = 41, an edge at 25 lands on column 9.
  const glyphs = entry.glyphs.map((place) => place * scale - block.x0);
  const number = Number(entry.code.slice(1));
  // A mask with ink for only some of its characters yields neither a code nor an inkless cell.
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
  const print = findCode(ctx, picture, paper);
  // Blank paper is dropped here; only a patch where ink was found is taught as empty.
  if (print.ink.includes(1)) yield [cellOfMask(print), { kind: 'empty' }] as const;
}

/** Other readers hand single letters and digits to the same model. */
function* partsOf(random: Random, mask: InkMask, glyphs: readonly number[], { letter }: CellLabel) {
  const from = Math.max(0, Math.round(glyphs[0]));
  const between = Math.round(glyphs[1]);
  if (!random.chance(0.05) || between <= from) return;
  // The remainder is the ink's column, so everything from the second character on is cleared while
  // the mask keeps its size. With a width of 30 and between = 12, index 45 is column 15 and
  // becomes 0.
  const ink = mask.ink.map((value, i) => (i % mask.w < between ? value : 0));
  yield [cellOfMask({ ...mask, ink }), { kind: 'letter', letter } as CellLabel] as const;
}

/** Without ink the scanner takes the model's best code all the same: let it be one that exists. */
const INKLESS: readonly [CellPatch, CellLabel] = [
  whiteCell(),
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

/*
 * Yields labelled cuts of codes and digits from a legend, which is either a colour list or bar
 * rows beside a grid. The strip cutter finds items without knowing the truth; each is then matched
 * to the legend entry whose box holds the centre of its glyph box. That entry supplies the labels,
 * and items without parts or without a match are dropped.
 */
import { LETTERS } from '../../lane/colour/codes.ts';
import { testContext } from '../../lane/core/testing.ts';
import type { CellPatch } from '../../lane/image/types.ts';
import { cutStrip } from '../../lane/legend/strip/cut-strip.ts';
import type { PrintParts } from '../../lane/legend/strip/item.ts';
import { drawColourList } from '../charts/colour-list.ts';
import type { Face } from '../charts/fonts.ts';
import type { Random } from '../charts/random.ts';
import { sentLegend, shuffledBeads } from '../charts/swatches.ts';
import type { Chart, LegendEntry } from '../charts/truth.ts';
import { passAround } from '../charts/wear.ts';
import type { CellLabel } from './cell-record.ts';

const ctx = testContext();

/** The codes and digits of a colour list, or of the colour bars beside a grid. */
export function* stripPrint(random: Random, faces: readonly Face[]): Generator<[CellPatch, CellLabel]> {
  const hasGrid = random.chance(0.5);
  const { picture, truth } = hasGrid ? sentLegend(random, faces, 'bar-rows') : sentList(random, faces);
  const tops = truth.legend.map(({ box }) => box.y);
  const bottoms = truth.legend.map(({ box }) => box.y + box.h);
  // Beside a grid only the band of the legend is cut, with 12 pixels to spare but never beyond the
  // picture: a topmost box at 200 starts it at 188, one at 5 starts it at 0.
  const top = hasGrid ? Math.max(0, Math.round(Math.min(...tops) - 12)) : 0;
  const bottom = hasGrid ? Math.min(picture.h - 1, Math.round(Math.max(...bottoms) + 12)) : picture.h - 1;
  for (const { parts } of cutStrip(ctx, picture, top, bottom, hasGrid).items) {
    const entry = truth.legend.find(({ box }) => parts && isIn(parts, box));
    if (parts && entry) yield* cellsOf(parts, entry, truth.padded);
  }
}

function sentList(random: Random, faces: readonly Face[]): Chart {
  const list = drawColourList(random, faces, shuffledBeads(random));
  return random.chance(0.3) ? list : passAround(random, list, random.size(0.7, 1.4));
}

function isIn({ glyph }: PrintParts, { x, y, w, h }: LegendEntry['box']): boolean {
  const [centreX, centreY] = [(glyph.x0 + glyph.x1) / 2, (glyph.y0 + glyph.y1) / 2];
  return centreX > x && centreX < x + w && centreY > y && centreY < y + h;
}

function* cellsOf(
  { code, faintCode, glyph, digits }: PrintParts,
  entry: LegendEntry,
  padded: boolean,
): Generator<[CellPatch, CellLabel]> {
  const number = Number(entry.code.slice(1));
  const label: CellLabel = {
    kind: 'code',
    letter: LETTERS.indexOf(entry.code[0]),
    number,
    twoDigits: padded || number > 9,
  };
  const [start, end] = [entry.glyphs[0], entry.glyphs[entry.glyphs.length - 1]];
  // The room for error grows with the code's width: a code 40 pixels wide may be off by 0.12 * 40
  // + 1.5 = 6.3 pixels at either end.
  const slack = 0.12 * (end - start) + 1.5;
  // x1 is the last column inside the glyph box while end is an outer edge, hence the 1 added
  // before comparing.
  const isWhole = Math.abs(glyph.x0 - start) <= slack && Math.abs(glyph.x1 + 1 - end) <= slack;
  // Half a code must be doubted, so that a fuller cut of it wins.
  yield [code, isWhole ? label : { kind: 'off-lattice' }];
  if (faintCode && !isWhole) yield [faintCode, label];
  const quantity = String(entry.count);
  // Cuts are paired with digits by position alone, so a differing number of them would shift the
  // labels: two cuts for "120" yield no digits.
  if (digits.length !== quantity.length) return;
  for (const [i, digit] of digits.entries()) yield [digit, { kind: 'digit', number: Number(quantity[i]) }];
}

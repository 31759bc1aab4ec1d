/*
 * Draws a random app legend and turns the print the legend reader cuts out of it into labelled
 * cells. The reader's page yields blocks, and each block is matched to a true legend entry by
 * position and size, so labels come from the truth and not from a reading. Layouts with a quantity
 * place give codes from badges and counts from beside them; lines of words on blocks are tried for
 * every layout. Blocks that match no entry give nothing.
 */
import { LETTERS } from '../../lane/colour/codes.ts';
import { testContext } from '../../lane/core/testing.ts';
import type { CellPatch } from '../../lane/image/types.ts';
import { keyPage } from '../../lane/legend/app-style/page.ts';
import { PRINT_AT, type QuantityPlace } from '../../lane/legend/app-style/quantities.ts';
import { badgesOf, blocksOf, linesOf } from '../../lane/legend/app-style/read.ts';
import { gridBox } from '../../lane/legend/lines/read-key.ts';
import { onWhitePaper } from '../../lane/legend/paper/white-paper.ts';
import type { Face } from '../charts/fonts.ts';
import type { Random } from '../charts/random.ts';
import { sentLegend } from '../charts/swatches.ts';
import type { LegendEntry } from '../charts/truth.ts';
import type { CellLabel } from './cell-record.ts';

const ctx = testContext();

/** How apps lay out their legends, and where each of them prints quantities. */
const PLACES = {
  blocks: 'B',
  'app-boxes': 'R',
  'app-stacked': 'F',
  'app-bars': 'chip',
  'app-swatches': null,
  'app-big': null,
} satisfies Record<string, QuantityPlace | null>;

/** The codes on the blocks of an app's legend, and the letters and digits on and around them. */
export function* appPrint(random: Random, faces: readonly Face[]): Generator<[CellPatch, CellLabel]> {
  const layout = random.pick(Object.keys(PLACES) as (keyof typeof PLACES)[]);
  const { picture, truth } = sentLegend(random, faces, layout);
  const page = keyPage(ctx, onWhitePaper(picture, gridBox(picture, truth.lattice)), truth.lattice);
  const blocks = page && blocksOf(ctx, page);
  if (!blocks) return;
  const entryAt = ({ x0, x1, y0, y1 }: (typeof blocks)[number]): LegendEntry | undefined =>
    truth.legend.find(({ box: { x, y, w, h } }) => {
      // The block's centre must lie strictly inside the entry's box, and the block must cover most
      // of it. For a box 50 wide and 30 high, it must be over 40 wide and over 18 high, so a
      // fragment gets no label.
      const [centreX, centreY] = [(x0 + x1) / 2, (y0 + y1) / 2];
      const isInside = centreX > x && centreX < x + w && centreY > y && centreY < y + h;
      return isInside && x1 - x0 > 0.8 * w && y1 - y0 > 0.6 * h;
    });
  const place = PLACES[layout];
  if (place) {
    for (const { block, code } of badgesOf(ctx, page, blocks)) {
      const entry = entryAt(block);
      if (!entry) continue;
      // A badge whose print has the wrong proportions is kept, but as 'off-lattice', so a cut-off
      // code is never labelled as that code.
      yield [code, isWhole(code, entry.code) ? codeLabel(entry.code, truth.padded) : { kind: 'off-lattice' }];
      const print = PRINT_AT[place]({ ctx, page, blocks }, block);
      yield* charactersOf(print?.cells ?? [], [String(entry.count), `x${entry.count}`]);
    }
  }
  for (const { block, words } of linesOf(page, blocks)) {
    const entry = entryAt(block);
    if (!entry) continue;
    const code = printed(entry.code, truth.padded);
    // A line may hold the code alone or the code with its count run together: A5 with 12 beads is
    // tried as "A5" and as "A512".
    yield* charactersOf(words.flat(), [code, code + entry.count]);
  }
}

/**
 * Padding only touches codes of two characters: A5 becomes A05, while A12 stays as it is.
 */
const printed = (code: string, padded: boolean): string =>
  padded && code.length === 2 ? `${code[0]}0${code[1]}` : code;

function codeLabel(code: string, padded: boolean): CellLabel {
  // The number drops any padding, so A5 gives 5 either way; only twoDigits tells A05 from A5.
  const number = Number(code.slice(1));
  return { kind: 'code', letter: LETTERS.indexOf(code[0]), number, twoDigits: padded || number > 9 };
}

/** Glyphs that are as many as the characters of one of the texts; others touched or broke apart and can't be named. */
function* charactersOf(
  cells: readonly CellPatch[],
  texts: readonly string[],
): Generator<[CellPatch, CellLabel]> {
  // Length alone decides between the texts, and the first that fits wins. For a count of 12, two
  // cells are read as "12" and three as "x12". With no cells or another number of them, the text
  // is empty and nothing is yielded.
  const text = texts.find(({ length }) => length === cells.length);
  for (const [i, character] of [...(text ?? '')].entries()) {
    const letter = LETTERS.indexOf(character);
    if (character === 'x') yield [cells[i], { kind: 'off-lattice' }];
    else if (letter >= 0) yield [cells[i], { kind: 'letter', letter }];
    else yield [cells[i], { kind: 'digit', number: Number(character) }];
  }
}

/** Whether a cell's print is as wide for its height as the code must be. */
function isWhole(cell: CellPatch, code: string): boolean {
  // Ink is judged by the first of three channels. Rows are 32 pixels wide, so the remainder by 32
  // is the column and the shift by 5 is the row.
  const inked = [...Array(cell.length / 3).keys()].filter((pixel) => cell[3 * pixel] < 128);
  const columns = inked.map((pixel) => pixel % 32);
  const rows = inked.map((pixel) => pixel >> 5);
  const ratio =
    (Math.max(...columns) - Math.min(...columns) + 1) / (Math.max(...rows) - Math.min(...rows) + 1);
  // A code of three characters passes between 1.74 and 4.25 times as wide as high. A cell without
  // ink gives NaN, which fails both comparisons and so counts as not whole.
  return ratio > 0.58 * code.length && ratio < 1.25 * code.length + 0.5;
}

import { codeKey, printedCode } from '../colour/codes.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { CellPatch } from '../image/types.ts';
import { type ColourGroup, cellsByCode, groupByColour } from './buckets.ts';
import type { CellRead } from './cell-codes.ts';
import {
  type Chart,
  type Expected,
  learnChart,
  learnDrawnChart,
  type Party,
  quantileOf,
  weigh,
} from './chart-colours.ts';
import { type Cast, COLOURED_CASTS, COLOURLESS_CASTS, KEY_CASTS } from './colour-cast.ts';
import { ANY_BEAD, beadsInKey, type PrintedKey } from './key-beads.ts';
import { type CellLogits, leadOver, meanScores, raise, readMargin } from './logits.ts';
import { meanLooks } from './mean-looks.ts';
import { bestClass, LETTER_CLASSES, NUMBER_CLASSES, scoreCells } from './model.ts';
import { paperLikeness } from './paper-likeness.ts';
import { CELL } from './patch.ts';

/** Cells whose colours differ by less are taken for one bead at first. */
const SAME_COLOUR = 8;
/** Above this lead, in raw scores, a cell keeps the code that it was read with. */
const SURE_LEAD = 12;
/** A cell without a code, against one that holds its best bead, as logarithms. */
const UNLIKELY = -6;
/** The same where it was already taken for empty. */
const DOUBTED = -3;
const NEVER = 1e-9;
/** The least lead that a code has which a cell got from the others. */
const GUESSED = 1;
/** The mean look of many cells may rule a code out, as a logarithm, where no single one can. */
const RULED_OUT = -12;

type ColourRead = Pick<CellRead, 'codes' | 'medians' | 'logits' | 'cols'>;

/**
 * Does what `voteByColour` does where colours aren't the palette's: on photographs and in small cells. A screen's own dots
 * or a blur hide most codes of a bead there. Yet all beads' colours changed in the same way, which those that can be read
 * tell. Cells that rather show nothing but such dots are emptied. Answers what another look at them may expect.
 */
export function voteByLearntColours(cellRead: ColourRead, isPhoto: boolean): Expected | null {
  const { logits } = cellRead;
  const { groups, casts } = groupAlike(cellRead);
  if (!logits || !groups.length) return null;
  const parties = groups.map(partiesIn(cellRead, logits));
  const drawn = isPhoto ? null : learnDrawnChart(parties, ANY_BEAD);
  const chart = drawn ?? learnChart(parties, { beads: ANY_BEAD, casts });
  followChart(cellRead, logits, chart);
  return { beads: ANY_BEAD, casts: [chart.cast], spread: 2 * chart.spread };
}

/** Codes in a chart's key are in the same light as its cells. */
export const expectedBy = (key: PrintedKey): Expected => ({
  beads: beadsInKey(key),
  casts: KEY_CASTS,
  isKeySeen: true,
});

/** What the model saw of each cell, and what it said of it before any vote. */
export interface AsPrinted extends CellLogits {
  prints: readonly CellPatch[];
}

/**
 * Lets cells agree once more, by what can be read in the mean look of those that seem to hold the same bead: a screen's
 * own dots and a camera's noise differ from cell to cell, its code doesn't.
 */
export async function voteByMeanLooks(
  model: ModelSession,
  cellRead: ColourRead,
  { prints, letters, numbers }: AsPrinted,
  expected: Expected,
): Promise<void> {
  const { logits } = cellRead;
  const { groups } = groupAlike(cellRead);
  if (!logits || !groups.length) return;
  logits.letters.set(letters);
  logits.numbers.set(numbers);
  const cells = groups.map((group) => group.cells);
  const looks = meanLooks(cells, prints, cellRead.cols ?? prints.length);
  const seen = await scoreCells(model, looks, CELL);
  const partyOf = partiesIn(cellRead, logits);
  const parties = groups.map((group, look) => ({
    ...partyOf(group),
    letters: meanScores(seen.letters, LETTER_CLASSES, [look], RULED_OUT),
    numbers: meanScores(seen.numbers, NUMBER_CLASSES, [look], RULED_OUT),
  }));
  followChart(cellRead, logits, learnChart(parties, expected));
}

/**
 * Cells that seem to hold the same bead, and what may have become of its colour. Colours tell them apart better than
 * codes do: one code is often misread in the cells of several beads, whose mean look then reads as none of them.
 */
function groupAlike({ codes, medians }: ColourRead): { groups: ColourGroup[]; casts: readonly Cast[] } {
  const read = [...codes.keys()].filter((i) => codes[i] !== null);
  const groups = groupByColour(read, medians, SAME_COLOUR);
  if (showsColours(groups)) return { groups, casts: COLOURED_CASTS };
  // Without colours, cells that look alike may hold different beads.
  const sameCode = groups.flatMap(({ cells, mean }) =>
    Array.from(cellsByCode(codes, cells).values(), (same) => ({ cells: same, mean })),
  );
  return { groups: sameCode, casts: COLOURLESS_CASTS };
}

/** Gives cells in doubt the bead that their own print and colour make most probable on such a chart. */
function followChart(cellRead: ColourRead, logits: CellLogits, chart: Chart): void {
  const { codes, medians } = cellRead;
  const { letters, numbers, emptiness } = logits;
  const partyOf = partiesIn(cellRead, logits);
  const likePaper = paperLikeness(cellRead);
  const empty = codes.filter((code) => code === null).length;
  const oddsOfEmpty = empty / Math.max(1, codes.length - empty);
  for (const [i, code] of codes.entries()) {
    const isEmptied = code === null;
    // Of cells that weren't looked at nothing is known.
    if (isEmptied ? emptiness[i] === 0 : readMargin(logits, i) >= SURE_LEAD) continue;
    const bead = elect(partyOf({ cells: [i], mean: medians[i] }), chart);
    const printed = bead.score - Math.log(emptiness[i] * oddsOfEmpty * likePaper(medians[i]) + NEVER);
    if (printed < (isEmptied ? DOUBTED : UNLIKELY)) {
      codes[i] = null;
      emptiness[i] = Math.max(emptiness[i], 1 / (1 + Math.exp(printed)));
      continue;
    }
    if (leadOver(logits, i, bead) >= SURE_LEAD) continue;
    // It's no surer which code a cell holds than that it holds any.
    const sure = Math.min(bead.lead, Math.max(GUESSED, printed - DOUBTED));
    raise(letters.subarray(i * LETTER_CLASSES, (i + 1) * LETTER_CLASSES), bead.letter, sure);
    raise(numbers.subarray(i * NUMBER_CLASSES, (i + 1) * NUMBER_CLASSES), bead.number, sure);
    const elected = printedCode(bead.letter, bead.number, false);
    if (isEmptied || codeKey(code) !== elected) codes[i] = elected;
  }
}

/** Takes cells of one colour together. */
function partiesIn({ codes, cols = codes.length }: ColourRead, { letters, numbers }: CellLogits) {
  const rows = Math.ceil(codes.length / cols);
  return ({ cells, mean }: ColourGroup): Party => ({
    size: cells.length,
    letters: meanScores(letters, LETTER_CLASSES, cells),
    numbers: meanScores(numbers, NUMBER_CLASSES, cells),
    seen: {
      colour: mean,
      across: meanOf(cells, (i) => ((i % cols) + 0.5) / cols - 0.5),
      down: meanOf(cells, (i) => (Math.floor(i / cols) + 0.5) / rows - 0.5),
    },
  });
}

const meanOf = (cells: readonly number[], value: (cell: number) => number): number =>
  cells.reduce((sum, cell) => sum + value(cell), 0) / cells.length;

/** Beside their brightness, a grey print's colours and bare paper's differ by less, in levels, also where a shadow lies on them. */
const COLOURLESS = 10;
/** The share of a chart's colours that do. */
const NEARLY_ALL = 0.8;

/** Whether a photograph shows beads in colours, which a black-and-white printer and codes on bare paper don't. */
function showsColours(groups: readonly ColourGroup[]): boolean {
  // One bead that fills the chart tells no more than others do.
  const shown = groups.map(({ cells, mean }) => ({ colour: mean, weight: Math.sqrt(cells.length) }));
  const light = [0, 1, 2].map((i) => shown.reduce((sum, { colour, weight }) => sum + weight * colour[i], 0));
  const brightness = (colour: readonly number[]) => colour[0] + colour[1] + colour[2];
  const distances = shown.map(({ colour, weight }) => {
    const grey = brightness(colour) / brightness(light);
    return { apart: Math.hypot(...colour.map((value, i) => value - grey * light[i])), weight };
  });
  return quantileOf(distances, NEARLY_ALL) > COLOURLESS;
}

/** The bead that all together make most probable, and by how much it beats the next best. */
function elect(party: Party, chart: Chart) {
  const scores = weigh(party, chart);
  const best = bestClass(scores, 0, scores.length);
  const next = scores.reduce((most, score, i) => (i === best ? most : Math.max(most, score)), -Infinity);
  return { ...chart.beads[best], score: scores[best], lead: Math.min(SURE_LEAD, scores[best] - next) };
}

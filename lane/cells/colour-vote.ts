import { LETTERS, printedCode } from '../colour/codes.ts';
import { srgb2labM } from '../colour/gate-distance.ts';
import { colourDistance, hexToRgb, type Lab } from '../colour/lab.ts';
import { upperMedian } from '../math/numeric.ts';
import { PALETTES } from '../palettes.ts';
import { groupByColour } from './buckets.ts';
import type { CellRead } from './cell-codes.ts';
import { readMargin, topProbability } from './logits.ts';
import { bestClass, LETTER_CLASSES, NUMBER_CLASSES } from './model.ts';

/** Cells whose colours differ by less are taken for one bead. */
const SAME_COLOUR = 6;
const MIN_CELLS = 4;
/** Above this lead, in raw scores, a cell keeps the code that it was read with. */
const SURE_LEAD = 8;
/** Colour alone never weighs more than this against print … */
const MAX_OBJECTION = 5;
/** … but where so many beads have the palette's colours to a hair, another colour says more than clear print. */
const FEWEST_EXACT = 4;
const EXACT: ColourWeight = { tolerance: 3, most: 14 };
const MIN_TOLERANCE = 4;
/** A screenshot saved small keeps its colours but for this. */
const SCREENSHOT = 8;
/** No single cell rules a code out for all. */
const MIN_LOG = -6;
/** Letter and number together: a code that print says no more for isn't the one. */
const RULED_OUT = 2 * MIN_LOG + 1;

/** The beads that a cell can hold, by what the model answers for them. */
const BEADS = PALETTES.mard.flatMap(({ name, hex }) => {
  const letter = LETTERS.indexOf(name[0]);
  const number = Number(name.slice(1));
  return letter < 0 || Number.isNaN(number) ? [] : [{ letter, number, lab: srgb2labM(...hexToRgb(hex)) }];
});

interface PrintedCode {
  letter: number;
  number: number;
}

const BEAD_OF = new Map(BEADS.map((bead) => [bead.letter * NUMBER_CLASSES + bead.number, bead]));
const beadOf = ({ letter, number }: PrintedCode) => BEAD_OF.get(letter * NUMBER_CLASSES + number);

interface Party {
  cells: number[];
  letters: Float32Array;
  numbers: Float32Array;
  lab: Lab;
}

/**
 * Lets cells of one colour agree on their code. Small or blurred print leaves many cells in doubt, but rarely all of a
 * bead's cells about the same thing; and where they are, the colour itself tells an F19 from a P19. A cell in doubt
 * takes over what all think, scores included.
 */
export function voteByColour({ codes, medians, logits }: CellRead, isPhoto: boolean): void {
  if (!logits) return;
  const { L, N } = logits;
  const read = [...codes.keys()].filter((i) => codes[i] !== null);
  const parties = groupByColour(read, medians, SAME_COLOUR).map(
    ({ cells, mean }): Party => ({
      cells,
      letters: meanScores(L, LETTER_CLASSES, cells),
      numbers: meanScores(N, NUMBER_CLASSES, cells),
      lab: srgb2labM(...mean),
    }),
  );
  const colour = weighColour(parties, isPhoto);
  for (const party of parties) {
    const { letter, number, lead } = elect(party, colour);
    const { cells, letters, numbers } = party;
    raise(letters, letter, lead);
    raise(numbers, number, lead);
    const agreed = readMargin(letters, numbers, 0);
    for (const i of cells) {
      const against = leadOver(L, LETTER_CLASSES, i, letter) + leadOver(N, NUMBER_CLASSES, i, number);
      const isKept = against >= SURE_LEAD && !isRefuted(party, printedIn(L, N, i), colour);
      if (isKept || (against === 0 && readMargin(L, N, i) >= agreed)) continue;
      L.set(letters, i * LETTER_CLASSES);
      N.set(numbers, i * NUMBER_CLASSES);
      if (against > 0) codes[i] = printedCode(letter, number, false);
    }
  }
}

/** How much a chart's colours tell of its codes. */
interface ColourWeight {
  /** How far they lie from the palette's: next to nothing on a screenshot, much on a photograph. */
  tolerance: number;
  most: number;
}

/**
 * On a photograph only print tells which beads are meant, and so how far their colours are off; elsewhere colour helps,
 * since small print may be misread for most beads.
 */
function weighColour(parties: readonly Party[], isPhoto: boolean): ColourWeight {
  const flat = { tolerance: SCREENSHOT, most: MAX_OBJECTION };
  const distances = parties.flatMap((party) => {
    const bead = beadOf(isPhoto ? printedIn(party.letters, party.numbers, 0) : elect(party, flat));
    return bead && party.cells.length >= MIN_CELLS ? [colourDistance(bead.lab, party.lab)] : [];
  });
  const typical = upperMedian(distances);
  if (!isPhoto && distances.length >= FEWEST_EXACT && typical <= EXACT.tolerance) return EXACT;
  return { tolerance: Math.max(MIN_TOLERANCE, typical), most: MAX_OBJECTION };
}

/** What a party's colour says against a bead. */
function objection({ lab }: Party, code: PrintedCode, { tolerance, most }: ColourWeight): number {
  const bead = beadOf(code);
  return bead ? Math.min(most, colourDistance(bead.lab, lab) / tolerance) : most;
}

/** Whether a code can't be meant, however clearly it was read. */
const isRefuted = (party: Party, code: PrintedCode, colour: ColourWeight): boolean =>
  objection(party, code, colour) > SURE_LEAD;

/** What print alone says, also where no bead has that code. */
const printedIn = (letters: Float32Array, numbers: Float32Array, cell: number): PrintedCode => ({
  letter: bestClass(letters, cell * LETTER_CLASSES, LETTER_CLASSES),
  number: bestClass(numbers, cell * NUMBER_CLASSES, NUMBER_CLASSES),
});

interface Winner extends PrintedCode {
  /** By how much it beats the next best bead. */
  lead: number;
}

/** The bead that print and colour together make most probable. */
function elect(party: Party, colour: ColourWeight): Winner {
  const { letters, numbers } = party;
  let best = printedIn(letters, numbers, 0);
  let top = letters[best.letter] + numbers[best.number] - colour.most;
  let second = Number.NEGATIVE_INFINITY;
  for (const bead of BEADS) {
    const print = letters[bead.letter] + numbers[bead.number];
    if (print < RULED_OUT) continue;
    const score = print - objection(party, bead, colour);
    if (score > top) {
      if (bead.letter !== best.letter || bead.number !== best.number) second = top;
      [best, top] = [bead, score];
    } else if (score > second) second = score;
  }
  return { ...best, lead: top - second };
}

/** Lets a class lead the others by at least so much. */
function raise(scores: Float32Array, winner: number, lead: number): void {
  let next = Number.NEGATIVE_INFINITY;
  for (const [i, score] of scores.entries()) if (i !== winner && score > next) next = score;
  scores[winner] = Math.max(scores[winner], next + lead);
}

/** By how much a cell prefers its own best class to another. */
const leadOver = (scores: Float32Array, classes: number, cell: number, other: number): number =>
  scores[cell * classes + bestClass(scores, cell * classes, classes)] - scores[cell * classes + other];

/** How probable each class is to the cells on average, as a logarithm. */
function meanScores(scores: Float32Array, classes: number, cells: readonly number[]): Float32Array {
  const mean = new Float32Array(classes);
  for (const cell of cells) {
    const start = cell * classes;
    const top = scores[start + bestClass(scores, start, classes)];
    const topLog = Math.log(topProbability(scores, start, classes));
    for (let i = 0; i < classes; i++) {
      mean[i] += Math.max(MIN_LOG, scores[start + i] - top + topLog) / cells.length;
    }
  }
  return mean;
}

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
/** Colour alone never weighs more than this against print. */
const MAX_OBJECTION = 5;
const MIN_TOLERANCE = 4;
/** A screenshot saved small keeps its colours but for this. */
const SCREENSHOT = 8;
/** No single cell rules a code out for all. */
const MIN_LOG = -6;

/** The beads that a cell can hold, by what the model answers for them. */
const BEADS = PALETTES.mard.flatMap(({ name, hex }) => {
  const letter = LETTERS.indexOf(name[0]);
  const number = Number(name.slice(1));
  return letter < 0 || Number.isNaN(number) ? [] : [{ letter, number, lab: srgb2labM(...hexToRgb(hex)) }];
});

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
  const tolerance = colourTolerance(parties, isPhoto);
  for (const party of parties) {
    const { letter, number, lead } = elect(party, tolerance);
    const { cells, letters, numbers } = party;
    raise(letters, letter, lead);
    raise(numbers, number, lead);
    const agreed = readMargin(letters, numbers, 0);
    for (const i of cells) {
      const against = leadOver(L, LETTER_CLASSES, i, letter) + leadOver(N, NUMBER_CLASSES, i, number);
      if (against >= SURE_LEAD || (against === 0 && readMargin(L, N, i) >= agreed)) continue;
      L.set(letters, i * LETTER_CLASSES);
      N.set(numbers, i * NUMBER_CLASSES);
      if (against > 0) codes[i] = printedCode(letter, number, false);
    }
  }
}

/**
 * How far this chart's colours lie from the palette's: next to nothing on a screenshot, much on a photograph. There only
 * print tells which bead is meant; else colour helps, since small print may be misread for most beads.
 */
function colourTolerance(parties: readonly Party[], isPhoto: boolean): number {
  const distances = parties.flatMap((party) => {
    const { letter, number } = isPhoto ? printedOn(party) : elect(party, SCREENSHOT);
    const bead = BEADS.find((candidate) => candidate.letter === letter && candidate.number === number);
    return bead && party.cells.length >= MIN_CELLS ? [colourDistance(bead.lab, party.lab)] : [];
  });
  return Math.max(MIN_TOLERANCE, upperMedian(distances));
}

/** What print alone says, also where no bead has that code. */
const printedOn = ({ letters, numbers }: Party) => ({
  letter: bestClass(letters, 0, LETTER_CLASSES),
  number: bestClass(numbers, 0, NUMBER_CLASSES),
});

interface Winner {
  letter: number;
  number: number;
  /** By how much it beats the next best bead. */
  lead: number;
}

/** The bead that print and colour together make most probable. */
function elect(party: Party, tolerance: number): Winner {
  const { letters, numbers, lab } = party;
  let best = printedOn(party);
  let top = letters[best.letter] + numbers[best.number] - MAX_OBJECTION;
  let second = Number.NEGATIVE_INFINITY;
  for (const bead of BEADS) {
    const objection = Math.min(MAX_OBJECTION, colourDistance(bead.lab, lab) / tolerance);
    const score = letters[bead.letter] + numbers[bead.number] - objection;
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

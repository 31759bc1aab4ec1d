import { printedCode } from '../colour/codes.ts';
import { gateLab } from '../colour/gate-distance.ts';
import { colourDistance, type Lab, type Rgb } from '../colour/lab.ts';
import type { CellPatch } from '../image/types.ts';
import { sum, upperMedian } from '../math/numeric.ts';
import { cellsByCode, groupByColour } from './buckets.ts';
import type { CellRead } from './cell-codes.ts';
import { leadOver, MIN_LOG, meanScores, raise, readMargin } from './logits.ts';
import {
  BEADS,
  type CodeClasses,
  type CodeScores,
  classesOf,
  LETTER_CLASSES,
  NUMBER_CLASSES,
} from './model.ts';

/** Cells whose colours differ by less are taken for one bead. */
const SAME_COLOUR = 6;
const MIN_CELLS = 4;
/** Where more of the surely read ones hold other codes than most, colours don't tell beads apart, as on bare paper. */
const MIXED = 0.1;
/** Above this lead, in raw scores, a cell keeps the code that it was read with. */
const SURE_LEAD = 8;
/** Colour alone never weighs more than this against print … */
const MAX_OBJECTION = 5;
/** … unless several beads tell how far off a chart's colours are, and it is so many times as far from a code's. */
const FAR = 9;
/** Where so many beads have the palette's colours to a hair, another colour says more than the clearest print. */
const FEWEST = 4;
const CLEAREST = -1;
const EXACT: ColourWeight = { tolerance: 3, most: 14, farOff: 14 };
const MIN_TOLERANCE = 4;
const NEARLY_EXACT: ColourWeight = { tolerance: MIN_TOLERANCE, most: MAX_OBJECTION, farOff: MAX_OBJECTION };
/** A screenshot saved small keeps its colours but for this. */
const SCREENSHOT = 8;
/** Letter and number together: a code that print says no more for isn't the one. */
const RULED_OUT = 2 * MIN_LOG + 1;

const LABS = BEADS.map(({ letter, number, colour }) => ({ letter, number, lab: gateLab(...colour) }));

const BEAD_OF = new Map(LABS.map((bead) => [bead.letter * NUMBER_CLASSES + bead.number, bead]));
const beadOf = ({ letter, number }: CodeClasses) => BEAD_OF.get(letter * NUMBER_CLASSES + number);

/** Cells of one bead, and what their print says on average. */
interface Party extends CodeScores {
  cells: number[];
  /** Null where print and gaps leave too little of its cells to see the bead's colour. */
  lab: Lab | null;
}

/**
 * Lets cells of one colour agree on their code. Small or blurred print leaves many cells in doubt, but rarely all of a
 * bead's cells about the same thing; and where they are, the colour itself tells an F19 from a P19. A cell in doubt
 * takes over what all think, scores included.
 */
export function voteByColour({ cells: patches, codes, medians, logits }: CellRead): void {
  if (!logits) return;
  const read = [...codes.keys()].filter((i) => codes[i] !== null);
  const partyOf = (cells: number[], colour: Rgb): Party => ({
    cells,
    letters: meanScores(logits.letters, LETTER_CLASSES, cells),
    numbers: meanScores(logits.numbers, NUMBER_CLASSES, cells),
    lab: cells.some((i) => showsColour(patches[i], medians[i])) ? gateLab(...colour) : null,
  });
  const isSure = (i: number) => readMargin(logits, i) >= SURE_LEAD;
  const parties = groupByColour(read, medians, SAME_COLOUR).flatMap(({ cells, mean }) => {
    const sure = [...cellsByCode(codes, cells.filter(isSure)).values()].map(({ length }) => length);
    const isMixed = Math.max(0, ...sure) < (1 - MIXED) * sum(sure);
    const parts = isMixed ? [...cellsByCode(codes, cells).values()] : [cells];
    return parts.map((part) => partyOf(part, mean));
  });
  const usual = weighColour(parties);
  for (const party of parties) {
    // What is printed beside the chart reads as one code or another, and would be given that of its paper's colour.
    const colour = usual === EXACT && !isClear(party) ? NEARLY_EXACT : usual;
    const elected = elect(party, colour);
    const { cells, letters, numbers } = party;
    raise(letters, elected.letter, elected.lead);
    raise(numbers, elected.number, elected.lead);
    const agreed = readMargin(party, 0);
    for (const i of cells) {
      const against = leadOver(logits, i, elected);
      const isKept = against >= SURE_LEAD && !isRefuted(party, classesOf(logits, i), colour);
      if (isKept || (against === 0 && readMargin(logits, i) >= agreed)) continue;
      logits.letters.set(letters, i * LETTER_CLASSES);
      logits.numbers.set(numbers, i * NUMBER_CLASSES);
      if (against > 0) codes[i] = printedCode(elected.letter, elected.number, false);
    }
  }
}

/** A bead's colour has more of its cell, be it printed in large letters; what lies between two colours hardly any. */
const LEAST_SEEN = 0.1;
const SAME_LEVEL = 24;

function showsColour(cell: CellPatch, [red, green, blue]: Rgb): boolean {
  let seen = 0;
  for (let i = 0; i < cell.length; i += 3) {
    const apart = Math.abs(cell[i] - red) + Math.abs(cell[i + 1] - green) + Math.abs(cell[i + 2] - blue);
    if (apart < SAME_LEVEL) seen += 3;
  }
  return seen >= LEAST_SEEN * cell.length;
}

/** How much a chart's colours tell of its codes. */
interface ColourWeight {
  /** How far they lie from the palette's: next to nothing on a screenshot. */
  tolerance: number;
  most: number;
  /** What the most different colours say, such as black of a white bead. */
  farOff: number;
}

/** Print alone doesn't tell which beads are meant, and so how far their colours are off: small codes may all be misread. */
function weighColour(parties: readonly Party[]): ColourWeight {
  const flat = { ...NEARLY_EXACT, tolerance: SCREENSHOT };
  const distances = parties.flatMap((party) => {
    const bead = beadOf(elect(party, flat));
    return bead && party.lab && party.cells.length >= MIN_CELLS ? [colourDistance(bead.lab, party.lab)] : [];
  });
  const typical = upperMedian(distances);
  const areMany = distances.length >= FEWEST;
  if (areMany && typical <= EXACT.tolerance) return EXACT;
  const tolerance = Math.max(MIN_TOLERANCE, typical);
  return { tolerance, most: MAX_OBJECTION, farOff: areMany ? EXACT.most : MAX_OBJECTION };
}

/** What a party's colour says against a bead. */
function objection({ lab }: Party, code: CodeClasses, { tolerance, most, farOff }: ColourWeight): number {
  if (!lab) return 0;
  const bead = beadOf(code);
  const apart = bead ? colourDistance(bead.lab, lab) / tolerance : most;
  return Math.min(apart, apart > FAR ? farOff : most);
}

/** Whether a code can't be meant, however clearly it was read. */
const isRefuted = (party: Party, code: CodeClasses, colour: ColourWeight): boolean =>
  objection(party, code, colour) > SURE_LEAD;

function isClear(party: Party): boolean {
  const { letter, number } = classesOf(party, 0);
  return party.letters[letter] + party.numbers[number] > CLEAREST;
}

interface Winner extends CodeClasses {
  /** By how much it beats the next best bead. */
  lead: number;
}

/** The bead that print and colour together make most probable. */
function elect(party: Party, colour: ColourWeight): Winner {
  const { letters, numbers } = party;
  const printed = classesOf(party, 0);
  const scoreOf = (code: CodeClasses) =>
    letters[code.letter] + numbers[code.number] - objection(party, code, colour);
  let [best, top] = [printed, scoreOf(printed)];
  let second = Number.NEGATIVE_INFINITY;
  for (const bead of LABS) {
    if (bead.letter === printed.letter && bead.number === printed.number) continue;
    if (letters[bead.letter] + numbers[bead.number] < RULED_OUT) continue;
    const score = scoreOf(bead);
    if (score > top) [best, top, second] = [bead, score, top];
    else if (score > second) second = score;
  }
  return { ...best, lead: top - second };
}

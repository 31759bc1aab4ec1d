import { printedCode } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import { cellsByCode, groupByColour } from './buckets.ts';
import type { CellRead } from './cell-codes.ts';
import {
  type Cast,
  COLOURLESS_CASTS,
  distanceFrom,
  fitCast,
  type Match,
  NO_SHIFT,
  type Seen,
  shownIn,
  USUAL_CAST,
} from './colour-cast.ts';
import { type CellLogits, leadOver, meanScores, raise, readMargin } from './logits.ts';
import { BEADS, bestClass, LETTER_CLASSES, NUMBER_CLASSES } from './model.ts';
import { paperLikeness } from './paper-likeness.ts';

/** Cells whose colours differ by less are taken for one bead at first. */
const SAME_COLOUR = 8;
/** Above this lead, in raw scores, a cell keeps the code that it was read with. */
const SURE_LEAD = 12;
/** Colour alone never weighs more than this against print. */
const MAX_OBJECTION = 8;
/** How far colours may lie from what is expected, in levels: at first, and at least. */
const FIRST_SPREAD = 60;
const MIN_SPREAD = 7;
const MAX_SHIFT = 12;
const ROUNDS = 8;
/** A cell without a code, against one that holds its best bead, as logarithms. */
const UNLIKELY = -6;
/** The same where it was already taken for empty. */
const DOUBTED = -3;
const NEVER = 1e-9;
/** The least lead that a code has which a cell got from the others. */
const GUESSED = 1;
/** Beads that fewer cells seem to hold aren't on the chart. */
const RARE = 0.1;
const LIKELY = 0.05;

interface Party {
  size: number;
  /** How probable each letter and number is, as a logarithm. */
  letters: Float32Array;
  numbers: Float32Array;
  seen: Seen;
}

interface Bead {
  letter: number;
  number: number;
  colour: Rgb;
  /** By how much the chart shows it in another colour than the others let expect. */
  shift: Rgb;
  /** The share of the chart's cells that seem to hold it. */
  share: number;
}

/** What the chart's cells tell together: which beads there are, and what the picture made of their colours. */
interface Chart {
  beads: readonly Bead[];
  cast: Cast;
  spread: number;
}

/**
 * Does what `voteByColour` does where colours aren't the palette's: on photographs and in small cells. A screen's own dots
 * or a blur hide most codes of a bead there. Yet all beads' colours changed in the same way, which those that can be read
 * tell. Cells that rather show nothing but such dots are emptied.
 */
export function voteByLearntColours(cellRead: CellRead): void {
  const { codes, medians, logits } = cellRead;
  const read = [...codes.keys()].filter((i) => codes[i] !== null);
  if (!logits || !read.length) return;
  const { L, N, B } = logits;
  const partyOf = partiesIn(cellRead, logits);
  const groups = groupByColour(read, medians, SAME_COLOUR);
  const alike = groups.map(({ cells, mean }) => partyOf(cells, mean));
  // Without colours, cells that look alike may hold different beads.
  const chart = showsColours(alike)
    ? learnColours(alike, USUAL_CAST)
    : learnColourless(
        groups.flatMap(({ cells, mean }) =>
          Array.from(cellsByCode(codes, cells).values(), (same) => partyOf(same, mean)),
        ),
      );
  const likePaper = paperLikeness(cellRead);
  for (const [i, code] of codes.entries()) {
    const isEmptied = code === null;
    // Of cells that weren't looked at nothing is known.
    if (isEmptied ? B[i] === 0 : readMargin(L, N, i) >= SURE_LEAD) continue;
    const { letter, number, lead, score } = elect(partyOf([i], medians[i]), chart);
    const printed = score - Math.log(B[i] * likePaper(medians[i]) + NEVER);
    if (printed < (isEmptied ? DOUBTED : UNLIKELY)) {
      codes[i] = null;
      B[i] = Math.max(B[i], 1 / (1 + Math.exp(printed)));
      continue;
    }
    const against = leadOver(L, LETTER_CLASSES, i, letter) + leadOver(N, NUMBER_CLASSES, i, number);
    if (against >= SURE_LEAD) continue;
    // It's no surer which code a cell holds than that it holds any.
    const sure = Math.min(lead, Math.max(GUESSED, printed - DOUBTED));
    raise(L.subarray(i * LETTER_CLASSES, (i + 1) * LETTER_CLASSES), letter, sure);
    raise(N.subarray(i * NUMBER_CLASSES, (i + 1) * NUMBER_CLASSES), number, sure);
    if (isEmptied || against > 0) codes[i] = printedCode(letter, number, false);
  }
}

/** Takes cells of one colour together. */
function partiesIn({ codes, gcols = codes.length }: CellRead, { L, N }: CellLogits) {
  const rows = Math.ceil(codes.length / gcols);
  return (cells: readonly number[], colour: Rgb): Party => ({
    size: cells.length,
    letters: meanScores(L, LETTER_CLASSES, cells),
    numbers: meanScores(N, NUMBER_CLASSES, cells),
    seen: {
      colour,
      across: meanOf(cells, (i) => ((i % gcols) + 0.5) / gcols - 0.5),
      down: meanOf(cells, (i) => (Math.floor(i / gcols) + 0.5) / rows - 0.5),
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
function showsColours(parties: readonly Party[]): boolean {
  // One bead that fills the chart tells no more than others do.
  const shown = parties.map(({ size, seen: { colour } }) => ({ colour, weight: Math.sqrt(size) }));
  const light = [0, 1, 2].map((i) => shown.reduce((sum, { colour, weight }) => sum + weight * colour[i], 0));
  const brightness = (colour: readonly number[]) => colour[0] + colour[1] + colour[2];
  const distances = shown.map(({ colour, weight }) => {
    const grey = brightness(colour) / brightness(light);
    return { apart: Math.hypot(...colour.map((value, i) => value - grey * light[i])), weight };
  });
  return quantileOf(distances, NEARLY_ALL) > COLOURLESS;
}

/** What the colours of a chart without any most probably went through, by the codes that were read. */
function likeliestCast(parties: readonly Party[]): Cast {
  const matches = parties.map(({ size, letters, numbers, seen }): Match => {
    const scores = Float32Array.from(BEADS, ({ letter, number }) => letters[letter] + numbers[number]);
    return { seen, bead: BEADS[bestClass(scores, 0, scores.length)].colour, weight: Math.sqrt(size) };
  });
  const spreads = COLOURLESS_CASTS.map(
    (cast) => spreadOf(matches, fitCast(matches, cast, Infinity, cast)) ?? 0,
  );
  return COLOURLESS_CASTS[spreads.indexOf(Math.min(...spreads))];
}

const learnColourless = (parties: readonly Party[]): Chart => learnColours(parties, likeliestCast(parties));

/** Learns by turns which beads the parties hold and how those look, beginning with what is printed on them. */
function learnColours(parties: readonly Party[], expected: Cast): Chart {
  const total = parties.reduce((sum, { size }) => sum + size, 0);
  let chart: Chart = {
    beads: BEADS.map((bead) => ({ ...bead, shift: NO_SHIFT, share: 1 / BEADS.length })),
    cast: expected,
    spread: FIRST_SPREAD,
  };
  for (let round = 0; round < ROUNDS; round++) {
    const beads = chart.beads.map((bead) => ({ ...bead, share: 0 }));
    const matchesOf = beads.map((): Match[] => []);
    for (const party of parties) {
      const { size, seen } = party;
      for (const [i, chance] of chancesOf(party, chart).entries()) {
        beads[i].share += (chance * size) / total;
        if (chance > LIKELY) matchesOf[i].push({ seen, bead: beads[i].colour, weight: chance * size });
      }
    }
    const matches = matchesOf.flat();
    const cast = fitCast(matches, chart.cast, chart.spread, expected);
    const spread = Math.max(MIN_SPREAD, Math.min(chart.spread, spreadOf(matches, cast) ?? chart.spread));
    for (const [i, bead] of beads.entries()) bead.shift = shiftOf(matchesOf[i], cast, spread);
    chart = { beads: beads.filter(({ share }) => share * total > RARE), cast, spread };
  }
  return chart;
}

/** The more cells show it, the more of a bead's own shift counts. */
function shiftOf(matches: readonly Match[], cast: Cast, spread: number): Rgb {
  const sums = [0, 0, 0];
  let total = (spread / MAX_SHIFT) ** 2;
  for (const { seen, bead, weight } of matches) {
    total += weight;
    for (let i = 0; i < 3; i++) sums[i] += weight * (seen.colour[i] - shownIn(i, cast, bead, seen));
  }
  const most = MAX_SHIFT / Math.max(MAX_SHIFT, Math.hypot(...sums) / total);
  return [(most * sums[0]) / total, (most * sums[1]) / total, (most * sums[2]) / total];
}

/** How probable each of the chart's beads is by print, colour and frequency, as a logarithm. */
function weigh({ letters, numbers, seen }: Party, { beads, cast, spread }: Chart): Float64Array {
  const scores = new Float64Array(beads.length);
  for (const [i, { letter, number, colour, shift, share }] of beads.entries()) {
    const apart = (distanceFrom(cast, colour, seen, shift) / spread) ** 2 / 2;
    const objection = (MAX_OBJECTION * apart) / (MAX_OBJECTION + apart);
    scores[i] = letters[letter] + numbers[number] + Math.log(share) - objection;
  }
  return scores;
}

function chancesOf(party: Party, chart: Chart): Float64Array {
  const chances = weigh(party, chart);
  const top = chances[bestClass(chances, 0, chances.length)];
  let total = 0;
  for (const [i, score] of chances.entries()) {
    chances[i] = Math.exp(score - top);
    total += chances[i];
  }
  return chances.map((chance) => chance / total);
}

/** The median distance between colours seen and expected, as the spread of one channel; null without any. */
function spreadOf(matches: readonly Match[], cast: Cast): number | null {
  const distances = matches.map(({ seen, bead, weight }) => ({
    apart: distanceFrom(cast, bead, seen),
    weight,
  }));
  return distances.length ? quantileOf(distances, 0.5) / 1.54 : null;
}

/** The distance that so large a share of some lies within, by their weight. */
function quantileOf(distances: { apart: number; weight: number }[], share: number): number {
  const sorted = distances.sort((one, other) => one.apart - other.apart);
  let rest = share * sorted.reduce((sum, { weight }) => sum + weight, 0);
  const place = sorted.findIndex(({ weight }) => {
    rest -= weight;
    return rest <= 0;
  });
  return sorted.at(place)?.apart ?? 0;
}

/** The bead that all together make most probable, and by how much it beats the next best. */
function elect(party: Party, chart: Chart) {
  const scores = weigh(party, chart);
  const best = bestClass(scores, 0, scores.length);
  const next = scores.reduce((most, score, i) => (i === best ? most : Math.max(most, score)), -Infinity);
  return { ...chart.beads[best], score: scores[best], lead: Math.min(SURE_LEAD, scores[best] - next) };
}

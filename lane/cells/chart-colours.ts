import type { Rgb } from '../colour/lab.ts';
import {
  type Cast,
  COLOURED_CASTS,
  distanceFrom,
  fitCast,
  type Match,
  NO_SHIFT,
  type Seen,
  shownIn,
  strainOf,
  UNCHANGED_CAST,
} from './colour-cast.ts';
import { ANY_BEAD, type PossibleBead } from './key-beads.ts';
import { bestClass } from './model.ts';

/** The model is often surer of what it misreads than colours are of it. */
const PRINT = 0.8;
/** Colour alone never weighs more than this against print. */
const MAX_OBJECTION = 8;
/** Small print on a photograph is misread alike in all cells of a bead: where a key shows their colours, it may hardly count. */
const HARDLY_READABLE = 0.2;
/** How far colours may lie from what is expected, in levels: at first, and at least. */
const FIRST_SPREAD = 60;
const MIN_SPREAD = 7;
/** The same at first where no camera came between, or the chart's key was seen in the same light. */
const DRAWN_SPREAD = 20;
const MAX_SHIFT = 12;
const ROUNDS = 8;
/** Beads that fewer cells seem to hold aren't on the chart. */
const RARE = 0.1;
const LIKELY = 0.05;
/** Printed quantities count from this round on: before, too little is known to tell those that were misread … */
const COUNTED_FROM = 1;
/** … by being off by more, as where a digit is missing. */
const MISREAD = 6;
/** They make a bead at most so much likelier or less likely than its share does. */
const MOST_COUNTED = 10;
/** Where a key's quantities account for most cells, and for so many more when colours tell them, print was misread. */
const MOST = 0.5;
const MORE = 0.1;
/** So much better, as a logarithm for each cell, a chart's cells fit beads that its key doesn't name if that was read in part. */
const MISSED = 2;

/** Cells that look alike. */
export interface Party {
  size: number;
  /** How probable each letter and number is, as a logarithm. */
  letters: Float32Array;
  numbers: Float32Array;
  seen: Seen;
}

interface Bead extends PossibleBead {
  /** By how much the chart shows it in another colour than the others let expect. */
  shift: Rgb;
  /** The share of the chart's cells that seem to hold it. */
  share: number;
}

/** What the chart's cells tell together: which beads there are, and what the picture made of their colours. */
export interface Chart {
  beads: readonly Bead[];
  cast: Cast;
  spread: number;
  /** How much print counts against colours; 1 where it can be read. */
  print: number;
}

/** What learning a chart's colours begins with. */
type Start = Omit<Chart, 'beads'>;

/** What is known of a chart before its cells are looked at. */
export interface Expected {
  beads: readonly PossibleBead[];
  /** What may have become of its colours. */
  casts: readonly Cast[];
  /** How far they may lie from that, in levels. */
  spread?: number;
  /** The first cast is what the chart's own key shows. */
  isKeySeen?: true;
}

/** Learns which beads the parties hold and how those look, by the expected cast that is the most probable one. */
export function learnChart(parties: readonly Party[], expected: Expected): Chart {
  const likeliest = expected.isKeySeen ? learnWithKey(parties, expected) : tryCasts(parties, expected).chart;
  const { beads, ...chart } = likeliest;
  // What was expected of a bead has gone into its share.
  return { ...chart, beads: beads.map((bead) => ({ ...bead, chance: 0 })) };
}

function tryCasts(parties: readonly Party[], { beads, casts, spread = FIRST_SPREAD }: Expected) {
  const charts = casts.map((cast) => learnColours(parties, beads, { cast, spread, print: 1 }));
  if (charts.length === 1) return { chart: charts[0], fit: 0 };
  const fits = charts.map((chart, i) => fitOf(chart, parties, casts[i]));
  const fit = Math.max(...fits);
  return { chart: charts[fits.indexOf(fit)], fit };
}

/** What the cells tell of their beads when they know the key, or without it where too much of it was missed. */
function learnWithKey(parties: readonly Party[], expected: Expected): Chart {
  const { chart, fit } = tryCasts(parties, expected);
  const byKey = learnByKey(parties, expected, chart);
  if (byKey) return byKey;
  const unaided = tryCasts(parties, { beads: ANY_BEAD, casts: COLOURED_CASTS });
  return unaided.fit - fit > MISSED * sizeOf(parties) ? unaided.chart : chart;
}

/** The chart that a key's colours tell nearly by themselves, if that comes much nearer to the printed quantities. */
function learnByKey(parties: readonly Party[], { beads, casts }: Expected, byPrint: Chart): Chart | null {
  const total = sizeOf(parties);
  const enough = Math.max(MOST * total, countedCells(byPrint, parties) + MORE * total);
  if (enough >= total) return null;
  const start = { cast: casts[0], spread: DRAWN_SPREAD, print: HARDLY_READABLE };
  const chart = learnColours(parties, beads, start);
  return countedCells(chart, parties) > enough ? chart : null;
}

const sizeOf = (parties: readonly Party[]): number => parties.reduce((sum, { size }) => sum + size, 0);

/** What the cells of a saved picture tell, if they have the palette's colours; null if they don't. */
export function learnDrawnChart(parties: readonly Party[], beads: readonly PossibleBead[]): Chart | null {
  const chart = learnColours(parties, beads, { cast: UNCHANGED_CAST, spread: DRAWN_SPREAD, print: 1 });
  return chart.spread <= MIN_SPREAD ? chart : null;
}

/** How probable a chart is, and what was seen of its cells on it, as a logarithm. */
function fitOf(chart: Chart, parties: readonly Party[], expected: Cast): number {
  const { cast, spread } = chart;
  // Few colours fit any beads, if what becomes of colours may be as strange as one likes.
  const strain = strainOf(cast, expected) / (2 * spread ** 2);
  return parties.reduce((sum, party) => {
    const scores = weigh(party, chart, PRINT);
    const top = scores[bestClass(scores, 0, scores.length)];
    const all = scores.reduce((total, score) => total + Math.exp(score - top), 0);
    return sum + party.size * (top + Math.log(all) - 3 * Math.log(spread) - strain);
  }, 0);
}

/** How many of the cells the printed quantities account for. */
function countedCells(chart: Chart, parties: readonly Party[]): number {
  const counts = chart.beads.map(() => 0);
  for (const party of parties) {
    const scores = weigh(party, chart);
    counts[bestClass(scores, 0, scores.length)] += party.size;
  }
  return chart.beads.reduce((sum, { quantity }, i) => sum + Math.min(counts[i], quantity ?? 0), 0);
}

/** Learns by turns which beads the parties hold and how those look, beginning with what is printed on them. */
function learnColours(parties: readonly Party[], possible: readonly PossibleBead[], start: Start): Chart {
  const total = sizeOf(parties);
  const unknown = possible.map((bead) => ({ ...bead, shift: NO_SHIFT, share: 1 / possible.length }));
  let chart: Chart = { ...start, beads: unknown };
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
    if (round >= COUNTED_FROM) {
      for (const [i, bead] of beads.entries()) bead.share = countedShare(bead, chart.beads[i].share, total);
    }
    const matches = matchesOf.flat();
    const cast = fitCast(matches, chart.cast, chart.spread, start.cast);
    const spread = Math.max(MIN_SPREAD, Math.min(chart.spread, spreadOf(matches, cast) ?? chart.spread));
    for (const [i, bead] of beads.entries()) bead.shift = shiftOf(matchesOf[i], cast, spread);
    const common = beads.filter(({ share }) => share * total > RARE);
    // A cell or two that could hold anything leave none.
    chart = { ...chart, beads: common.length ? common : beads, cast, spread };
  }
  return chart;
}

/** The share that lets a bead come nearer to its printed quantity than the last one did. */
function countedShare({ quantity, share }: Bead, last: number, total: number): number {
  if (quantity === null) return share;
  const printed = quantity / total;
  const missing = printed / share;
  if (missing > MISREAD || missing < 1 / MISREAD) return share;
  return Math.max(printed / MOST_COUNTED, Math.min(printed * MOST_COUNTED, last * missing));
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
export function weigh(
  { letters, numbers, seen }: Party,
  { beads, cast, spread, print: usual }: Chart,
  print = usual,
): Float64Array {
  const scores = new Float64Array(beads.length);
  for (const [i, { letter, number, colour, shift, share, chance }] of beads.entries()) {
    const apart = (distanceFrom(cast, colour, seen, shift) / spread) ** 2 / 2;
    const objection = (MAX_OBJECTION * apart) / (MAX_OBJECTION + apart);
    scores[i] = print * (letters[letter] + numbers[number]) + Math.log(share) + chance - objection;
  }
  return scores;
}

function chancesOf(party: Party, chart: Chart): Float64Array {
  const chances = weigh(party, chart, PRINT * chart.print);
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
export function quantileOf(distances: { apart: number; weight: number }[], share: number): number {
  const sorted = distances.sort((one, other) => one.apart - other.apart);
  let rest = share * sorted.reduce((sum, { weight }) => sum + weight, 0);
  const place = sorted.findIndex(({ weight }) => {
    rest -= weight;
    return rest <= 0;
  });
  return sorted.at(place)?.apart ?? 0;
}

import { codeKey } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { CellPatch } from '../image/types.ts';
import { type Bucket, bucketsOf, nearestBucket } from './buckets.ts';
import type { CellRead } from './cell-codes.ts';
import { readMargin } from './logits.ts';
import { CELL, middleColour } from './patch.ts';

const PAPER: Rgb = [245, 245, 245];
/** So many cells without ink tell a chart's own paper. */
const ENOUGH_PAPER = 20;
/** Codes with so many cells are surely the chart's, and their mean colour is the bead's. */
const MANY = 60;
const SOME = 30;
/** Cells of one bead lie no further from its mean colour. */
const SAME_BEAD = 15;
/** What is meant to be another colour lies further off by so much. */
const OTHER = 10;

const inFirstRowOrColumn = (i: number, cols: number): boolean => i < cols || i % cols === 0;

/** Gives light beads that the model took for paper their code back, where many beads of that code look the same. */
export function rescueBlanks({ setting }: EngineContext, read: CellRead): void {
  const { cols, medians, codes, blanked } = read;
  if (!blanked.length || !cols) return;
  const buckets = bucketsOf(codes, medians);
  const paper = paperColour(read);
  for (const { i, p, code } of blanked) {
    const bucket = buckets.get(codeKey(code));
    if (p >= setting('BLANK_RESCUE_P') || !bucket || bucket.cells.length < MANY) continue;
    if (inFirstRowOrColumn(i, cols)) continue;
    const isOnPaper = colourDistance(medians[i], paper) < OTHER;
    if (colourDistance(medians[i], bucket.colour) > SAME_BEAD || isOnPaper) continue;
    codes[i] = code;
  }
}

/** The colour of the cells without any ink, when there are enough of them to tell. */
function paperColour({ medians, readList }: CellRead): Rgb {
  const read = new Set(readList);
  const empty = medians.filter((_, i) => !read.has(i));
  return empty.length >= ENOUGH_PAPER ? middleColour(empty) : PAPER;
}

/** A code with so many more cells is the home of a smaller one whose mean colour it has. */
const HOME = { cells: 100, times: 3, apart: 12 };

/** Moves beads of scattered misreadings to the large code whose colour they have. */
export function recodeByColour({ codes, medians }: CellRead): void {
  const buckets = bucketsOf(codes, medians);
  for (const small of buckets.values()) {
    const size = small.cells.length;
    if (size >= MANY) continue;
    const isHome = ({ cells }: Bucket) => cells.length >= Math.max(HOME.cells, HOME.times * size);
    const { nearest, apart } = nearestBucket(buckets, small.colour, isHome);
    if (nearest && apart <= HOME.apart) for (const i of small.cells) codes[i] = nearest.code;
  }

  const merged = bucketsOf(codes, medians);
  for (const own of merged.values()) {
    for (const i of own.cells) {
      const isOther = (bucket: Bucket) => bucket !== own && bucket.cells.length >= SOME;
      const { nearest, apart } = nearestBucket(merged, medians[i], isOther);
      if (nearest && apart <= SAME_BEAD && colourDistance(medians[i], own.colour) - apart >= OTHER)
        codes[i] = nearest.code;
    }
  }
}

/** Misreadings of one ground colour have so few cells each, and differ by so little. */
const NOISE = { cells: 10, apart: 8, strays: 10 };
/** A bead of about that colour shows that it is no ground. */
const ABOUT = 20;
const MAYBE_EMPTY = 0.05;

/** Empties cells of the background that were read as a handful of different codes of one colour. */
export function purgeNoise({ codes, medians, cols, logits }: CellRead): void {
  const buckets = [...bucketsOf(codes, medians).values()];
  const families: { centre: Rgb; members: Bucket[] }[] = [];
  for (const bucket of buckets) {
    if (bucket.cells.length > NOISE.cells) continue;
    const family = families.find(({ centre }) => colourDistance(centre, bucket.colour) <= NOISE.apart);
    if (family) family.members.push(bucket);
    else families.push({ centre: bucket.colour, members: [bucket] });
  }
  const isBead = (centre: Rgb) =>
    buckets.some(({ cells, colour }) => cells.length >= MANY && colourDistance(colour, centre) < ABOUT);

  for (const { centre, members } of families) {
    if (members.length < 2 || isBead(centre)) continue;
    for (const i of members.flatMap(({ cells }) => cells)) {
      if (colourDistance(medians[i], centre) > NOISE.strays) continue;
      const atEdge = cols !== undefined && inFirstRowOrColumn(i, cols);
      if (atEdge || !logits || logits.emptiness[i] >= MAYBE_EMPTY) codes[i] = null;
    }
  }
}

/** A code that leads the next best by less was read with some doubt. */
const DOUBT = 2;

/**
 * Empties cells of the outermost ring whose colour isn't that of their code: a ruler's numbers read as beads. Only
 * doubtful ones: uneven light changes the colour of real beads at the edges of a photograph as much. Answers how many.
 */
export function purgeEdges({ setting }: EngineContext, read: CellRead): number {
  const { cells, codes, cols, logits } = read;
  if (!cols) return 0;
  let cleared = 0;
  const cores = cells.map(coreColour);
  const buckets = bucketsOf(codes, cores);
  const lastRow = cells.length - cols;
  for (const [i, code] of codes.entries()) {
    const inner = !inFirstRowOrColumn(i, cols) && i < lastRow && (i + 1) % cols !== 0;
    const bucket = code === null || inner ? undefined : buckets.get(codeKey(code));
    if (!bucket || bucket.cells.length < SOME) continue;
    if (logits && readMargin(logits, i) >= DOUBT) continue;
    if (colourDistance(cores[i], bucket.colour) < setting('EDGE_PURGE_DE')) continue;
    codes[i] = null;
    cleared++;
  }
  return cleared;
}

/** The mean of a cell's innermost 8 × 8 pixels. */
function coreColour(cell: CellPatch): Rgb {
  const sums = [0, 0, 0];
  for (let y = 12; y < 20; y++) {
    for (let x = 12; x < 20; x++) {
      const i = (y * CELL + x) * 3;
      for (let channel = 0; channel < 3; channel++) sums[channel] += cell[i + channel];
    }
  }
  return [sums[0] / 64, sums[1] / 64, sums[2] / 64];
}

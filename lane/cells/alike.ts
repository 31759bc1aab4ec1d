import type { Rgb } from '../colour/lab.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { CellPatch } from '../image/types.ts';
import { readProbability } from './logits.ts';
import { blankProbability, type CellScores, copyScores, createScores, scoreCells } from './model.ts';
import { CELL, cellMedian } from './patch.ts';

/** A cell is compared in so many squares along each side: noise and shifts by half a pixel hardly show in their means. */
const SQUARES = 8;
const SIDE = CELL / SQUARES;
/** Cells of one bead and code differ by no more, the sum of their colours' channels and the share of their contrast. */
const SAME_COLOUR = 8;
const SAME_PRINT = 0.1;
/** On white paper even a G16 and a G18 have one colour. */
const WHITE = 240;
const SAME_ON_WHITE = 0.08;
/** From there on a reading also holds for cells that look the same. */
const SURE = 0.95;
/** Cells looked at before it can be told whether many are alike. */
const FIRST_LOOKS = 500;
/** In the time in which the model sees one cell, two can be compared so many times. */
const QUICKER = 20_000;

interface Look {
  at: number;
  colour: Rgb;
  squares: Float32Array;
  /** By how much its squares may differ from those of another cell with the same print. */
  tolerance: number;
}

function lookOf(cell: CellPatch, colour: Rgb, at: number): Look {
  const squares = new Float32Array(SQUARES * SQUARES);
  for (let y = 0, i = 0; y < CELL; y++) {
    const row = Math.floor(y / SIDE) * SQUARES;
    for (let square = row; square < row + SQUARES; square++) {
      let sum = 0;
      for (const end = i + 3 * SIDE; i < end; i += 3) sum += cell[i] + 2 * cell[i + 1] + cell[i + 2];
      squares[square] += sum / (4 * SIDE ** 2);
    }
  }
  let [darkest, brightest] = [squares[0], squares[0]];
  for (let i = 1; i < squares.length; i++) {
    if (squares[i] < darkest) darkest = squares[i];
    else if (squares[i] > brightest) brightest = squares[i];
  }
  const same = Math.min(...colour) >= WHITE ? SAME_ON_WHITE : SAME_PRINT;
  return { at, colour, squares, tolerance: same * (brightest - darkest) };
}

/** A large chart's cells are compared millions of times. */
function isAlike(a: Look, b: Look): boolean {
  const [one, other] = [a.colour, b.colour];
  const apart = Math.abs(one[0] - other[0]) + Math.abs(one[1] - other[1]) + Math.abs(one[2] - other[2]);
  if (apart > SAME_COLOUR) return false;
  const most = Math.min(a.tolerance, b.tolerance);
  for (let i = 0; i < a.squares.length; i++) {
    if (Math.abs(a.squares[i] - b.squares[i]) > most) return false;
  }
  return true;
}

/**
 * For each cell the first one that shows the same print on the same colour. A picture saved with loss has no two cells that
 * are equal to the pixel, but only as many kinds of them as the chart has beads. In a photograph's noise hardly two may look
 * the same: the search ends where it takes longer than it saves.
 */
export function firstsAlike(cells: readonly CellPatch[], colours: readonly Rgb[]): number[] {
  const firsts: Look[] = [];
  let isWorthwhile = true;
  return cells.map((cell, at) => {
    isWorthwhile &&= at < FIRST_LOOKS || firsts.length < QUICKER * (1 - firsts.length / at);
    if (!isWorthwhile) return at;
    const look = lookOf(cell, colours[at], at);
    const first = firsts.find((other) => isAlike(look, other));
    if (!first) firsts.push(look);
    return first?.at ?? at;
  });
}

/** What the model says of each cell. Of those that look alike it sees one, unless it isn't sure of that. */
export async function scoreAlike(
  model: ModelSession,
  cells: readonly CellPatch[],
  colours: readonly Rgb[] = cells.map(cellMedian),
  atOnce = Number.POSITIVE_INFINITY,
  progress?: (seen: number) => void,
): Promise<CellScores> {
  const firsts = firstsAlike(cells, colours);
  let scores = createScores(cells.length, true);
  let seen = 0;
  const look = async (wanted: readonly number[]) => {
    for (let start = 0; start < wanted.length; start += atOnce) {
      progress?.(seen);
      const part = wanted.slice(start, start + atOnce);
      const read = await scoreCells(
        model,
        part.map((i) => cells[i]),
        CELL,
      );
      if (!read.blank) scores = { ...scores, blank: null };
      for (const [entry, i] of part.entries()) copyScores(read, entry, scores, i);
      seen += part.length;
    }
  };
  await look([...new Set(firsts)]);
  const others = firsts.flatMap((first, i) =>
    first === i ? [] : [{ i, first, isKnown: isSure(scores, first) }],
  );
  for (const { i, first, isKnown } of others) if (isKnown) copyScores(scores, first, scores, i);
  await look(others.flatMap(({ i, isKnown }) => (isKnown ? [] : [i])));
  return scores;
}

function isSure(scores: CellScores, cell: number): boolean {
  const blank = blankProbability(scores, cell) ?? 0;
  if (blank >= 0.5) return blank >= SURE;
  return Math.min(readProbability(scores, cell), 1 - blank) >= SURE;
}

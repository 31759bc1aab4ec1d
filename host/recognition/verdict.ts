import type { CellCodes } from '../../lane/cells/cell-codes.ts';
import { isBlank, isPlain } from '../../lane/cells/crop.ts';
import { readMargin } from '../../lane/cells/logits.ts';
import { haveOwnColours } from '../../lane/cells/own-colours.ts';
import { cellMedian, markIn, middleColour } from '../../lane/cells/patch.ts';
import { codeKey } from '../../lane/colour/codes.ts';
import { colourDistance } from '../../lane/colour/lab.ts';
import { MARD } from '../../lane/colour/mard.ts';
import type { LegendOnlyResult } from '../../lane/driver/legend-only.ts';
import type { RecognitionRun } from '../../lane/driver/state.ts';
import type { CellPatch } from '../../lane/image/types.ts';
import { median, quantile } from '../../lane/math/numeric.ts';
import type { RecognitionResult } from '../../lane/result.ts';
import { type Review, reviewOf } from './review.ts';

/** What the recognition function adds to the engine's answer. */
interface Verdict extends Review {
  /** Cells with something printed in them that no code was read from, by index. */
  unread: number[];
  unreadN: number;
  /** The chart may have other columns or rows than were found. */
  sizeDoubted: boolean;
}

/** `reason` is shown to people where the page has no text of its own for it. */
interface Failure {
  ok: false;
  reason: string;
  message?: string;
}

export type Answer = (Failure | RecognitionResult | (RecognitionResult & Verdict) | LegendOnlyResult) & {
  ver: string;
};

const VERSION = '1';
/** A code that leads the next best by less is a guess. */
const MIN_MARGIN = 0.5;
/** A cell that the model finds as surely empty holds no bead, whatever is drawn there … */
const SURELY_EMPTY = 0.9;
/** … unless its colour is this far from that of the others: then the print was too askew or blurred to be seen. */
const OTHER_COLOUR = 80;
/** Print differs from a cell's colour by more, also where it is pale; a bold line may run along the cell's edge. */
const FAINT = 24;
/** One bead's cells on a photograph differ by less, mostly. */
const SAME_COLOUR = 40;
/** A photograph of something else has cells that look like a code now and then, but hardly any. */
const MIN_READ = 0.02;
/** Nor do they look much like one: half of a chart's codes lead by 4 at least, also on photographs that show them badly. */
const MIN_TYPICAL_MARGIN = 2.5;
/** Smaller cells, in pixels, have no room for a code: whatever was read there is none. */
const SMALLEST_CELL = 6;
/** Holes, crosses and other marks can read as codes, but seldom as ones that beads have. */
const MIN_KNOWN = 0.5;

export const failure = (reason: string, error?: unknown): Answer => ({
  ok: false,
  reason,
  ...(error instanceof Error && { message: error.message }),
  ver: VERSION,
});

export const stamped = (legend: LegendOnlyResult): Answer => ({ ...legend, ver: VERSION });

/** Tells a reading that can be trusted from one that can't: a guessed grid is worse than none. */
export function judge({ answer, run }: { answer: RecognitionResult; run: RecognitionRun }): Answer {
  // A list of colours has no grid that could be read badly.
  if (!answer.ok || answer.route === 'strip') return { ...answer, ver: VERSION };
  const grid = answer.grid.map((code, i) => (isGuess(run, i) || isCutOff(run, i) ? null : code));
  const unread = unreadCells(run, grid);
  const codes = grid.filter((code) => code !== null);
  const read = codes.length;
  const total = answer.cols * answer.rows;
  const isCode = codes.filter((code) => MARD.has(codeKey(code))).length >= MIN_KNOWN * read;
  if (
    Math.min(answer.pitchX, answer.pitchY) < SMALLEST_CELL ||
    !isCode ||
    !isClearlyRead(run, grid) ||
    !haveOwnColours(grid, run.grid.colours) ||
    (read < MIN_READ * total && read <= unread.length + uncodedBeads(run, grid))
  )
    return failure('没有找到印有色号的格子');

  const { cols, rows } = answer;
  return {
    ...answer,
    lowConfidence: answer.lowConfidence || run.grid.isSizeDoubted,
    grid,
    filled: read,
    unread,
    unreadN: unread.length,
    sizeDoubted: run.grid.isSizeDoubted,
    ...reviewOf({ cols, rows, filled: read, unreadN: unread.length }),
    ver: VERSION,
  };
}

const isClearlyRead = ({ grid: { logits } }: RecognitionRun, codes: CellCodes): boolean => {
  const margins = codes.flatMap((code, i) => (code && logits ? [readMargin(logits, i)] : []));
  return !margins.length || median(margins) >= MIN_TYPICAL_MARGIN;
};

const isGuess = ({ grid: { logits } }: RecognitionRun, cell: number): boolean =>
  logits !== null && readMargin(logits, cell) < MIN_MARGIN;

/** Whether a cell of a photographed chart lies beyond the photo's edge: nobody can know what is in it. */
function isCutOff({ grid: { loc }, picture: { taken } }: RecognitionRun, cell: number): boolean {
  if (!taken) return false;
  const [column, row] = [cell % loc.cols, Math.floor(cell / loc.cols)];
  const [x, y] = taken.at(loc.originX + (column + 0.5) * loc.pitchX, loc.originY + (row + 0.5) * loc.pitchY);
  return x < 0 || y < 0 || x > taken.w || y > taken.h;
}

function unreadCells(run: RecognitionRun, grid: CellCodes): number[] {
  const { cells, logits } = run.grid;
  const empty = [...grid.keys()].filter((i) => !grid[i]);
  const colours = new Map(empty.map((i) => [i, cellMedian(cells[i])]));
  const ground = middleColour([...colours.values()]);
  const onGround = empty.filter((i) => colourDistance(colours.get(i) ?? ground, ground) < OTHER_COLOUR);
  // Where codes stand in the middle of their cells, those with nothing there have none.
  const areInMiddle = !run.picture.taken && !run.grid.loc.codeDrift;
  const isBare = (i: number) =>
    (logits?.emptiness[i] ?? 0) >= SURELY_EMPTY || (areInMiddle && markIn(cells[i]) < FAINT);
  const bare = new Set(onGround.filter(isBare));
  if (run.picture.taken) {
    // What shows where nothing is printed: a screen's own dots, or a camera's noise.
    const grain = [...bare].map((i) => markIn(cells[i]));
    // Where more beads than empty cells have the ground's colour, it is that of beads whose print was lost in parts.
    const isOnGround = (i: number) => grid[i] && colourDistance(run.grid.colours[i], ground) < SAME_COLOUR;
    if (grain.length >= ENOUGH && median(grain) >= median(someRead(run, grid).map(markIn))) {
      // What shows as much as cells with a code holds one, too, in print that the model never saw or too small for it.
      bare.clear();
    } else if ([...grid.keys()].filter(isOnGround).length <= onGround.length) {
      const strongest = grain.length < ENOUGH ? 0 : quantile(grain, NEARLY_ALL);
      for (const i of onGround) if (markIn(cells[i]) <= strongest) bare.add(i);
    }
  }
  const holdsNothing = (i: number, colour = cellMedian(cells[i])) =>
    bare.has(i) || isBlank(cells[i], colour) || isPlain(cells[i], colour);
  return empty.filter((i) => isCutOff(run, i) || !holdsNothing(i, colours.get(i)));
}

/** Cells in a colour of their own and without a code: a picture of plain squares is full of them. */
function uncodedBeads({ grid: { colours } }: RecognitionRun, grid: CellCodes): number {
  const bare = colours.filter((_, i) => !grid[i]);
  const ground = middleColour(bare);
  return bare.filter((colour) => colourDistance(colour, ground) >= OTHER_COLOUR).length;
}

/** Fewer empty cells don't tell what all of them show. */
const ENOUGH = 12;
const NEARLY_ALL = 0.95;
/** More printed cells tell no better how strong their print is. */
const SOME = 200;

function someRead({ grid: { cells } }: RecognitionRun, grid: CellCodes): CellPatch[] {
  const read = cells.filter((_, i) => grid[i]);
  return read.filter((_, i) => i % Math.ceil(read.length / SOME) === 0);
}

import type { CellCodes } from '../../lane/cells/cell-codes.ts';
import { readMargin } from '../../lane/cells/logits.ts';
import { haveOwnColours } from '../../lane/cells/own-colours.ts';
import { codeKey } from '../../lane/colour/codes.ts';
import { MARD } from '../../lane/colour/mard.ts';
import type { LegendOnlyResult } from '../../lane/driver/legend-only.ts';
import type { RecognitionRun } from '../../lane/driver/state.ts';
import { median } from '../../lane/math/numeric.ts';
import type { RecognitionResult } from '../../lane/result.ts';
import { type Review, reviewOf } from './review.ts';
import { isCutOff, uncodedBeads, unreadCells } from './uncoded.ts';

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

import { blankProbability, type CellScores, scoreInBatches } from '../cells/model.ts';
import { CELL, CELL_PIXELS } from '../cells/patch.ts';
import { gateDistance } from '../colour/gate-distance.ts';
import { nearestTwo } from '../colour/mard.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { CellPatch } from '../image/types.ts';
import { groupBy, tally } from '../math/group.ts';
import { median } from '../math/numeric.ts';
import type { Balance } from './balance.ts';
import { jointScore, modelCodes } from './print-scores.ts';

const SURELY_BEAD = 0.02;
const MOST_CELLS = 2048;
const BATCH = 512;
const MIN_LEAD = 1.5;
const MAX_BLANK = 0.45;

const PAPER = 244;
const INKED_ROWS = 4;

/** Reads empty cells with traces of print once more, and fills in declared codes that lack cells, the surest first. */
export async function readMissed(
  model: ModelSession,
  { codes, cells, logits, declared, lacks, put }: Balance,
): Promise<Record<string, number>> {
  const fills: Record<string, number> = {};
  const candidates = modelCodes(declared.keys());
  if (!candidates.some(({ code }) => lacks(code) > 0)) return fills;
  const missed = [...codes.keys()]
    .filter(
      (i) => codes[i] === null && cells[i] && (logits?.emptiness[i] ?? 0) <= SURELY_BEAD && hasInk(cells[i]),
    )
    .slice(0, MOST_CELLS);

  const reads: { cell: number; code: string; lead: number }[] = [];
  for await (const [cell, scores, j] of scoreInBatches(model, missed, (i) => cells[i], BATCH)) {
    if ((blankProbability(scores, j) ?? 0) < MAX_BLANK) reads.push({ cell, ...bestTwo(scores, j) });
  }

  function bestTwo(scores: CellScores, at: number): { code: string; lead: number } {
    const ranked = candidates
      .map((code) => ({ code, score: jointScore(scores, at, code) }))
      .sort((a, b) => b.score - a.score);
    return {
      code: ranked[0].code.code,
      lead: ranked[0].score - (ranked[1]?.score ?? Number.NEGATIVE_INFINITY),
    };
  }

  for (const { cell, code, lead } of reads.sort((a, b) => b.lead - a.lead)) {
    if (lead < MIN_LEAD || lacks(code) <= 0) continue;
    put(cell, code);
    tally(fills, code);
  }
  return fills;
}

/** How far a bead's colour strays on a photograph; and its misread cells may be so many more than it lacks. */
const SAME_COLOUR = 13;
const SURPLUS = 1.2;

/**
 * Fills empty cells by their colour alone, where about as many have a code's colour as its printed quantity lacks: beads whose
 * print was cut off or washed out. Paper would be many more cells, or fewer.
 */
export function fillByColour({
  codes,
  colours,
  anchors,
  printed,
  lacks,
  put,
}: Balance): Record<string, number> {
  const fills: Record<string, number> = {};
  if (![...printed].some((code) => lacks(code) > 0)) return fills;
  const alike = groupBy(codes.keys(), (i) => {
    const nearest =
      codes[i] === null ? nearestTwo(anchors, (anchor) => gateDistance(anchor, colours[i])) : null;
    return nearest && nearest.distance <= SAME_COLOUR ? nearest.code : null;
  });
  for (const [code, cells] of alike) {
    if (!printed.has(code) || cells.length > SURPLUS * lacks(code)) continue;
    const missed = cells.slice(0, lacks(code));
    for (const i of missed) put(i, code);
    fills[code] = missed.length;
  }
  return fills;
}

/** Whether a few rows of a cell stray from its ground, and it isn't white paper. */
function hasInk(cell: CellPatch): boolean {
  const ground = median(Array.from({ length: CELL_PIXELS }, (_, i) => cell[3 * i]));
  if (ground > PAPER) return false;
  let inked = 0;
  for (let row = 0; row < cell.length; row += CELL * 3) {
    let strays = 0;
    for (let i = row; i < row + CELL * 3; i++) strays += Math.abs(cell[i] - ground);
    if (strays / 3 > 0.5 * ground + 60) inked++;
  }
  return inked >= INKED_ROWS;
}

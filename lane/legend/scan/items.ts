import { classesOf, scoreCells } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { CellPatch } from '../../image/types.ts';
import type { Candidate } from './state.ts';

/** What was read of one candidate. Later steps correct it in place. */
export interface LegendItem {
  readonly block: Candidate;
  /** Normal form: "H2". */
  code: string;
  /** As printed; null for a block without digits. */
  quantity: number | null;
  /** The same digits as the grid's own reader sees them. */
  secondQuantity: number | null;
  colour: Rgb;
  /** A quantity in brackets, read on its own. */
  bracketed?: { quantity: number; sure: number; rescued: boolean };
  /** What most of five shifted crops read. */
  vote?: { code: string; votes: number; gap: number; conf: boolean };
  /** The vote gave the code. */
  isVoted?: true;
  /** One code was read on blocks of many colours, and the vote told them apart. */
  isPromoted?: true;
  /** A closer look found the same code again. */
  confirmed?: string;
  isJunk?: true;
  /** The code before counts and colours moved it. */
  movedFrom?: string;
  /** The code came from the block's colour alone. */
  isByColour?: true;
  /** The grid's count stands in for the quantity. */
  isCounted?: true;
}

/** Numbers of one digit a cell, one number for each list of cells; null for an empty list. */
export async function readNumbers(
  model: ModelSession,
  numbers: readonly (readonly CellPatch[])[],
): Promise<(number | null)[]> {
  const cells = numbers.flat();
  if (!cells.length) return numbers.map(() => null);
  const scores = await scoreCells(model, cells, CELL);
  let at = 0;
  return numbers.map((digits) => {
    // The models know numbers up to 99, and a lone digit may look like the end of one.
    const text = digits.map(() => classesOf(scores, at++).number % 10).join('');
    return text ? Number(text) : null;
  });
}

/** How far a quantity may lie from the grid's count and still be the same. */
export const countTolerance = (count: number): number => Math.max(2, Math.ceil(0.05 * count));

/**
 * Of two readings of a quantity the one that the grid's count bears out. Where they differ in a single digit, that
 * digit may be the count's.
 */
export function settleQuantity(ctx: EngineContext, first: number, second: number, count: number): number {
  const off = Math.abs(first - count);
  if (off <= countTolerance(count) || Math.abs(second - count) >= off) return first;
  const [a, b, c] = [first, second, count].map(String);
  const differing = [...a].flatMap((digit, i) => (digit === b[i] ? [] : i));
  if (ctx.setting('QANC_OFF') || a.length !== b.length || a.length !== c.length || differing.length !== 1) {
    return second;
  }
  const [place] = differing;
  const mended = Number(a.slice(0, place) + c[place] + a.slice(place + 1));
  return mended > 0 && Math.abs(mended - count) <= Math.ceil(0.3 * count) ? mended : second;
}

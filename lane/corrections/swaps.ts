import { gateDistance } from '../colour/gate-distance.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import { tally } from '../math/group.ts';
import { type Balance, cellsOf } from './balance.ts';
import { insists, jointScore, modelCode } from './print-scores.ts';
import { spreadOf } from './spread.ts';

const MAX_SWAPS = 2;
const SAME_COLOUR = 6;

/** The cells of a code, those first whose print speaks least against another one. */
function byDoubt({ codes, logits }: Balance, from: string, to: string): number[] {
  const [own, other] = [modelCode(from), modelCode(to)];
  if (!logits || !own || !other) return [];
  const lead = (i: number) => jointScore(logits, i, own) - jointScore(logits, i, other);
  return cellsOf(codes, from).sort((a, b) => lead(a) - lead(b));
}

const tooMany = ({ counts, declared, lacks }: Balance): string[] =>
  [...counts.keys()].filter((code) => declared.has(code) && lacks(code) < 0);

/** Moves a few cells that the model was least sure of from codes with too many to codes of the same letter. */
export function swapWithinLetters(balance: Balance, moves: Record<string, number>): void {
  const { declared, colours, anchors, lacks, put } = balance;
  const room = new Map<string, number>();
  for (const code of declared.keys()) {
    room.set(code[0], (room.get(code[0]) ?? 0) + Math.max(0, lacks(code)));
  }
  for (const from of tooMany(balance)) {
    for (const to of declared.keys()) {
      const free = room.get(to[0]) ?? 0;
      const most = Math.min(-lacks(from), lacks(to), free, MAX_SWAPS);
      if (to[0] !== from[0] || most <= 0) continue;
      const [own, other] = [anchors.get(from), anchors.get(to)];
      const looksRight = (i: number) =>
        !own ||
        !other ||
        gateDistance(own, other) < SAME_COLOUR ||
        gateDistance(colours[i], other) <= gateDistance(colours[i], own);
      const unsure = byDoubt(balance, from, to).filter(looksRight).slice(0, most);
      for (const i of unsure) {
        put(i, to);
        tally(moves, `${from}→${to}`);
      }
      room.set(to[0], free - unsure.length);
    }
  }
}

/** Fewer cells have a colour of their own by chance. */
const MIN_PART = 4;
const MIN_APART = 12;
const CLEAR_GAP = 0.4;

/**
 * Moves any number of cells from a code with too many to one that lacks them, when the cells whose print speaks for it
 * have a colour of their own: two beads read as one.
 */
export function movePartsByColour(ctx: EngineContext, balance: Balance, moves: Record<string, number>): void {
  const { declared, colours, logits, lacks, put } = balance;
  for (const from of tooMany(balance)) {
    for (const to of declared.keys()) {
      const most = Math.min(-lacks(from), lacks(to));
      if (most < MIN_PART) continue;
      const cells = byDoubt(balance, from, to);
      const part = cells.slice(0, most).filter((i) => !insists(ctx, logits, i, from, to));
      if (part.length < MIN_PART) continue;
      for (const i of ownColoured(part, cells.slice(part.length), colours)) {
        put(i, to);
        tally(moves, `${from}→${to}`);
      }
    }
  }
}

/** The cells of a part that don't have the others' colour; none when there is no gap, as under uneven light. */
function ownColoured(part: readonly number[], others: readonly number[], colours: readonly Rgb[]): number[] {
  if (!others.length) return [];
  const [from, to] = [spreadOf(part, colours).mean, spreadOf(others, colours).mean];
  const apart = colourDistance(from, to);
  if (apart < MIN_APART) return [];
  /** How far a cell's colour lies on the way from the part's to the others', 0 to 1. */
  const along = (i: number) =>
    colours[i].reduce((sum, channel, axis) => sum + (channel - from[axis]) * (to[axis] - from[axis]), 0) /
    apart ** 2;
  const quantile = (cells: readonly number[], share: number) =>
    cells.map(along).sort((a, b) => a - b)[Math.floor(share * (cells.length - 1))];
  const hasGap = quantile(others, 0.1) - quantile(part, 0.9) >= CLEAR_GAP;
  return hasGap ? part.filter((i) => along(i) < 0.5) : [];
}

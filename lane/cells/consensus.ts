import { codeKey } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { CellPatch } from '../image/types.ts';
import { countEach } from '../math/group.ts';
import { groupByColour } from './buckets.ts';
import type { CellCodes } from './cell-codes.ts';

export interface Consensus {
  /** Cells that got another code. */
  changed: number;
  /** Groups that had held more than one code. */
  merged: number;
  clusters: number;
  uniqBefore: number;
}

/**
 * The last rescue for a chart too coarse to read, whose cells broke up into a spray of codes: cells of one ground colour
 * take the code that most of them have. Answers null when the grid isn't that bad or nothing changed.
 */
export function agreeByColour(
  { setting }: EngineContext,
  codes: CellCodes,
  cells: readonly CellPatch[],
): Consensus | null {
  if (!setting('CONSENSUS')) return null;
  const keys = codes.map((code) => code && codeKey(code));
  const filled = [...keys.keys()].filter((i) => keys[i] !== null);
  const uniqBefore = new Set(filled.map((i) => keys[i])).size;
  const fragmented = uniqBefore >= setting('CONS_FRAG_RATIO') * filled.length;
  if (uniqBefore < setting('CONS_MIN_CODES') || !fragmented) return null;

  const grounds = cells.map(cellBg);
  const groups = groupByColour(filled, grounds, setting('CONS_DIST'));
  let changed = 0;
  let merged = 0;
  for (const { cells: members } of groups) {
    if (members.length < setting('CONS_MIN_N')) continue;
    const counts = countEach(members.map((i) => keys[i]));
    if (counts.size > 1) merged++;
    const winner = mostFrequent(counts);
    for (const i of members) {
      if (keys[i] === winner) continue;
      codes[i] = winner;
      changed++;
    }
  }
  return changed ? { changed, merged, clusters: groups.length, uniqBefore } : null;
}

/** The first key with the highest count. */
function mostFrequent(counts: ReadonlyMap<string, number>): string {
  let winner = '';
  let most = 0;
  for (const [key, count] of counts) if (count > most) [winner, most] = [key, count];
  return winner;
}

/** The colour of a cell's ground: the mean of its most frequent brightness. */
function cellBg(cell: CellPatch): Rgb {
  const bins = Array.from({ length: 16 }, () => ({ count: 0, sum: [0, 0, 0] }));
  for (let i = 0; i < cell.length; i += 3) {
    const bin = bins[Math.floor((cell[i] + cell[i + 1] + cell[i + 2]) / 48)];
    bin.count++;
    for (let channel = 0; channel < 3; channel++) bin.sum[channel] += cell[i + channel];
  }
  const { count, sum } = bins.reduce((best, bin) => (bin.count > best.count ? bin : best));
  return [sum[0] / count, sum[1] / count, sum[2] / count];
}

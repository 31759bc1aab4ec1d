import { codeKey } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { CellPatch } from '../image/types.ts';
import type { CellCodes } from './read.ts';

export interface Consensus {
  /** Cells that got another code. */
  changed: number;
  /** Groups that had held more than one code. */
  merged: number;
  clusters: number;
  uniqBefore: number;
}

interface Group {
  sum: [number, number, number];
  cells: number[];
  tally: Map<string, number>;
}

/**
 * The last rescue for a chart too coarse to read, whose cells broke up into a spray of codes: cells of one ground colour
 * take the code that most of them have. Answers null when the grid isn't that bad or nothing changed.
 */
export function colorConsensus(
  { setting }: EngineContext,
  codes: CellCodes,
  cells: readonly CellPatch[],
): Consensus | null {
  if (!setting('CONSENSUS')) return null;
  const filled = codes.flatMap((code, i) => (code === null ? [] : [{ i, key: codeKey(code) }]));
  const uniqBefore = new Set(filled.map(({ key }) => key)).size;
  const fragmented = uniqBefore >= setting('CONS_FRAG_RATIO') * filled.length;
  if (uniqBefore < setting('CONS_MIN_CODES') || !fragmented) return null;

  const groups: Group[] = [];
  for (const { i, key } of filled) {
    const ground = cellBg(cells[i]);
    const group = groupFor(groups, ground, setting('CONS_DIST'));
    for (let channel = 0; channel < 3; channel++) group.sum[channel] += ground[channel];
    group.cells.push(i);
    group.tally.set(key, (group.tally.get(key) ?? 0) + 1);
  }

  let changed = 0;
  let merged = 0;
  for (const { cells: members, tally } of groups) {
    if (members.length < setting('CONS_MIN_N')) continue;
    if (tally.size > 1) merged++;
    const winner = mostFrequent(tally);
    for (const i of members) {
      if (codeKey(codes[i] as string) === winner) continue;
      codes[i] = winner;
      changed++;
    }
  }
  return changed ? { changed, merged, clusters: groups.length, uniqBefore } : null;
}

/** The group whose mean colour is nearest, or a new one when none is near enough. */
function groupFor(groups: Group[], colour: Rgb, reach: number): Group {
  let nearest: Group | undefined;
  let apart = reach;
  for (const group of groups) {
    const size = group.cells.length;
    const [red, green, blue] = group.sum;
    const distance = colourDistance(colour, [red / size, green / size, blue / size]);
    if (distance < apart) [nearest, apart] = [group, distance];
  }
  if (nearest) return nearest;
  const group: Group = { sum: [0, 0, 0], cells: [], tally: new Map() };
  groups.push(group);
  return group;
}

/** The first key with the highest count. */
function mostFrequent(tally: ReadonlyMap<string, number>): string {
  let winner = '';
  let most = 0;
  for (const [key, count] of tally) if (count > most) [winner, most] = [key, count];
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

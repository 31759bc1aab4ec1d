import { fitLine } from '../math/fit.ts';
import { median } from '../math/numeric.ts';
import type { Grey } from './edge-strips.ts';
import type { Direction, Lean, Tilt } from './lean.ts';

/** How much brighter than what lies around it a sheet or a screen is at least, in levels. */
const BRIGHTER = 25;
/** Every how many pixels a side is looked for, and how many pixels behind it must be bright on average. */
const EVERY = 4;
const BEHIND = 12;
/** How far beside its line a side may seem to lie, in pixels, and how much of it must be seen. */
const NEAR = 2;
const SEEN = 0.4;
/** Shorter sides, as shares of the picture, tell too little. */
const SHORTEST = 0.25;
/** Every two of so many places say where a side may run. */
const CANDIDATES = 40;
/** How long the lenses of phones are, as a share of a picture's longer side. */
const FOCAL = 0.75;
/** Sheets that are turned further have no upper side. */
const MAX_LEAN = 0.5;

/** A side of a sheet: where it crosses the picture's middle, how much it leans, and where along it it was seen. */
interface Side {
  at: number;
  lean: number;
  seen: readonly number[];
}

export interface Outline extends Tilt {
  /** All four sides were seen. */
  isWhole: boolean;
}

/** The two sides that run in one direction, null where none was found. */
type Pair = readonly [Side | null, Side | null];

/**
 * How a photographed sheet or screen leans by its sides, which run as its chart's lines do; null where it doesn't stand
 * out from what lies around it. One side may lie outside the picture.
 */
export function outlineTilt(picture: Grey): Outline | null {
  const { w, h } = picture;
  const limit = brightnessBetween(picture);
  if (limit === null) return null;
  const find = (direction: Direction): Pair => [
    findSide(picture, direction, limit, false),
    findSide(picture, direction, limit, true),
  ];
  const [upright, level] = [find('upright'), find('level')];
  const sides = [...upright, ...level].filter((side) => side !== null);
  if (sides.length < 3) return null;
  const areSeen =
    upright.every((side) => !side || isSeen(side, level, w, h)) &&
    level.every((side) => !side || isSeen(side, upright, h, w));
  if (!areSeen) return null;
  const leans = { upright: leanBetween(upright), level: leanBetween(level) };
  return {
    upright: leans.upright ?? leanBy(upright, leans.level, picture),
    level: leans.level ?? leanBy(level, leans.upright, picture),
    isWhole: sides.length === 4,
  };
}

/** A brightness between those of a sheet in the middle of a picture and of what lies around it. */
export function brightnessBetween({ light, w, h }: Grey): number | null {
  const inside: number[] = [];
  const around: number[] = [];
  for (let y = 1; y < h; y += 7) {
    for (let x = 1; x < w; x += 7) {
      const margin = Math.min(x / w, y / h, 1 - x / w, 1 - y / h);
      if (margin > 0.25) inside.push(light[y * w + x]);
      else if (margin < 0.01) around.push(light[y * w + x]);
    }
  }
  const table = median(around);
  const paper = median(inside.filter((value) => value > table));
  return paper - table > BRIGHTER ? (paper + table) / 2 : null;
}

function findSide(picture: Grey, direction: Direction, limit: number, isFar: boolean): Side | null {
  const { light, w, h } = picture;
  const [length, step, depth, row] = direction === 'upright' ? [w, 1, h, w] : [h, w, w, 1];
  const along: number[] = [];
  const across: number[] = [];
  for (let line = 2; line < depth; line += EVERY) {
    const valueAt = (place: number) => light[line * row + (isFar ? length - 1 - place : place) * step];
    const place = brightFrom(valueAt, length, limit);
    if (place === null) continue;
    along.push(line - depth / 2);
    across.push((isFar ? length - place : place) - length / 2);
  }
  return fitSide(along, across, depth);
}

/** Where a line of pixels turns bright for good, seen from outside; null where it is so from its very end. */
function brightFrom(valueAt: (place: number) => number, length: number, limit: number): number | null {
  let sum = 0;
  for (let place = 0; place < BEHIND; place++) sum += valueAt(place) - limit;
  if (sum > 0) return null;
  let end = BEHIND;
  while (sum <= 0 && end < length) sum += valueAt(end) - valueAt(end++ - BEHIND);
  if (end >= length - BEHIND) return null;
  let steepest = 0;
  let at = end;
  for (let place = Math.max(3, end - 2 * BEHIND); place < end + BEHIND / 2; place++) {
    const rise =
      valueAt(place) +
      valueAt(place + 1) +
      valueAt(place + 2) -
      valueAt(place - 1) -
      valueAt(place - 2) -
      valueAt(place - 3);
    if (rise > steepest) [steepest, at] = [rise, place];
  }
  return at;
}

/** The line through most of some places. */
function fitSide(along: readonly number[], across: readonly number[], depth: number): Side | null {
  let best = { at: 0, lean: 0 };
  let most = 0;
  const near = ({ at, lean }: typeof best) =>
    [...along.keys()].filter((i) => Math.abs(across[i] - at - lean * along[i]) < NEAR);
  const some = Array.from({ length: CANDIDATES }, (_, i) =>
    Math.floor(((i + 0.5) * along.length) / CANDIDATES),
  );
  for (const first of some) {
    for (const second of some) {
      if (along[second] - along[first] < depth / 10) continue;
      const lean = (across[second] - across[first]) / (along[second] - along[first]);
      if (Math.abs(lean) > MAX_LEAN) continue;
      const side = { at: across[first] - lean * along[first], lean };
      let count = 0;
      for (let i = 0; i < along.length; i++)
        count += Number(Math.abs(across[i] - side.at - lean * along[i]) < NEAR);
      if (count > most) [best, most] = [side, count];
    }
  }
  for (let round = 0; round < 3; round++) {
    const on = near(best);
    const line = fitLine(
      on.map((i) => along[i]),
      on.map((i) => across[i]),
    );
    if (!line) return null;
    best = { at: line.intercept, lean: line.slope };
  }
  return { ...best, seen: near(best).map((i) => along[i]) };
}

/** Whether most was seen of what a picture shows of a side between the two that it meets. */
function isSeen({ at, lean, seen }: Side, meets: Pair, length: number, depth: number): boolean {
  const [from, to] = meets.map((other, i) =>
    other ? (other.at + other.lean * at) / (1 - lean * other.lean) : (i - 0.5) * depth,
  );
  const edges = [-1, 1].map((end) => ((end * (length - BEHIND)) / 2 - at) / lean).sort((a, b) => a - b);
  const shown = Math.min(to, edges[1]) - Math.max(from, edges[0]);
  const inside = seen.filter((along) => along > from && along < to).length;
  return shown > SHORTEST * depth && inside * EVERY >= SEEN * shown;
}

function leanBetween([first, last]: Pair): Lean | null {
  if (!first || !last) return null;
  const spread = (last.lean - first.lean) / (last.at - first.at);
  return { slope: first.lean - spread * first.at, spread };
}

/**
 * How a sheet leans of which one side is seen. Where lines across it converge, it is tilted, and then its corners look
 * less than square by as much as a phone's lens lets them.
 */
function leanBy([first, last]: Pair, across: Lean | null, { w, h }: Grey): Lean {
  const side = first ?? last;
  if (!side || !across) return { slope: 0, spread: 0 };
  const skew = (FOCAL * Math.max(w, h)) ** 2 * across.spread;
  const spread = (side.lean + across.slope) / (side.at - skew);
  return { slope: side.lean - spread * side.at, spread };
}

import { fitLine } from '../math/fit.ts';
import { besideSheet } from './beside-sheet.ts';
import { type EdgeStrips, edgeStrips, type Grey, STRIP, shrunkGreen } from './edge-strips.ts';
import type { Direction, Lean, Tilt } from './lean.ts';
import { outlineTilt } from './outline.ts';
import { showsStripes } from './screen-stripes.ts';
import { findTiles, TILE, type Tile } from './tile-leans.ts';
import type { PixelImage } from './types.ts';

/** Small enough, a picture shows neither a screen's pixels nor noise nor the grain of a table. */
const LONG_EDGE = 1500;
/** A tile whose lines lean so much differently isn't part of the same sheet. */
const SAME_LEAN = 0.012;
/** A turned sheet leans both ways alike; a camera held askew adds no more than this. */
const MAX_SKEW = 0.15;
/** No sheet is turned so far, but round beads also stand in rows that lean by half. */
const MAX_TURN = 0.42;
/** Lines that converge faster, by the picture's longer side, belong to no photograph on which codes can be read. */
const MAX_SPREAD = 0.9;
/** What a tile beside the sheet counts: a cutting mat has clearer lines than a chart. */
const BESIDE = 0.1;
/** What lies beside a sheet is turned otherwise and leans so much differently both ways; beyond a fold only one way does. */
const OTHERWISE = 0.03;
/** Every two of so many tiles say which tilt the sheet might have. */
const CANDIDATES = 40;
/** So much sharper must a lean make the lines: resampling blurs them, and charts that were never photographed stand straight. */
const CLEARER = 1.06;
/** Where one direction stands quite straight, a camera leans the other one by less; print that makes it seem more is a flat chart's. */
const MOST_ALONE = 0.004;
const LEVEL: Lean = { slope: 0, spread: 0 };
const STRAIGHT: Tilt = { upright: LEVEL, level: LEVEL };

type Strips = Record<Direction, EdgeStrips>;

/** Measures how a chart leans in its picture; zero when it stands straight. */
export function measureTilt(image: PixelImage): Tilt {
  const factor = Math.ceil(Math.max(image.w, image.h) / LONG_EDGE);
  const small = shrunkGreen(image, factor);
  const strips = stripsOf(small);
  const print = tiltOfPrint(small, strips);
  const outline = outlineTilt(small);
  // A screen's sides run exactly as its rows do, whose pixels beat with the camera's in lines that lean otherwise.
  const isScreen = outline?.isWhole && showsStripes(image);
  const inPixels = (direction: Direction): Lean => {
    const isBetter = isScreen || isSharper(strips[direction], outline?.[direction], print[direction]);
    const { slope, spread } = (isBetter ? outline : null)?.[direction] ?? print[direction];
    return { slope, spread: spread / factor };
  };
  const tilt = { upright: inPixels('upright'), level: inPixels('level') };
  // Moiré may hide which way a photographed screen leans besides.
  return leansOneWay(tilt) && !showsStripes(image) ? STRAIGHT : tilt;
}

const leansOneWay = ({ upright, level }: Tilt): boolean =>
  [upright, level].some(({ slope, spread }) => slope === 0 && spread === 0) &&
  Math.max(Math.abs(upright.slope), Math.abs(level.slope)) > MOST_ALONE;

const stripsOf = (picture: Grey): Strips => ({
  upright: edgeStrips(picture, 'upright'),
  level: edgeStrips(picture, 'level'),
});

const areTurnedApart = (one: Tilt, other: Tilt): boolean =>
  Math.abs(one.upright.slope - other.upright.slope) > OTHERWISE &&
  Math.abs(one.level.slope - other.level.slope) > OTHERWISE;

/** How the print leans, without the grain of a photograph if that shows it, too. */
function tiltOfPrint(small: Grey, strips: Strips): Tilt {
  const isBeside = besideSheet(small);
  const seen = tiltOf(strips, isBeside);
  if (seen.upright === LEVEL && seen.level === LEVEL) return seen;
  const softStrips = stripsOf(withoutGrain(small));
  const soft = tiltOf(softStrips, isBeside);
  const clearest = (direction: Direction): Lean => {
    const [before, now] = [seen[direction], soft[direction]];
    return now === LEVEL || isSharper(softStrips[direction], before, now) ? before : now;
  };
  return { upright: clearest('upright'), level: clearest('level') };
}

function tiltOf(strips: Strips, isBeside: (tile: Tile) => boolean): Tilt {
  const tiles = findTiles(strips);
  const mostSpread = MAX_SPREAD / Math.max(strips.upright.length, strips.level.length);
  const seen = sharedTilt(tiles, mostSpread);
  const weighed = tiles.map((tile) => (isBeside(tile) ? { ...tile, weight: BESIDE * tile.weight } : tile));
  const isAllSheet = weighed.every((tile, i) => tile === tiles[i]);
  const onSheet = isAllSheet ? seen : sharedTilt(weighed, mostSpread);
  // Parts of a sheet that lie in the shade still tell best how it leans.
  const rough = areTurnedApart(seen, onSheet) ? onSheet : seen;
  const sheet = tiles.filter((tile) => belongs(tile, rough));
  if (sheet.length < 2) return STRAIGHT;
  const refined = (direction: Direction) =>
    refine(strips[direction], rough[direction], windowOf(sheet, direction));
  const tilt = { upright: refined('upright'), level: refined('level') };
  // Round beads also stand in rows along their diagonals: then one direction turns out to be straight.
  return isTurned(tilt) ? tilt : STRAIGHT;
}

/** Whether the edges in a picture's middle fall together clearly better with one lean than with another. */
function isSharper(strips: EdgeStrips, one: Lean | undefined, other: Lean): boolean {
  const window = {
    from: Math.floor(0.2 * strips.length),
    to: Math.floor(0.8 * strips.length),
    first: Math.floor(0.2 * strips.strips),
    last: Math.floor(0.8 * strips.strips),
  };
  return one !== undefined && sharpness(strips, one, window) > CLEARER * sharpness(strips, other, window);
}

/** Whether both directions lean as those of a turned sheet do. */
const isTurned = ({ upright, level }: Tilt): boolean =>
  Math.abs(upright.slope + level.slope) <= MAX_SKEW &&
  Math.min(Math.abs(upright.slope), Math.abs(level.slope)) < MAX_TURN;

const withoutGrain = ({ light, w, h }: Grey): Grey => ({ light: mixed(mixed(light, 1), w), w, h });

/** As in `softened`, whose bytes have a loop of their own: one for both would take them half as long again. */
function mixed(light: Float32Array, step: number): Float32Array {
  const out = light.slice();
  for (let i = 3 * step; i < light.length - 3 * step; i++) {
    const near = light[i - step] + light[i + step];
    const further = light[i - 2 * step] + light[i + 2 * step];
    const far = light[i - 3 * step] + light[i + 3 * step];
    out[i] = (7 * light[i] + 6 * near + 3 * further + far) / 27;
  }
  return out;
}

/** How far out a line through a tile crosses the image's middle line: all points of a line share its lean there. */
const crossing = (tile: Tile, direction: Direction): number =>
  direction === 'upright' ? tile.x - tile.upright * tile.y : tile.y - tile.level * tile.x;

const belongs = (tile: Tile, tilt: Tilt): boolean =>
  leansAs(tile, 'upright', tilt.upright) && leansAs(tile, 'level', tilt.level);

const leansAs = (tile: Tile, direction: Direction, { slope, spread }: Lean): boolean =>
  Math.abs(tile[direction] - slope - spread * crossing(tile, direction)) < SAME_LEAN;

/** The tilt that most of the print agrees on. A table with lines of its own leans otherwise. */
function sharedTilt(tiles: readonly Tile[], mostSpread: number): Tilt {
  const weightOf = (tilt: Tilt): number =>
    tiles.reduce((sum, tile) => (belongs(tile, tilt) ? sum + tile.weight : sum), 0);
  let best = STRAIGHT;
  let most = weightOf(best);
  const likely = [...tiles].sort((a, b) => b.weight - a.weight).slice(0, CANDIDATES);
  for (const [i, first] of likely.entries()) {
    for (const second of likely.slice(0, i)) {
      const tilt = tiltThrough(first, second, mostSpread);
      const weight = tilt ? weightOf(tilt) : 0;
      if (tilt && weight > most) [best, most] = [tilt, weight];
    }
  }
  for (let round = 0; round < 3; round++) best = fitTilt(tiles.filter((tile) => belongs(tile, best))) ?? best;
  return best;
}

/** The tilt that two tiles share, if a sheet can lie so. */
function tiltThrough(first: Tile, second: Tile, mostSpread: number): Tilt | null {
  const through = (direction: Direction): Lean | null => {
    const [from, to] = [crossing(first, direction), crossing(second, direction)];
    // Too near to each other they don't tell whether lines converge.
    if (Math.abs(from - to) < 2 * TILE)
      return { slope: (first[direction] + second[direction]) / 2, spread: 0 };
    const spread = (first[direction] - second[direction]) / (from - to);
    return Math.abs(spread) > mostSpread ? null : { slope: first[direction] - spread * from, spread };
  };
  const upright = through('upright');
  const level = upright && through('level');
  return level && isTurned({ upright, level }) ? { upright, level } : null;
}

function fitTilt(tiles: readonly Tile[]): Tilt | null {
  const fit = (direction: Direction): Lean | null => {
    const line = fitLine(
      tiles.map((tile) => crossing(tile, direction)),
      tiles.map((tile) => tile[direction]),
      tiles.map(({ weight }) => weight),
    );
    return line && { slope: line.intercept, spread: line.slope };
  };
  const upright = fit('upright');
  const level = fit('level');
  return upright && level && { upright, level };
}

/** The part of the strips that some tiles cover. */
interface Window {
  from: number;
  to: number;
  first: number;
  last: number;
}

function windowOf(tiles: readonly Tile[], direction: Direction): (strips: EdgeStrips) => Window {
  const [along, across] = direction === 'upright' ? (['x', 'y'] as const) : (['y', 'x'] as const);
  const range = (side: 'x' | 'y') => [
    Math.min(...tiles.map((tile) => tile[side])) - TILE / 2,
    Math.max(...tiles.map((tile) => tile[side])) + TILE / 2,
  ];
  return ({ length, strips }) => {
    const [from, to] = range(along).map((place) => Math.round(place + length / 2));
    const [first, last] = range(across).map((place) => Math.round(place / STRIP + strips / 2));
    return { from, to, first, last };
  };
}

/** How sharply the edges in a window fall together when its strips are shifted against a lean. */
function sharpness({ edges, length, strips }: EdgeStrips, { slope, spread }: Lean, window: Window): number {
  const { from, to, first, last } = window;
  const sums = new Float32Array(to - from);
  for (let strip = first; strip < last; strip++) {
    const at = (strip + 0.5 - strips / 2) * STRIP;
    const grow = spread * at;
    const shift = slope * at - (grow * length) / 2 + 0.5;
    for (let t = from; t < to; t++) {
      const source = t + Math.floor(shift + grow * t);
      if (source >= 0 && source < length) sums[t - from] += edges[strip * length + source];
    }
  }
  const mean = sums.reduce((a, b) => a + b, 0) / sums.length;
  return sums.reduce((energy, sum) => energy + (sum - mean) ** 2, 0);
}

/** Climbs from a lean, or from none at all, to where a chart's lines are sharpest. */
function refine(strips: EdgeStrips, rough: Lean, windowIn: (strips: EdgeStrips) => Window): Lean {
  const window = windowIn(strips);
  const depth = (window.last - window.first) * STRIP;
  // Steps that move the end of a line by one pixel, and the lines in the corners against each other by one.
  const slopeStep = 2 / depth;
  const spreadStep = 4 / (depth * (window.to - window.from));
  const straight = sharpness(strips, LEVEL, window);
  let best = LEVEL;
  let top = straight;
  const improves = (lean: Lean): boolean => {
    const sharp = sharpness(strips, lean, window);
    if (sharp <= top) return false;
    [best, top] = [lean, sharp];
    return true;
  };
  improves(rough);
  for (let step = 1; step >= 0.25; step /= 2) {
    const neighbours = () => [
      { ...best, slope: best.slope + step * slopeStep },
      { ...best, slope: best.slope - step * slopeStep },
      { ...best, spread: best.spread + step * spreadStep },
      { ...best, spread: best.spread - step * spreadStep },
    ];
    while (neighbours().some(improves));
  }
  return top > CLEARER * straight ? best : LEVEL;
}

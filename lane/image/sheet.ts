import { median, quantile } from '../math/numeric.ts';
import type { Direction } from './lean.ts';
import type { PixelImage } from './types.ts';

/** Where something begins and ends along one side of a picture. */
interface Span {
  from: number;
  to: number;
}

/** Every how many pixels a picture is looked at. */
const STEP = 4;
/** How far to both sides of an edge brightness is compared, in looks: printed lines are narrower. */
const BESIDE = 10;
/** By how many levels a sheet is brighter than what lies around it. */
const BRIGHTER = 18;
/** How much of a side is seen at least, where fingers and other things lie on it. */
const SEEN = 0.55;
/** The tint of paper differs by less along a side, but for such shares of it at either end of the scale. */
const PLAIN = 0.1;
const STRAYS = 0.15;
/** Printers leave no narrower margin, in looks. */
const MARGIN = 5;
/** One of so many lines shows a pattern as well. */
const FEWER = 4;
/** The middle of a picture, as shares of it, surely belongs to the sheet. */
const MIDDLE = [0.35, 0.65];

/** How bright a picture is in its darkest channel, which tells white paper from wood and skin best, and how colourful. */
interface Looks {
  light: Float32Array;
  /** From 0 for grey to 1; a shadow leaves it as it is. */
  tint: Float32Array;
  w: number;
  h: number;
}

/** The sheet on a photograph that was set upright; sides that don't show are the picture's own. */
export function findSheet(image: PixelImage): Record<'across' | 'down', Span> {
  const looks = lookAt(image);
  const { w, h } = looks;
  const roughly = findSides(looks, 'upright', { from: MIDDLE[0] * h, to: MIDDLE[1] * h });
  const down = findSides(looks, 'level', roughly);
  const across = findSides(looks, 'upright', down);
  const inPixels = ({ from, to }: Span, length: number, most: number): Span => ({
    from: from * STEP,
    to: to === length ? most : to * STEP,
  });
  return { across: inPixels(across, w, image.w), down: inPixels(down, h, image.h) };
}

function lookAt({ rgb, w, h }: PixelImage): Looks {
  const size = { w: Math.floor(w / STEP), h: Math.floor(h / STEP) };
  const light = new Float32Array(size.w * size.h);
  const tint = new Float32Array(size.w * size.h);
  for (let y = 0, to = 0; y < size.h; y++) {
    let from = 3 * STEP * y * w;
    for (let x = 0; x < size.w; x++, from += 3 * STEP, to++) {
      light[to] = Math.min(rgb[from], rgb[from + 1], rgb[from + 2]);
      tint[to] = 1 - light[to] / Math.max(1, rgb[from], rgb[from + 1], rgb[from + 2]);
    }
  }
  return { light, tint, ...size };
}

/** The two sides of a sheet that run in one direction, as seen on the lines of looks in a range that cross them. */
function findSides({ light, tint, w, h }: Looks, direction: Direction, range: Span): Span {
  const [length, step, row] = direction === 'upright' ? [w, 1, w] : [h, w, 1];
  const linesOf = (looks: Float32Array, every: number) =>
    Array.from({ length: Math.floor((range.to - range.from) / every) }, (_, i) => {
      const line = Math.ceil(range.from) + i * every;
      return Float32Array.from({ length }, (_, place) => looks[line * row + place * step]);
    });
  const [lines, tints] = [linesOf(light, 1), linesOf(tint, FEWER)];
  const find = () => findSide(lines, length) ?? endOfPattern(tints, length);
  const from = find();
  for (const line of [...lines, ...tints]) line.reverse();
  return { from, to: length - find() };
}

/** The outermost place in the first half of lines at which most of them turn bright, from a ground that is darker all over. */
function findSide(lines: readonly Float32Array[], length: number): number | null {
  const seen = new Uint32Array(length);
  const rises = new Float32Array(length);
  for (const line of lines) noteRises(line, seen, rises);
  const outermost = seen.findIndex((count) => count >= SEEN * lines.length);
  if (outermost < 0) return null;
  const near = rises.subarray(outermost, outermost + 2 * BESIDE);
  const side = outermost + near.indexOf(Math.max(...near));
  return isDarkerOutside(lines, side) ? side : null;
}

/** Counts a line wherever it turns bright, give or take one look, and adds up by how much it does. */
function noteRises(line: Float32Array, seen: Uint32Array, rises: Float32Array): void {
  let rise = 0;
  for (let i = 0; i < BESIDE; i++) rise += line[BESIDE + i] - line[i];
  let next = 0;
  for (let place = BESIDE; place < line.length / 2; place++) {
    rises[place] += rise;
    if (rise > BRIGHTER * BESIDE) {
      for (next = Math.max(next, place - 1); next <= place + 1; next++) seen[next]++;
    }
    rise += line[place + BESIDE] - 2 * line[place] + line[place - BESIDE];
  }
}

/** Beyond a row of beads or chips, which are dark as well, there is paper again. */
function isDarkerOutside(lines: readonly Float32Array[], side: number): boolean {
  const darker = lines.map((line) => {
    const outside = line.slice(0, side).sort();
    return median(line.subarray(side + 2, side + BESIDE)) - outside[Math.floor(0.8 * side)] > BRIGHTER / 2;
  });
  return darker.filter(Boolean).length > lines.length / 2;
}

/**
 * Where other things end in the first half of lines, and a sheet's margin begins: a chequered cloth may be as bright as
 * paper, but not as plain. 0 where the picture begins plain.
 */
function endOfPattern(tints: readonly Float32Array[], length: number): number {
  let plain = 0;
  for (let place = 0; place < length / 2; place++) {
    const across = tints.map((line) => line[place]);
    plain = quantile(across, 1 - STRAYS) - quantile(across, STRAYS) < PLAIN ? plain + 1 : 0;
    if (plain === MARGIN) return place + 1 - MARGIN;
  }
  return 0;
}

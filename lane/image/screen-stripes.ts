import type { PixelImage } from './types.ts';

/** Pixels along each side of the squares that tell how a picture's colours go together. */
const SQUARE = 4;
/** So many squares around one are looked at with it: wider than most stripes, narrower than most cells. */
const REACH = 2;
/** Where green varies less, as a variance in levels, it is noise, and red and blue keep their share of it. */
const NOISE = 200;

/**
 * A photographed screen without the coloured stripes that its pixels and the camera's make together. A camera has twice as
 * many pixels for green as for red or blue, so its green has hardly any: it tells where things are, the others only what
 * colour they have around there.
 */
export function withoutStripes(image: PixelImage): PixelImage {
  const { rgb, w, h } = image;
  const [red, green, blue] = shrunk(image);
  const light = lightAround(green);
  const ofRed = followGreen(red, light);
  const ofBlue = followGreen(blue, light);
  const out = new Uint8ClampedArray(rgb);
  for (let y = 0; y < h; y++) {
    const start = 3 * y * w;
    recolour(out, start, w, rowAt(ofRed, y), start);
    recolour(out, start + 2, w, rowAt(ofBlue, y), start);
  }
  return { rgb: new Uint8Array(out.buffer), w, h };
}

/** Works a row's red or blue out of its green; both change evenly from the middle of one square to that of the next. */
function recolour(
  rgb: Uint8ClampedArray,
  to: number,
  w: number,
  { times, more }: Record<keyof Followed, Float32Array>,
  start: number,
): void {
  const end = start + 3 * w;
  let at = to;
  let green = start + 1;
  for (let square = 0; green < end; square++) {
    const timesStep = (times[square + 1] - times[square]) / SQUARE;
    const moreStep = (more[square + 1] - more[square]) / SQUARE;
    let factor = times[square] + timesStep / 2;
    let rest = more[square] + moreStep / 2;
    for (let i = square === 0 ? SQUARE / 2 : 0; i < SQUARE && green < end; i++, green += 3, at += 3) {
      rgb[at] = factor * rgb[green] + rest;
      factor += timesStep;
      rest += moreStep;
    }
  }
}

/** One value for each square of a picture. */
interface Plane {
  values: Float32Array;
  columns: number;
  rows: number;
}

/** The mean colours of each square; what a picture has beyond its last whole one is left out. */
function shrunk({ rgb, w, h }: PixelImage): Plane[] {
  const [columns, rows] = [Math.floor(w / SQUARE), Math.floor(h / SQUARE)];
  const planes = [0, 1, 2].map(() => ({ values: new Float32Array(columns * rows), columns, rows }));
  const [red, green, blue] = planes.map(({ values }) => values);
  for (let y = 0; y < rows * SQUARE; y++) {
    let i = 3 * y * w;
    const row = Math.floor(y / SQUARE) * columns;
    for (let to = row; to < row + columns; to++) {
      for (let end = i + 3 * SQUARE; i < end; i += 3) {
        red[to] += rgb[i] / SQUARE ** 2;
        green[to] += rgb[i + 1] / SQUARE ** 2;
        blue[to] += rgb[i + 2] / SQUARE ** 2;
      }
    }
  }
  return planes;
}

const product = (one: Plane, other: Plane): Plane => ({
  ...one,
  values: one.values.map((value, i) => value * other.values[i]),
});

/** How bright it is around each square, by its green, and how much that varies. */
const lightAround = (green: Plane) => {
  const mean = around(green);
  const squares = around(product(green, green)).values;
  return { green, mean, variance: squares.map((square, i) => square - mean.values[i] ** 2) };
};

/** What another colour is around each square: so many times as much as green, and so much more. */
interface Followed {
  times: Plane;
  more: Plane;
}

function followGreen(colour: Plane, { green, mean, variance }: ReturnType<typeof lightAround>): Followed {
  const level = around(colour);
  const together = around(product(colour, green));
  const times = together.values.map((both, i) => {
    const share = level.values[i] / (mean.values[i] + 1);
    return (both - level.values[i] * mean.values[i] + NOISE * share) / (variance[i] + NOISE);
  });
  const more = level.values.map((value, i) => value - times[i] * mean.values[i]);
  return { times: around({ ...level, values: times }), more: around({ ...level, values: more }) };
}

/** Each square's mean with those around it. */
function around({ values, columns, rows }: Plane): Plane {
  const across = meansAlong(values, columns, 1, rows, columns);
  return { values: meansAlong(across, rows, columns, columns, 1), columns, rows };
}

/** Running means along each of `lines` lines of values that lie `step` apart. */
function meansAlong(values: Float32Array, length: number, step: number, lines: number, apart: number) {
  const means = new Float32Array(values.length);
  for (let line = 0; line < lines; line++) {
    const first = line * apart;
    let sum = 0;
    for (let i = -REACH; i < length; i++) {
      if (i + REACH < length) sum += values[first + (i + REACH) * step];
      if (i > REACH) sum -= values[first + (i - REACH - 1) * step];
      const count = Math.min(length, i + REACH + 1) - Math.max(0, i - REACH);
      if (i >= 0) means[first + i * step] = sum / count;
    }
  }
  return means;
}

const rowAt = ({ times, more }: Followed, y: number) => ({
  times: valuesAt(times, y),
  more: valuesAt(more, y),
});

/** A plane's values for a row of pixels, the outermost ones twice: pixels beyond the middle of a square need both. */
function valuesAt({ values, columns, rows }: Plane, y: number): Float32Array {
  const at = Math.max(0, Math.min(rows - 1, (y + 0.5) / SQUARE - 0.5));
  const above = Math.floor(at) * columns;
  const below = Math.min(rows - 1, Math.floor(at) + 1) * columns;
  const row = new Float32Array(columns + 3);
  for (let x = 0; x < columns; x++) {
    row[x + 1] = values[above + x] + (values[below + x] - values[above + x]) * (at % 1);
  }
  row[0] = row[1];
  return row.fill(row[columns], columns + 1);
}

/** Places looked at along each side of a picture, and pixels along each side of a place. */
const PLACES = 24;
const PLACE = 8;
/** Darker places are a screen's frame. */
const DARK = 60;
/** Colours of a photographed screen change by more within nearly every place. Print leaves bare ones. */
const COLOURFUL = 10;
const BAREST = 0.1;

/** Whether a picture is covered with coloured stripes, as photographed screens are. */
export function showsStripes({ rgb, w, h }: PixelImage): boolean {
  const changes: number[] = [];
  const start = (i: number, length: number) => Math.floor(((i + 0.5) / PLACES) * (length - PLACE - 1));
  for (let i = 0; i < PLACES * PLACES; i++) {
    const first = 3 * (start(Math.floor(i / PLACES), h) * w + start(i % PLACES, w));
    const change = changeOfColour(rgb, w, first);
    if (change !== null) changes.push(change);
  }
  changes.sort((one, other) => one - other);
  return changes[Math.floor(BAREST * changes.length)] > COLOURFUL;
}

/** How much red and blue change against green within a place, in levels; null where it is dark. */
function changeOfColour(rgb: Uint8Array, w: number, first: number): number | null {
  let [light, ofRed, ofBlue, squares] = [0, 0, 0, 0];
  for (let i = 0; i < PLACE * PLACE; i++) {
    const pixel = first + 3 * (Math.floor(i / PLACE) * w + (i % PLACE));
    const green = levelOf(rgb, w, pixel + 1);
    const red = levelOf(rgb, w, pixel) - green;
    const blue = levelOf(rgb, w, pixel + 2) - green;
    light += green;
    ofRed += red;
    ofBlue += blue;
    squares += red * red + blue * blue;
  }
  const count = PLACE * PLACE;
  if (light < DARK * count) return null;
  return Math.sqrt(Math.max(0, squares / count - (ofRed / count) ** 2 - (ofBlue / count) ** 2));
}

/** A channel's mean over four pixels, in which a camera's noise hardly shows. */
const levelOf = (rgb: Uint8Array, w: number, at: number): number =>
  (rgb[at] + rgb[at + 3] + rgb[at + 3 * w] + rgb[at + 3 * w + 3]) / 4;

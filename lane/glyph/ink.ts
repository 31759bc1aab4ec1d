import type { PixelBox } from '../image/pixel-box.ts';

/** Printed pixels of a part of a picture, row by row, 1 for ink. */
export interface InkMask {
  ink: Uint8Array;
  w: number;
  h: number;
}

/** Each level's kind of ink, 0 for paper. `Uint8Array.from` takes ten times as long, and masks cover whole pages. */
export function inkByLevel(levels: ArrayLike<number>, kindOf: (level: number) => number): Uint8Array {
  const ink = new Uint8Array(levels.length);
  for (let i = 0; i < ink.length; i++) ink[i] = kindOf(levels[i]);
  return ink;
}

export const countInk = (ink: Uint8Array): number => ink.reduce((sum, value) => sum + value, 0);

/** The smallest box around the ink in columns `from` to `to`, or null where there is none. */
export function inkBox({ ink, w, h }: InkMask, from = 0, to = w - 1): PixelBox | null {
  const box = { x0: w, x1: -1, y0: h, y1: -1 };
  for (let y = 0; y < h; y++) {
    for (let x = from; x <= to; x++) {
      if (!ink[y * w + x]) continue;
      box.x0 = Math.min(box.x0, x);
      box.x1 = Math.max(box.x1, x);
      box.y0 = Math.min(box.y0, y);
      box.y1 = y;
    }
  }
  return box.x1 < 0 ? null : box;
}

/** Keeps only ink with ink on all four sides; what lies outside counts as paper. */
export function erode(ink: Uint8Array, w: number, h: number): Uint8Array {
  const inner = new Uint8Array(ink.length);
  for (let y = 1; y < h - 1; y++) {
    for (let i = y * w + 1; i < y * w + w - 1; i++) {
      inner[i] = ink[i] & ink[i - 1] & ink[i + 1] & ink[i - w] & ink[i + w];
    }
  }
  return inner;
}

const SIDEWAYS = [
  [0, -1],
  [-1, 0],
  [1, 0],
  [0, 1],
] as const;
const ALL_AROUND = [...SIDEWAYS, [-1, -1], [1, -1], [-1, 1], [1, 1]] as const;

/** Every pixel that `belongs`, was not `seen` and hangs together with one of the seeds. Seeds belong whatever they are. */
export function flood(
  w: number,
  h: number,
  seeds: readonly number[],
  belongs: (pixel: number) => boolean,
  diagonal: boolean,
  seen = new Uint8Array(w * h),
): number[] {
  const found = [...new Set(seeds)];
  for (const seed of found) seen[seed] = 1;
  // The list grows while it is walked.
  for (const pixel of found) {
    const x = pixel % w;
    const y = (pixel - x) / w;
    for (const [dx, dy] of diagonal ? ALL_AROUND : SIDEWAYS) {
      const next = pixel + dy * w + dx;
      if (x + dx < 0 || x + dx >= w || y + dy < 0 || y + dy >= h || seen[next] || !belongs(next)) continue;
      seen[next] = 1;
      found.push(next);
    }
  }
  return found;
}

/** What hangs together, and how many pixels that are. */
export interface InkBox extends PixelBox {
  count: number;
}

export interface InkComponent extends PixelBox {
  /** Pixel indexes, row by row. */
  pts: Int32Array;
}

/** Ink that hangs together, by its sides or also by its corners, in the order in which a reader meets it. */
export function inkComponents(
  ink: Uint8Array,
  w: number,
  h: number,
  diagonal = false,
  isWanted: (box: InkBox) => boolean = () => true,
): InkComponent[] {
  const runs = joinedRuns(ink, w, h, diagonal);
  const { boxes, boxOf } = boxesOf(runs, w);
  // Listing the pixels of a whole page's letters takes longer than finding them.
  const components = boxes.map((box) => {
    const { x0, x1, y0, y1, count } = box;
    return isWanted(box) ? { pts: new Int32Array(count), x0, x1, y0, y1 } : null;
  });
  const { starts, ends } = runs;
  const filled = new Int32Array(boxes.length);
  for (let run = 0; run < starts.length; run++) {
    const box = boxOf[run];
    const pts = components[box]?.pts;
    if (!pts) continue;
    for (let pixel = starts[run]; pixel < ends[run]; pixel++) pts[filled[box]++] = pixel;
  }
  return components.filter((component) => component !== null);
}

/** The same without their pixels. */
export const inkBoxes = (ink: Uint8Array, w: number, h: number, diagonal = false): InkBox[] =>
  boxesOf(joinedRuns(ink, w, h, diagonal), w).boxes;

function boxesOf({ starts, ends, firsts }: Runs, w: number): { boxes: InkBox[]; boxOf: Int32Array } {
  const boxes: InkBox[] = [];
  const boxOf = new Int32Array(starts.length);
  for (let run = 0; run < starts.length; run++) {
    const [start, end] = [starts[run], ends[run]];
    const y = Math.floor(start / w);
    const first = firstOf(firsts, run);
    boxOf[run] = first === run ? boxes.push({ x0: w, x1: 0, y0: y, y1: y, count: 0 }) - 1 : boxOf[first];
    const box = boxes[boxOf[run]];
    box.x0 = Math.min(box.x0, start - y * w);
    box.x1 = Math.max(box.x1, end - 1 - y * w);
    box.y1 = y;
    box.count += end - start;
  }
  return { boxes, boxOf };
}

/** Each row's runs of ink, from their first pixel to the one behind the last, and which earlier run each hangs on. */
interface Runs {
  starts: Int32Array;
  ends: Int32Array;
  firsts: Int32Array;
}

const doubled = (list: Int32Array): Int32Array<ArrayBuffer> => {
  const larger = new Int32Array(2 * list.length);
  larger.set(list);
  return larger;
};

/** Whole runs are joined with those above them: a page has far fewer of them than pixels. */
function joinedRuns(ink: Uint8Array, w: number, h: number, diagonal: boolean): Runs {
  let [starts, ends, firsts] = [new Int32Array(256), new Int32Array(256), new Int32Array(256)];
  const reach = Number(diagonal);
  let run = 0;
  let above = 0;
  for (let y = 0; y < h; y++) {
    const rowStart = run;
    const rowEnd = (y + 1) * w;
    for (let pixel = y * w; pixel < rowEnd; pixel++) {
      if (!(ink[pixel] > 0)) continue;
      if (run === starts.length) [starts, ends, firsts] = [starts, ends, firsts].map(doubled);
      starts[run] = pixel;
      while (pixel < rowEnd && ink[pixel] > 0) pixel++;
      ends[run] = pixel;
      firsts[run] = run;
      while (above < rowStart && ends[above] + w + reach <= starts[run]) above++;
      for (let other = above; other < rowStart && starts[other] + w < pixel + reach; other++) {
        const a = firstOf(firsts, other);
        const b = firstOf(firsts, run);
        firsts[Math.max(a, b)] = Math.min(a, b);
      }
      run++;
    }
    above = rowStart;
  }
  return { starts: starts.subarray(0, run), ends, firsts };
}

/** The first of all runs that one hangs together with; the way there is cut short for the next time. */
function firstOf(firsts: Int32Array, run: number): number {
  while (firsts[run] !== run) {
    firsts[run] = firsts[firsts[run]];
    run = firsts[run];
  }
  return run;
}

/** Clears ink with fewer than two inked neighbours, row by row, each pixel seeing what the sweep left so far. */
export function clearLonePixels({ ink, w, h }: InkMask): void {
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      if (!ink[y * w + x]) continue;
      let neighbours = 0;
      for (const [dx, dy] of ALL_AROUND) {
        const inside = x + dx >= 0 && x + dx < w && y + dy >= 0 && y + dy < h;
        if (inside && ink[(y + dy) * w + x + dx]) neighbours++;
      }
      if (neighbours < 2) ink[y * w + x] = 0;
    }
  }
}

/** The longest straight run of ink along rows and both diagonals, as a share of the width: near 1 for a rule line. */
export function maxLineRun(ink: ArrayLike<number>, zw: number, zh: number): number {
  let longest = 0;
  const walk = (x: number, y: number, dy: number) => {
    let run = 0;
    for (; x < zw && y >= 0 && y < zh; x++, y += dy) {
      run = ink[y * zw + x] ? run + 1 : 0;
      if (run > longest) longest = run;
    }
  };
  for (let y = 0; y < zh; y++) {
    walk(0, y, 0);
    walk(0, y, 1);
    walk(0, y, -1);
  }
  for (let x = 1; x < zw; x++) {
    walk(x, 0, 1);
    walk(x, zh - 1, -1);
  }
  return longest / Math.max(1, zw);
}

/** Clears specks and flat strokes, which are never part of a printed glyph. */
export function purgeWatermark(ink: Uint8Array, zw: number, zh: number): void {
  for (const { pts, x0, x1, y0, y1 } of inkComponents(ink, zw, zh)) {
    const flat = y1 - y0 < 3 && x1 - x0 >= 11;
    if (pts.length < 5 || flat) for (const pixel of pts) ink[pixel] = 0;
  }
}

/** The grey level that parts ink from paper best (Otsu's method); the dark side includes it. */
export function otsuLevel(hist: ArrayLike<number>): number {
  let total = 0;
  let weighted = 0;
  for (let level = 0; level < 256; level++) {
    total += hist[level];
    weighted += level * hist[level];
  }
  let best = 128;
  let bestSpread = -1;
  let dark = 0;
  let darkWeighted = 0;
  for (let level = 0; level < 256; level++) {
    dark += hist[level];
    darkWeighted += level * hist[level];
    if (!dark) continue;
    if (dark === total) break;
    const between = darkWeighted / dark - (weighted - darkWeighted) / (total - dark);
    const spread = dark * (total - dark) * between * between;
    if (spread > bestSpread) {
      best = level;
      bestSpread = spread;
    }
  }
  return best;
}

/*
 * Finds filled colour boxes in three steps that share one ink test. `inkTest` sets its limit from
 * the brightness of the paper in an area, `blobsIn` joins ink on a coarse grid into rough boxes,
 * and `swatchOf` goes over such a box more finely to tighten it, take its colour and turn it down
 * if its size, shape or fill is wrong. Sizes are measured against `cell`, so the same bounds serve
 * charts of different scales.
 */
import { colourDistance, type Rgb } from '../../../lane/colour/lab.ts';
import { upperMedian } from '../../../lane/math/numeric.ts';
import { luma, type Pixels } from './print.ts';

/**
 * In pixels of the picture; right and bottom lie just outside. Left and top must be whole numbers,
 * as data indexes are worked out from them.
 */
export interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const [LEAST_INK_LIMIT, MOST_INK_LIMIT] = [120, 238];
const CHROMA = 24;
/** Sizes in cells, shares of a box. */
const SWATCH = { leastArea: 0.3, mostArea: 25, leastSide: 0.9, aspect: [0.55, 1.85], fill: [0.72, 0.97] };

type InkTest = (x: number, y: number) => boolean;

/** What is darker than the paper or has a colour. On a dim photograph the paper is no longer white. */
export function inkTest(picture: Pixels, area: Area, step: number): InkTest {
  const paper: number[] = [];
  for (let y = area.top; y < area.bottom; y += step) {
    for (let x = area.left; x < area.right; x += step) {
      const brightness = luma(picture, 4 * (y * picture.width + x));
      if (brightness > 150) paper.push(brightness);
    }
  }
  // The median is taken of the bright samples only, so dark print can't pull it down. A median of
  // 220 gives a limit of 206, one of 255 is held at 238.
  const limit =
    paper.length < 32
      ? MOST_INK_LIMIT
      : Math.min(MOST_INK_LIMIT, Math.max(LEAST_INK_LIMIT, upperMedian(Float32Array.from(paper)) - 14));
  return (x, y) => {
    if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) return false;
    const at = 4 * (y * picture.width + x);
    const [red, green, blue, alpha] = picture.data.subarray(at, at + 4);
    if (alpha < 128) return false;
    return luma(picture, at) < limit || Math.max(red, green, blue) - Math.min(red, green, blue) > CHROMA;
  };
}

/** Connected ink as large as swatches are, found on a coarse grid of points. */
export function blobsIn(area: Area, cell: number, isInk: InkTest): Area[] {
  const step = Math.max(3, Math.round(cell / 8));
  const columns = Math.ceil((area.right - area.left) / step);
  const rows = Math.ceil((area.bottom - area.top) / step);
  if (columns < 4 || rows < 4) return [];
  const open = new Uint8Array(columns * rows);
  for (let i = 0; i < open.length; i++) {
    open[i] = Number(isInk(area.left + (i % columns) * step, area.top + Math.floor(i / columns) * step));
  }
  // For a cell of 40 the step is 5, and a blob needs 19 to 1600 points.
  const least = Math.max(3, Math.floor((SWATCH.leastArea * cell * cell) / step ** 2));
  const most = Math.ceil((SWATCH.mostArea * cell * cell) / step ** 2);
  const blobs: Area[] = [];
  for (let first = 0; first < open.length; first++) {
    if (!open[first]) continue;
    const points = flood(open, columns, first);
    // The points of a refused blob stay closed, so it isn't found again from its next point.
    if (points.length < least || points.length > most) continue;
    const xs = points.map((at) => at % columns);
    const ys = points.map((at) => Math.floor(at / columns));
    // The last point stands for a whole step, hence the added one, held to the area's edge.
    blobs.push({
      left: area.left + Math.min(...xs) * step,
      top: area.top + Math.min(...ys) * step,
      right: Math.min(area.right, area.left + (Math.max(...xs) + 1) * step),
      bottom: Math.min(area.bottom, area.top + (Math.max(...ys) + 1) * step),
    });
  }
  return blobs;
}

/** The open points that hang together with the first one; they are closed on the way. */
function flood(open: Uint8Array, columns: number, first: number): number[] {
  const points = [first];
  open[first] = 0;
  // The loop also reaches the points pushed while it runs, and ends when none are added.
  for (const at of points) {
    const x = at % columns;
    for (const next of [-columns, 0, columns].flatMap((row) => [at + row - 1, at + row, at + row + 1])) {
      // Beyond the grid `open` gives undefined; the column check stops a step from one row's end
      // to the next row's start.
      if (!open[next] || Math.abs((next % columns) - x) > 1) continue;
      open[next] = 0;
      points.push(next);
    }
  }
  return points;
}

export interface Swatch extends Area {
  colour: Rgb;
}

/** The blob as a swatch, or why it is none. */
export function swatchOf(picture: Pixels, blob: Area, cell: number, isInk: InkTest): Swatch | string {
  const channels: [number[], number[], number[]] = [[], [], []];
  const box = { left: Infinity, top: Infinity, right: 0, bottom: 0 };
  for (let y = blob.top; y < blob.bottom; y++) {
    for (let x = blob.left; x < blob.right; x += 2) {
      if (!isInk(x, y)) continue;
      const at = 4 * (y * picture.width + x);
      for (const [channel, values] of channels.entries()) values.push(picture.data[at + channel]);
      box.left = Math.min(box.left, x);
      box.right = Math.max(box.right, x + 1);
      box.top = Math.min(box.top, y);
      box.bottom = Math.max(box.bottom, y + 1);
    }
  }
  const [width, height] = [box.right - box.left, box.bottom - box.top];
  // Without ink the box still holds its infinite start values, so this comes before its measures
  // are used.
  if (channels[0].length === 0) return 'noink';
  if (Math.min(width, height) < SWATCH.leastSide * cell) return `dim(${width}x${height})`;
  const aspect = width / height;
  if (aspect < SWATCH.aspect[0] || aspect > SWATCH.aspect[1]) return `aspect(${aspect.toFixed(2)})`;
  if (channels[0].length < 8) return `fewpx(${channels[0].length})`;
  // Medians leave out a code printed on the swatch as long as it covers less than half of the ink.
  const [red, green, blue] = channels.map((values) => upperMedian(Float32Array.from(values)));
  const colour: Rgb = [red, green, blue];
  const fill = solidity(picture, box, colour);
  // A field of a single colour scores 1 and is refused above 0.97: a swatch must carry some print.
  if (fill < SWATCH.fill[0] || fill > SWATCH.fill[1]) return `fill(${fill.toFixed(2)})`;
  return { ...box, colour };
}

/** Share of a box that has its own colour: a printed number has little, and a plain field nothing else. */
function solidity(picture: Pixels, box: Area, colour: Rgb): number {
  let [own, all] = [0, 0];
  for (let y = box.top; y < box.bottom; y += 2) {
    for (let x = box.left; x < box.right; x += 2) {
      const at = 4 * (y * picture.width + x);
      const [red, green, blue] = picture.data.subarray(at, at + 3);
      if (colourDistance([red, green, blue], colour) < 50) own++;
      all++;
    }
  }
  return own / all;
}

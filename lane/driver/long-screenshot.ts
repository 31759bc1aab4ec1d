import { readingClearness } from '../calibration/code-clearness.ts';
import { type EngineContext, forNewRun } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { type GridGeometry, isLattice, isSquare, scaled } from '../geometry/lattice.ts';
import { decodeFile } from '../image/decode.ts';
import type { PixelImage } from '../image/types.ts';
import { locate } from '../lattice/locate.ts';
import type { Reading } from './reading.ts';
import type { RunPicture } from './state.ts';

/** Longer pictures, by their width, are no single screen or photograph. */
const LONG = 2.4;
/** Pictures shrunk to less than this may have lost their codes … */
const MUCH_SHRUNK = 0.75;
/** … and surely have when their cells are smaller, or not even square. */
const READABLE_PITCH = 12;
/** A chart with its title and key is no longer than this, by the page's width. */
const PAGE = 1.7;
/** What holds fewer readable codes is no chart, but text or pictures. */
const READABLE = 0.3;

/** A picture to read, and the lattice that a person laid on it. */
export interface Opened {
  picture: RunPicture;
  given: GridGeometry | null;
}

/**
 * Reads a picture. A screenshot of a whole page is much longer than the engine's pictures may be, its chart a small part
 * of it: when that became too small to read, it is read once more from the rows around it, in their full size.
 */
export async function readLongPage(
  engine: EngineContext,
  whole: Opened,
  read: (opened: Opened) => Promise<Reading>,
): Promise<Reading> {
  const reading = await read(whole);
  const rows = await openChartRows(engine, whole, reading);
  const closer = rows && (await read(rows));
  return closer && isComplete(closer) ? closer : reading;
}

async function openChartRows(
  engine: EngineContext,
  { picture: { scale, file, w, h }, given }: Opened,
  { answer }: Reading,
): Promise<Opened | null> {
  if (h < LONG * w || scale >= MUCH_SHRUNK) return null;
  if (answer.ok && isSquare(answer) && answer.pitchY >= READABLE_PITCH) return null;
  const page = decodeFile(engine, file);
  const count = Math.min(h, Math.round(PAGE * page.w));
  const chart = given ? { ...given, ...scaled(given, 1 / scale) } : await findChart(engine, page, count);
  if (!chart || chart.rows * chart.pitchY > count) return null;
  const middle = chart.originY + (chart.rows * chart.pitchY) / 2;
  const { top, image } = rowsFrom(page, Math.round(middle - count / 2), count);
  return {
    picture: { ...image, scale: 1, taken: null, file, partOf: { top, h: page.h } },
    given: given && { ...chart, originY: chart.originY - top },
  };
}

/** Whether a chart ends within the rows that it was read from: what reaches their ends may go on beyond. */
function isComplete({ answer, run: { picture } }: Reading): boolean {
  if (!answer.ok || !picture.partOf) return false;
  const { top, h } = picture.partOf;
  const { originY, pitchY, rows } = answer;
  const end = top + picture.h;
  return (top === 0 || originY > top + pitchY) && (end === h || originY + rows * pitchY < end - pitchY);
}

/** So many of a picture's rows from one on, or from as far down as there are enough. */
function rowsFrom({ rgb, w, h }: PixelImage, from: number, count: number) {
  const top = Math.max(0, Math.min(h - count, from));
  return { top, image: { rgb: rgb.subarray(3 * w * top, 3 * w * (top + count)), w, h: count } };
}

/** The lattice with the most readable codes on any part of a long page, each half over the one before. */
async function findChart(
  engine: EngineContext,
  page: PixelImage,
  count: number,
): Promise<GridGeometry | null> {
  const sessions = await getSessions(engine);
  let chart: GridGeometry | null = null;
  let most = 0;
  for (let from = 0; from < page.h - count / 2; from += Math.round(count / 2)) {
    const { top, image } = rowsFrom(page, from, count);
    const found = await locate(forNewRun(engine), sessions, image);
    if (!isLattice(found)) continue;
    const clear = await readingClearness(sessions.cell, image, found);
    const codes = clear * found.cols * found.rows;
    if (clear < READABLE || codes <= most) continue;
    [chart, most] = [{ ...found, originY: found.originY + top }, codes];
  }
  return chart;
}

/*
 * Looks below the grid for the darkest band of the picture and turns the print there into
 * quantities by code. The area from that band down is cut into lines by counting dark pixels per
 * row, and each line into blocks by counting them per column. The blocks are read as characters
 * and joined into text, from which `quantitiesIn` takes the result. Without a band that is dark
 * enough the map is empty.
 */
import { readCharacters } from './characters.ts';
import { quantitiesIn } from './legend-text.ts';
import { CHART_BEADS } from './palette.ts';
import { type Frame, luma, type Pixels, runsOf } from './print.ts';

/**
 * Bands are 40 rows high but start every 10, so they overlap and print is not missed for lying
 * across a border.
 */
const BAND = { height: 40, step: 10, gap: 5, reach: 300, fromBottom: 60 };
const LEAST_DARK = 0.002;
const DARK = 100;
const AREA_HEIGHT = 120;
const PRINT = { mostCost: 0.34, leastFill: 0.06, mostFill: 0.8 };
const CODES = new Set(CHART_BEADS.map(({ name }) => name.toUpperCase()));

/** Finds the line of codes and quantities below a chart's grid. */
export function readBottomLegend(picture: Pixels, gridBottom: number): Map<string, number> {
  const bottom = Math.round(gridBottom);
  // In a picture 1000 high with the grid ending at 800, this is min(805 + 180, 940) = 940. When
  // the grid ends too near the bottom, no band is tried.
  const last = Math.min(
    bottom + BAND.gap + Math.min(BAND.reach, picture.height - bottom - 20),
    picture.height - BAND.fromBottom,
  );
  // Starting from the least share makes one comparison serve as both threshold and maximum; on a
  // tie the upper band stays.
  let [darkest, top] = [LEAST_DARK, -1];
  for (let y = bottom + BAND.gap; y < last; y += BAND.step) {
    const share = darkShare(picture, y);
    if (share > darkest) [darkest, top] = [share, y];
  }
  if (top < 0) return new Map();
  const area = {
    left: Math.round(picture.width * 0.05),
    top,
    width: Math.round(picture.width * 0.9),
    height: Math.min(AREA_HEIGHT, picture.height - top),
  };
  const lines = linesIn(picture, area).map((line) => textOf(picture, line));
  return quantitiesIn(lines.join(' '), CODES);
}

const isDark = (picture: Pixels, x: number, y: number): boolean => {
  const at = 4 * (y * picture.width + x);
  // Mostly transparent pixels don't count as dark, whatever colour they hold.
  return picture.data[at + 3] >= 128 && luma(picture, at) < DARK;
};

function darkShare(picture: Pixels, top: number): number {
  const [from, to] = [Math.round(picture.width * 0.1), Math.round(picture.width * 0.9)];
  const end = Math.min(picture.height, top + BAND.height);
  let dark = 0;
  for (let y = top; y < end; y++) {
    for (let x = from; x < to; x++) if (isDark(picture, x, y)) dark++;
  }
  // The divisor is kept at 1 or more, so an empty band gives 0 and not NaN.
  return dark / Math.max(1, (to - from) * (end - top));
}

function linesIn(picture: Pixels, { left, top, width, height }: Frame): Frame[] {
  const rows = Array.from({ length: height }, (_, y) => {
    let dark = 0;
    for (let x = 0; x < width; x++) if (isDark(picture, left + x, top + y)) dark++;
    return dark;
  });
  return runsOf(rows, (dark) => dark > 0.05 * width)
    .filter(([from, to]) => to - from > 10)
    .map(([from, to]) => {
      // Large print over two lines is narrowed to its middle.
      const cut = to - from > 50 ? Math.floor((to - from) / 4) : 0;
      return { left, top: top + from + cut, width, height: to - from - 2 * cut };
    });
}

/** The line's blocks of print, with a space where they stand apart. */
function textOf(picture: Pixels, { left, top, width, height }: Frame): string {
  const columns = Array.from({ length: width }, (_, x) => {
    let dark = 0;
    for (let y = 0; y < height; y++) if (isDark(picture, left + x, top + y)) dark++;
    return dark;
  });
  let text = '';
  // The first block thus gets a space in front, which the final trim removes.
  let end = Number.NEGATIVE_INFINITY;
  // The limit grows with the line's height up to 3: at 10 rows a column needs more than 2 dark
  // pixels, from 15 rows on more than 3.
  for (const [from, to] of runsOf(columns, (dark) => dark > Math.min(3, 0.2 * height))) {
    if (to - from <= 15) continue;
    const read = readCharacters(picture, { left: left + from, top, width: to - from, height }, PRINT);
    if (!read) continue;
    text += (from - end > 0.4 * height ? ' ' : '') + read;
    // Moves only past blocks that gave text, so a gap is measured across those that were skipped.
    end = to;
  }
  return text.trim();
}

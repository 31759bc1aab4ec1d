import type { PixelBox } from '../glyph/ink.ts';
import type { PixelImage } from '../image/types.ts';
import { measurePaper, type Paper } from './paper.ts';

const STEP = 6;
/** Rows of blocks may hide the paper for so long, as a share of the picture's longer side. */
const WIDEST_ROW = 0.08;
/** A picture may end with such a row; what is longer is the table. */
const LAST_ROW = 0.035;
/** A line across a sheet shows at least so much of its paper. */
const LEAST_PAPER = 0.2;

/** Where a photographed sheet ends: beyond it a table may look like print and blocks. Other pictures are all page. */
export function sheetAround(image: PixelImage, grid: PixelBox): PixelBox {
  const { w, h } = image;
  const page = { x0: 0, x1: w - 1, y0: 0, y1: h - 1 };
  const paper = measurePaper(image, grid);
  if (!paper) return page;
  const isPaper = paperTest(image, paper);
  const rowShows = (y: number) => shareOf(grid.x0, grid.x1, (x) => isPaper(x, y)) >= LEAST_PAPER;
  const y0 = lastPaper(grid.y0, 0, image, rowShows);
  const y1 = lastPaper(grid.y1, h - 1, image, rowShows);
  const columnShows = (x: number) => shareOf(y0, y1, (y) => isPaper(x, y)) >= LEAST_PAPER;
  return {
    x0: lastPaper(grid.x0, 0, image, columnShows),
    x1: lastPaper(grid.x1, w - 1, image, columnShows),
    y0,
    y1,
  };
}

/** Whether a pixel has the paper's tint and about its brightness. */
function paperTest({ rgb, w }: PixelImage, paper: Paper): (x: number, y: number) => boolean {
  return (x, y) => {
    const at = 3 * (y * w + x);
    let [darkest, brightest] = [Number.POSITIVE_INFINITY, 0];
    for (let i = 0; i < 3; i++) {
      const slope = paper[i];
      const share = rgb[at + i] / (slope[0] + slope[1] * x + slope[2] * y);
      if (share < darkest) darkest = share;
      if (share > brightest) brightest = share;
    }
    return darkest > 0.72 && brightest < 1.35 && brightest - darkest < 0.2;
  };
}

function shareOf(from: number, to: number, matches: (at: number) => boolean): number {
  let total = 0;
  let found = 0;
  for (let at = from; at <= to; at += STEP) {
    total++;
    if (matches(at)) found++;
  }
  return total ? found / total : 0;
}

/** The last line from the grid's edge to the picture's that shows paper, before there is none for long. */
function lastPaper(
  from: number,
  to: number,
  { w, h }: PixelImage,
  showsPaper: (line: number) => boolean,
): number {
  const most = WIDEST_ROW * Math.max(w, h);
  const step = from < to ? STEP : -STEP;
  let last = from;
  for (let line = from; step > 0 ? line <= to : line >= to; line += step) {
    if (showsPaper(line)) last = line;
    else if (Math.abs(line - last) > most) return last;
  }
  return Math.abs(to - last) <= LAST_ROW * Math.max(w, h) ? to : last;
}

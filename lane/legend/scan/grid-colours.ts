import type { CellCodes } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';

/** Codes of the bead families that most charts use; the others are too often misread to count by. */
const COMMON = /^[A-H]\d{1,2}$/;
const MIN_CELLS = 8;

/** How often the grid shows a code, and in which colour. */
export interface CodeColour {
  cells: number;
  /** The mean of its cells' centre pixels. */
  colour: Rgb;
}

/** Visits the centre pixel of every cell with a code; cells whose centre lies outside the picture are left out. */
export function forCentres(
  { rgb, w, h }: PixelImage,
  { cols, originX, originY, pitchX, pitchY }: GridGeometry,
  codes: CellCodes,
  rows: number,
  visit: (code: string, colour: Rgb, cell: number) => void,
): void {
  for (let i = 0; i < rows * cols; i++) {
    const code = codes[i];
    const x = Math.floor(((i % cols) + 0.5) * pitchX + originX);
    const y = Math.floor((Math.floor(i / cols) + 0.5) * pitchY + originY);
    if (!code || x < 0 || y < 0 || x >= w || y >= h) continue;
    const at = (y * w + x) * 3;
    visit(code, [rgb[at], rgb[at + 1], rgb[at + 2]], i);
  }
}

/** Counts and mean colours of the grid's codes under `keyOf`, in the order in which the grid shows them first. */
export function codeColours(
  image: PixelImage,
  loc: GridGeometry,
  codes: CellCodes,
  rows: number,
  keyOf: (code: string) => string = codeKey,
): Map<string, CodeColour> {
  const sums = new Map<string, [cells: number, red: number, green: number, blue: number]>();
  forCentres(image, loc, codes, rows, (code, colour) => {
    const key = keyOf(code);
    const sum = sums.get(key) ?? [0, 0, 0, 0];
    sums.set(key, sum);
    sum[0]++;
    for (let channel = 0; channel < 3; channel++) sum[channel + 1] += colour[channel];
  });
  return new Map(
    [...sums].map(([key, [cells, red, green, blue]]) => [
      key,
      { cells, colour: [Math.round(red / cells), Math.round(green / cells), Math.round(blue / cells)] },
    ]),
  );
}

/** The grid's codes with their counts and colours; a colour near white is never kept, since paper has it too. */
export interface GridStats {
  counts: Map<string, number>;
  anchors: Map<string, Rgb>;
  /** Codes of a few cells, which are as often misread. */
  rareCounts: Map<string, number>;
  rareColours: Map<string, Rgb>;
}

export function gridStats(image: PixelImage, loc: GridGeometry, codes: CellCodes, rows: number): GridStats {
  const stats: GridStats = {
    counts: new Map(),
    anchors: new Map(),
    rareCounts: new Map(),
    rareColours: new Map(),
  };
  for (const [code, { cells, colour }] of codeColours(image, loc, codes, rows)) {
    const isPaper = colour.every((channel) => channel > 235);
    if (cells >= MIN_CELLS) {
      stats.counts.set(code, cells);
      if (!isPaper) stats.anchors.set(code, colour);
    } else if (cells >= 3 && !isPaper) {
      stats.rareCounts.set(code, cells);
      stats.rareColours.set(code, colour);
    }
  }
  return stats;
}

/** What the grid says about its codes, for whoever has to judge a legend. All keys are in normal form. */
export interface GridColours {
  /** Cells of common codes with enough of them; of two printed forms the commoner one counts. */
  counts: Map<string, number>;
  /** Cells of all common codes, both printed forms together. */
  support: Map<string, number>;
  /** The colours of common codes, unless they are nearly white. */
  anchors: Map<string, Rgb>;
}

export function gridColours(
  image: PixelImage,
  loc: GridGeometry,
  codes: CellCodes,
  rows: number,
): GridColours {
  const counts = new Map<string, number>();
  const support = new Map<string, number>();
  const anchors = new Map<string, Rgb>();
  for (const [code, { cells, colour }] of codeColours(image, loc, codes, rows, (text) => text)) {
    if (!COMMON.test(code)) continue;
    const key = codeKey(code);
    support.set(key, (support.get(key) ?? 0) + cells);
    if (cells < MIN_CELLS) continue;
    counts.set(key, Math.max(counts.get(key) ?? 0, cells));
    if (!colour.every((channel) => channel > 235)) anchors.set(key, colour);
  }
  return { counts, support, anchors };
}

import { fold } from '../math/numeric.ts';
import type { AxisCells, Box, Lattice, Span } from './axis.ts';

/** A chart's lattice in working-image pixels. Cell (c, r) starts at `originX + c * pitchX`, `originY + r * pitchY`. */
export interface GridGeometry {
  /** Top-left corner of the first cell; negative when the image's edge cuts it. */
  originX: number;
  originY: number;
  pitchX: number;
  pitchY: number;
  cols: number;
  rows: number;
  /** Codes are so small that this share of a cell is left off on each side where they are read. */
  codeMargin?: number;
  /** Codes stand so far from their cells' middle, in shares of a cell. */
  codeShift?: readonly [right: number, down: number];
  /** Codes stand so much closer or wider than their beads: by that share of a cell more from one to the next, both ways. */
  codeDrift?: readonly [right: number, down: number];
  /** Where grid lines lie modulo the pitch. */
  phaseX?: number;
  phaseY?: number;
  /** A printed ruler gave the lattice. */
  rulerFixed?: boolean;
  /** Print around the chart, such as its rulers' digits, says how many columns and rows it has. */
  isCounted?: boolean;
  /** The search for it left no doubt where the grid begins and ends. */
  isSure?: boolean;
  /** The chart ends where the boundary model surely saw it do, and so do its lines unless it was photographed. */
  isAgreed?: boolean;
  /** What the boundary model took for the grid, before lines and beads corrected it. */
  modelled?: GridGeometry;
  /** How surely each column and row of a photograph belongs to the chart, by that model. */
  lineScores?: Readonly<Record<'X' | 'Y', LineScores>>;
  /** It was moved up or down to where codes read clearer. */
  isMovedToCodes?: boolean;
}

/** Scores above 0 speak for a line of cells; the first one starts at `origin`. */
export interface LineScores {
  origin: number;
  pitch: number;
  scores: Float32Array;
}

/** The picture holds more cells than the boundary model can judge. */
export interface TooLarge {
  tooLarge: true;
  gc2: number;
  gr2: number;
}

/** What a search for a chart's lattice answers; null when there is none. */
export type Located = GridGeometry | TooLarge | null;

export const isLattice = (located: Located): located is GridGeometry =>
  located !== null && !('tooLarge' in located);

export const gridOf = (loc: GridGeometry): Lattice => ({
  X: { pitch: loc.pitchX, origin: loc.originX, count: loc.cols },
  Y: { pitch: loc.pitchY, origin: loc.originY, count: loc.rows },
});

export const geometryOf = ({ X, Y }: Lattice): GridGeometry => ({
  originX: X.origin,
  originY: Y.origin,
  pitchX: X.pitch,
  pitchY: Y.pitch,
  cols: X.count,
  rows: Y.count,
  phaseX: fold(X.origin, X.pitch),
  phaseY: fold(Y.origin, Y.pitch),
});

type CellPlaces = Pick<GridGeometry, 'originX' | 'originY' | 'pitchX' | 'pitchY'>;

/** Where a lattice's cells lie in a picture so many times as large. */
export const scaled = ({ originX, originY, pitchX, pitchY }: CellPlaces, by: number): CellPlaces => ({
  originX: originX * by,
  originY: originY * by,
  pitchX: pitchX * by,
  pitchY: pitchY * by,
});

/** A cell is no longer than this, by its width. */
const NEARLY_SQUARE = 1.25;

/** Whether a lattice's cells have the shape that a chart's have. */
export const isSquare = ({ pitchX, pitchY }: Pick<GridGeometry, 'pitchX' | 'pitchY'>): boolean =>
  Math.max(pitchX, pitchY) < NEARLY_SQUARE * Math.min(pitchX, pitchY);

/** The box's part of a lattice. */
export function cutOut({ X, Y }: Lattice, box: Box): GridGeometry {
  const cut = ({ pitch, origin }: AxisCells, [first, last]: Span): AxisCells => ({
    pitch,
    origin: origin + first * pitch,
    count: last - first + 1,
  });
  return geometryOf({ X: cut(X, box.X), Y: cut(Y, box.Y) });
}

import type { GridGeometry } from '../image/types.ts';
import { fold } from '../math/numeric.ts';
import type { AxisCells, Box, Lattice, Span } from './axis.ts';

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

import { cornersOf, type Homography, solveHomography } from '../shell/homography.ts';
import type { RecognitionResult } from './answer.ts';

/** A lattice in pixels of the uploaded picture. */
interface ChartLattice {
  originX: number;
  originY: number;
  pitchX: number;
  pitchY: number;
}

/** The result's lattice on the uploaded picture; null when it has none. */
export function latticeOf(result: RecognitionResult): ChartLattice | null {
  const { originX, originY, pitchX, pitchY, scale } = result;
  if (originX === undefined || originY === undefined || !pitchX) return null;
  const size = scale || 1;
  return {
    originX: originX / size,
    originY: originY / size,
    pitchX: pitchX / size,
    pitchY: (pitchY || pitchX) / size,
  };
}

/** The map from columns and rows to the uploaded picture: (0, 0) goes to the first cell's top left corner. */
export function placesOf(result: RecognitionResult): Homography | null {
  const lattice = latticeOf(result);
  if (!lattice) return null;
  const { cols = 0, rows = 0, corners, scale } = result;
  const { originX: left, originY: top, pitchX, pitchY } = lattice;
  const size = scale || 1;
  return solveHomography(
    cornersOf({ left: 0, top: 0, right: cols, bottom: rows }),
    corners?.map(([x, y]) => ({ x: x / size, y: y / size })) ??
      cornersOf({ left, top, right: left + cols * pitchX, bottom: top + rows * pitchY }),
  );
}

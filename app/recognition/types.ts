import { cornersOf, type Homography, solveHomography } from '../shell/homography.ts';

/** What the recogniser answers. It comes from outside, so every field may be missing. */
export interface RecognitionResult {
  ok?: boolean;
  reason?: string;
  message?: string;
  cols?: number;
  rows?: number;
  /** Bead codes row by row; null where no bead lies or its code could not be read. */
  grid?: (string | null)[];
  filled?: number;
  /** The lattice in pixels of the picture that was read, which is `scale` times as large as the uploaded one. */
  originX?: number;
  originY?: number;
  pitchX?: number;
  pitchY?: number;
  /** Photographs only: where the leaning lattice has its corners, [x, y], clockwise from the top left. */
  corners?: [number, number][];
  scale?: number;

  /** Cells with ink whose code could not be read; the list may be cut short, the number is not. */
  unread?: number[];
  unreadN?: number;
  unreadRatio?: number;
  readFailed?: boolean;
  /** Reading failed, yet the user may judge the unread cells one by one. */
  canReviewPartial?: boolean;
  lowConfidence?: boolean;
  /** The codes were inferred from colours, because the chart has no readable legend. */
  consensus?: boolean | object;

  legend?: Record<string, number> | null;
  /** Codes whose quantity in `legend` was counted on the grid, not read from the chart. */
  legendUnverified?: string[];
  legendQtyOcr?: unknown;

  /** Fingerprints of the uploaded picture, taken on the phone and in the cloud. */
  localFp?: string;
  imgFp?: string;
  cellReader?: string;
  readBackend?: string;
  prepareMode?: string;
  imageW?: number;
  imageH?: number;
  ms?: number;
  ver?: string;
}

export interface RecognitionProgress {
  stage?: string;
  done?: number;
  total?: number;
}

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

import type { TrimmedGrid } from '../cells/legend-trim.ts';
import type { PaperBase } from '../cells/paper-base.ts';
import type { CellCodes, CellReadResult } from '../cells/read.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { Tilt } from '../image/tilt.ts';
import type { CellPatch, GridGeometry, RgbImage } from '../image/types.ts';
import type { RecognitionResult } from './result.ts';

/** What a run starts from. */
interface Upload extends RgbImage {
  readonly t0: number;
  readonly sessions: ModelSessions;
  /** The lattice that a person confirmed, in the uploaded picture's pixels. */
  readonly geomOverride: GridGeometry | null;
}

interface Geometry {
  /** How the picture was taken, when `rgb` had to be straightened; `loc` lies on the straightened picture. */
  tilt: Tilt | null;
  loc: GridGeometry;
}

interface CellReading extends Omit<CellReadResult, 'codes'> {
  /** One patch per cell of the lattice. */
  cells: CellPatch[];
  /** The codes as read, over the whole lattice. */
  codes: CellCodes;
  /** The paper of a chart that has a watermark. */
  wm: Pick<PaperBase, 'base'> | null;
  /** The grid as later stages correct it. */
  t: TrimmedGrid;
}

/** Everything that the stages of one run share. A stage changes it in place, and later stages see the change. */
export interface RecognitionRun extends Upload, Geometry, CellReading {
  /** Set by a stage that ends the run. */
  answer: RecognitionResult | null;
}

/** A run before its first stage: every field has the value that it keeps when the stage that sets it is absent. */
export function createRun(upload: Upload): RecognitionRun {
  return {
    ...upload,
    answer: null,
    tilt: null,
    loc: { originX: 0, originY: 0, pitchX: 0, pitchY: 0, cols: 0, rows: 0 },
    cells: [],
    codes: [],
    filled: 0,
    logitStore: null,
    wmBlanks: 0,
    routed2: false,
    routeRate: 0,
    wm: null,
    t: { codes: [], rows: 0, trimmed: 0 },
  };
}

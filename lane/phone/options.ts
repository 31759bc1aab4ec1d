import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { NativeDetector } from '../text/detect.ts';
import type { NativeReader } from '../text/read.ts';
import type { NativeVision } from '../text/title.ts';

/** The models that a phone loads. */
export type PhoneSessions = Pick<
  ModelSessions,
  | 'grid'
  | 'gridOld'
  | 'bound'
  | 'gridcrop'
  | 'chipDigitText'
  | 'linesGeo'
  | 'ppDet'
  | 'ppRec'
  | 'ppDict'
  | 'ppRecPath'
  | 'ppRecNo'
> &
  Partial<Pick<ModelSessions, 'cell' | 'legendLine'>> & {
    /** In a phone's page: a text reader that runs on the processor, opened by the first stage that needs one. */
    ppRecCpu?: ModelSession | 'fail' | null;
  };

/** A chart's lines along one axis, as a phone finds them: where the first one lies, how far apart, how clear they are. */
export interface MeasuredLines {
  pitch: number;
  phase: number;
  strength: number;
}

/** A code or null for each cell, row by row, and how sure each is. */
export interface ColourRead {
  codes: (string | null)[];
  confs: number[];
  readMs?: number;
}

/**
 * What a phone reads in the working picture by itself, usually faster than the models in its page. Any of it may be
 * missing or fail: whoever asks has a road without.
 */
export interface PhoneReaders {
  nativeReadBoxes?: NativeReader;
  nativeDet?: NativeDetector;
  nativeVision?: NativeVision;
  /** "v" measures the rows, "h" the columns. */
  nativeLines?: (axis: 'v' | 'h') => Promise<MeasuredLines>;
  nativeColor?: (lattice: GridGeometry, codes: readonly string[]) => Promise<ColourRead>;
}

/** What whoever starts the phone's reading hands in; the names are those that phones know. */
export interface LaneOptions extends PhoneReaders {
  sessions?: PhoneSessions;
  rgb?: Uint8Array;
  w?: number;
  h?: number;
  scale?: number;
  /** Answer lattice and key; the phone then reads the cells itself. */
  prepareOnly?: boolean;
  /** With `prepareOnly`: read texts in batches, each once, and start from the chart's lines. */
  optimizePpRequests?: boolean;
  /** The picture was larger than the one worked on. */
  analysisResized?: boolean;
  readAllOpposingRails?: boolean;
  /** Cut the legend's chips here, not in the phone's own reader. */
  jsChipCrops?: boolean;
  /** A lattice from outside, in pixels of a picture `imageW` wide. */
  geomOverride?: GridGeometry & { imageW?: number };
  /** Told how far the run has come; a label's first word is the stage. */
  onStage?: (label: string) => void;
}

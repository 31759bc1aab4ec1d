import type { EngineContext } from '../core/context.ts';
import type { OcrRead } from '../core/sessions.ts';
import type { Axis, AxisCells } from '../geometry/axis.ts';
import { type GridGeometry, gridOf } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import type { NativeDetector, TextBox } from '../text/detect.ts';
import type { TextSessions } from '../text/read.ts';
import type { Side } from './four-sides.ts';
import type { RailFit } from './rail-fit.ts';

export interface SideTiming {
  side: Side;
  mode: 'edge' | 'margin';
  detectionMs: number;
  readMs: number;
  cropsRead: number;
  cropsSkipped: number;
}

export interface TextRulerOptions {
  /** Expected pitches; 0 for none. */
  pHintX?: number;
  pHintY?: number;
  nativeReadBoxes?: (boxes: readonly TextBox[]) => Promise<OcrRead[]>;
  nativeDet?: NativeDetector;
  /** A lattice measured on the chart's lines, and on which sides a ruler was seen to fit it: top, bottom, left, right. */
  lineSeed?: GridGeometry;
  lineChecks?: readonly boolean[];
  /** Leave an axis with only one such side for last. */
  narrowFirst?: boolean;
  readSideBoxes?: (boxes: readonly TextBox[], side: Side) => Promise<OcrRead[]>;
  /** Leave out crops that can't change the answer. */
  limitRulerReads?: boolean;
  profile?: { sides: SideTiming[] };
  readAllOpposing?: boolean;
  onlyVerifiedSides?: boolean;
}

/** What the reading of one chart's sides shares. */
export interface RulerRun {
  ctx: EngineContext;
  sessions: TextSessions;
  vocab: readonly string[];
  image: PixelImage;
  opts: TextRulerOptions;
  confirmed: Record<Side, boolean>;
  /** The axis with a single confirmed side, when the other one has two. */
  narrow: Axis | null;
  fits: Partial<Record<Side, RailFit>>;
  savedWeak: number;
  savedOpposing: number;
}

export const provenRail = ({ confirmed }: RulerRun, axis: Axis): Side => {
  if (axis === 'X') return confirmed.top ? 'top' : 'bot';
  return confirmed.left ? 'left' : 'right';
};

export const middleOf = ({ x0, x1, y0, y1 }: TextBox, axis: Axis): number =>
  axis === 'X' ? (x0 + x1) / 2 : (y0 + y1) / 2;

export const seedAlong = ({ opts }: RulerRun, axis: Axis): AxisCells | null =>
  opts.lineSeed ? gridOf(opts.lineSeed)[axis] : null;

/** Where a side's numbers stand across the ruler, by the known lattice. */
export const rulerLine = ({ origin, pitch, count }: AxisCells, side: Side): number =>
  origin + (side === 'top' || side === 'left' ? -0.5 : count + 0.5) * pitch;

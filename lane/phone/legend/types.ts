import type { Rgb } from '../../colour/lab.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { ReadStats } from '../../text/crop-readers.ts';
import type { StripTiming } from '../../text/strip.ts';

/** Rows of the picture that hold the legend, the last ones included. */
export interface LegendRows {
  rows: readonly { by0: number; by1: number }[];
  /** How high its texts are in the middle; missing where no chips were found. */
  medTextH?: number;
}

/** A code of the legend: its quantity, and the colours around its print. */
export interface AuditPair {
  /** Null where none was read twice alike. */
  qty: number | null;
  conf: number;
  /** The quantity's place, or that of code and quantity where they are one text; in pixels of the window. */
  box?: PixelBox;
  cbox?: PixelBox;
  /** The window's lower edge may have cut the quantity. */
  edgeTouch?: boolean;
  /** Colours around the code, above it, and of its chip. */
  sw?: Rgb | null;
  swA?: Rgb | null;
  swM?: Rgb | null;
  /** The chip in the working picture, when code and quantity were surely read from it. */
  confirmedChip?: PixelBox;
  selfRead?: true;
  chipRescue?: true;
}

/** A code and its quantity read alike at two scales, with the boxes of both readings in the working picture. */
export interface AuditField {
  code: string;
  qty: number;
  conf: number;
  codeBoxes: readonly [PixelBox, PixelBox];
  qtyBoxes: readonly [PixelBox, PixelBox];
}

/** Counters of the legend's text reads. */
export interface LegendReads extends ReadStats {
  nativeChipCrops: number;
}

export interface LegendAudit {
  pairs: Record<string, AuditPair>;
  /** Every code that was seen, in order; more than `pairs` has when some have no quantity beside them. */
  codeToks: string[];
  /** Where the window that was read has its corner, for the boxes of `pairs`. */
  corner?: { x: number; y: number };
  /** The window's last row in the working picture. */
  y1?: number;
  /** One entry for each window that was read as text. */
  attempts?: object[];
  /** Read twice alike, so nobody need read them again. */
  verifiedFields?: AuditField[];
  selfRead?: true;
}

/** What one window of the legend cost. */
export interface AuditAttempt {
  extension: number;
  height: number;
  /** The legend is text, not chips. */
  chipOcrSkippedForCoverage?: boolean;
  strip?: StripTiming;
  [figure: string]: unknown;
}

export interface LegendProfile {
  attempts: AuditAttempt[];
  locateMs?: number;
  auditMs?: number;
  selfMs?: number;
  rec?: ReadStats;
  self?: Record<string, number>;
}

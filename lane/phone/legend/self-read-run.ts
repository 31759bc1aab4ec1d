import type { EngineContext } from '../../core/context.ts';
import type { OcrRead } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import type { ReadStats } from '../../text/crop-readers.ts';
import type { NativeDetector } from '../../text/detect.ts';
import type { NativeReader, Scale } from '../../text/read.ts';
import type { AuditField } from './types.ts';

export interface SelfReadOptions {
  nativeDet?: NativeDetector;
  /** Reads narrow crops fast, and one that takes long texts whole. */
  nativeRead?: NativeReader;
  fullWidthRead?: NativeReader;
  /** How many colours the title names. */
  titleColors?: number | null;
  recStats?: ReadStats | null;
  /** Codes whose quantities another reader confirmed: only others need a second look. */
  lockedKeys?: ReadonlySet<string>;
  auditFields?: readonly AuditField[];
  /** The legend has no chips. */
  isText?: boolean;
  timing?: Record<string, number>;
}

/** What the steps of one reading share; all boxes are pixels of the working picture. */
export interface LegendRun extends SelfReadOptions {
  ctx: EngineContext;
  image: PixelImage;
  /** The first row below the grid and its ruler. */
  top: number;
  /** Reads boxes once, and at several scales. */
  readBoxes(boxes: readonly PixelBox[]): Promise<OcrRead[]>;
  readVariants(boxes: readonly PixelBox[], scales: readonly Scale[]): Promise<OcrRead[]>;
}

import type { EngineContext } from '../../core/context.ts';
import type { ModelSession, OcrRead } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import type { PairingOptions } from '../../text/pair.ts';
import type { NativeReader } from '../../text/read.ts';
import type { PhoneReaders } from '../options.ts';
import type { BoxReader } from '../state.ts';
import type { WindowFrame } from './audit-window.ts';
import type { AuditField, LegendProfile, LegendReads, LegendRows } from './types.ts';

export interface AuditOptions extends PairingOptions {
  /** Counts what is read; texts are then read in batches where the model can. */
  recStats?: LegendReads | null;
  profile?: LegendProfile | null;
  /** Reads the chips of a legend in the working picture, instead of the engine's own crops. */
  readChipCrops?: NativeReader;
  /** Note what the phone's text recognition read twice alike, so that nobody reads it a third time. */
  reuseAuditFields?: boolean;
}

export interface AuditReaders extends Pick<PhoneReaders, 'nativeDet' | 'nativeVision'> {
  nativeReadBoxes?: BoxReader;
}

/** What the windows of one legend share. */
export interface AuditRun {
  ctx: EngineContext;
  sessions: { ppDet: ModelSession; ppRec: ModelSession };
  vocab: readonly string[];
  image: PixelImage;
  loc: GridGeometry;
  strip: LegendRows;
  frame: WindowFrame;
  options: AuditOptions | null;
  readers: AuditReaders;
  /** Windows differ only in their lower edge, so a chip is the same in all of them. */
  chipReads: Map<string, OcrRead>;
  fields: AuditField[];
  log: object[];
}

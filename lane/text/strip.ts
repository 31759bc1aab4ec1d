import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSession, OcrRead } from '../core/sessions.ts';
import type { PixelImage } from '../image/types.ts';
import {
  detectText,
  enlargement,
  inputSide,
  type NativeDetector,
  type Region,
  SHORT_SIDE,
  type TextBox,
} from './detect.ts';
import type { Token } from './pair.ts';
import { readAtScales } from './read.ts';

/** Columns that a detector's input may have. */
const WIDEST = 8192;
/** A strip that would become wider than this is enlarged less. */
const VERY_WIDE = 23_000;
const SMALL_SIDE = 320;
const OVERLAP = 96;

export interface StripTiming {
  detMs?: number;
  detBoxes?: number;
  recMs?: number;
}

interface StripModels {
  ppDet: ModelSession;
  ppRec: ModelSession;
  /** What the second one's classes stand for. */
  vocab: readonly string[];
}

export interface StripReaders {
  nativeRec?: (boxes: readonly TextBox[]) => Promise<(OcrRead | undefined)[]>;
  nativeDet?: NativeDetector;
}

/** Finds and reads every text of a strip, such as the legend below a grid, from the top down. */
export async function readStripOfTexts(
  ctx: EngineContext,
  { ppDet, ppRec, vocab }: StripModels,
  image: PixelImage,
  { nativeRec, nativeDet }: StripReaders = {},
  timing: StripTiming = {},
): Promise<Token[]> {
  const start = ctx.host.now();
  const boxes = await detectInStrip(ctx, ppDet, image, nativeDet);
  const detected = ctx.host.now();
  const reads: (OcrRead | undefined)[] = nativeRec
    ? await nativeRec(boxes)
    : await readAtScales(ppRec, vocab, image, boxes, [false]);
  Object.assign(timing, {
    detMs: detected - start,
    detBoxes: boxes.length,
    recMs: ctx.host.now() - detected,
  });
  const tokens = boxes.flatMap((box, i) => {
    const text = reads[i]?.text.trim();
    return text ? { box, text, conf: Math.round((reads[i]?.conf ?? 0) * 1000) / 1000 } : [];
  });
  trace(ctx, 'PPSTRIP', () => tokens.map(({ text }) => text).join(' | '));
  return tokens.sort((a, b) => a.box.y0 - b.box.y0 || a.box.x0 - b.box.x0);
}

async function detectInStrip(
  { setting }: EngineContext,
  model: ModelSession,
  image: PixelImage,
  native?: NativeDetector,
): Promise<TextBox[]> {
  const { w, h } = image;
  const wanted = setting('PP_DET_H');
  let T = wanted ?? SHORT_SIDE;
  if (wanted === undefined && setting('PP_STRIP_ADAPT') && inputSide(w, enlargement(w, h, T)) > VERY_WIDE) {
    T = SMALL_SIDE;
  }
  const ratio = enlargement(w, h, T);
  const detect = (region: Region) => detectText(model, image, region, T, native);
  if (inputSide(w, ratio) <= WIDEST || !setting('PP_WIN')) return detect([0, 0, w, h]);

  const size = Math.floor(WIDEST / ratio);
  // Windows of a strip a few pixels high would never get on; there is no text in it either.
  if (size <= OVERLAP) return [];
  const boxes: TextBox[] = [];
  for (let from = 0, to = 0; to < w; from = to - OVERLAP) {
    to = Math.min(w, from + size);
    for (const box of await detect([from, 0, to, h])) {
      // What lies in two windows belongs to the one that shows it whole.
      const middle = (box.x0 + box.x1) / 2;
      if (from > 0 && middle < OVERLAP / 2) continue;
      if (to < w && middle >= to - from - OVERLAP / 2) continue;
      boxes.push({ ...box, x0: box.x0 + from, x1: box.x1 + from });
    }
  }
  return boxes.sort((a, b) => a.y0 - b.y0 || a.x0 - b.x0);
}

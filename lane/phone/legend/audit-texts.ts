/*
 * Collects the texts of a legend window and offers a second reading to check its quantities. The
 * phone's recognition goes first and is kept if it gives at least three texts; otherwise the
 * engine's strip reader takes over, with the phone's detector and reader plugged in where they
 * suit the window. Boxes are kept relative to the window, so they are shifted on the way to the
 * phone's readers, which work on the whole picture. The second reading uses the same source as the
 * first: the whole region at another scale, or enlarged crops of the pairs.
 */
import { trace } from '../../core/context.ts';
import type { OcrRead } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import { legendBoxReader } from '../../text/crop-readers.ts';
import type { NativeDetector, Region } from '../../text/detect.ts';
import {
  type PairingOptions,
  type Pairs,
  ppPairTokens,
  printedQuantity,
  type Token,
} from '../../text/pair.ts';
import { readAtScales } from '../../text/read.ts';
import { readStripOfTexts, type StripTiming } from '../../text/strip.ts';
import type { NativeVision } from '../../text/title.ts';
import type { AuditRun } from './audit-run.ts';
import { type AuditWindow, inPicture } from './audit-window.ts';

/**
 * Texts from the phone's recognition with less confidence than this are dropped.
 */
const SURE = 0.5;

/** The texts of one window, and how its quantities are read a second time. */
export interface WindowTexts {
  tokens: Token[];
  /** What the second reading makes of the pairs of the first: misreadings seldom come twice alike. */
  readAgain(pairs: Pairs): Promise<Pairs>;
  /**
   * True when the texts came from the phone's recognition, whose small codes may lack a digit.
   */
  bySystem: boolean;
}

/** By the phone's own text recognition where it finds anything, else by the engine's models. */
export async function readTexts(
  run: AuditRun,
  window: AuditWindow,
  timing: StripTiming,
): Promise<WindowTexts> {
  const { ctx, options, readers } = run;
  const vision = ctx.setting('LEG_VISION') ? readers.nativeVision : undefined;
  // A failure counts as having seen nothing, which leads to the engine's models below.
  const seen = vision && (await readBySystem(run, window, vision, 3).catch(() => []));
  if (vision && seen && seen.length >= 3) {
    return {
      tokens: seen,
      bySystem: true,
      // The first pairs are not needed here: the region is read afresh at 2.5 instead of 3 and
      // paired anew. If that fails or yields no pairs the result is empty, so nothing is
      // confirmed.
      readAgain: async () => {
        const again = await readBySystem(run, window, vision, 2.5).catch(() => []);
        return ppPairTokens(again, secondLook(options)) ?? {};
      },
    };
  }
  const tokens = await readByModels(run, window, timing);
  return { tokens, bySystem: false, readAgain: (pairs) => readEnlarged(run, window, pairs) };
}

/** The second time it is known what to look for, so a part of it will do. */
const secondLook = (options: PairingOptions | null): PairingOptions =>
  options ? { ...options, allowPartial: true } : {};

async function readBySystem(
  { ctx, image, frame: { pitchY } }: AuditRun,
  { x, y, y1, image: part }: AuditWindow,
  vision: NativeVision,
  scale: number,
): Promise<Token[]> {
  // At least 24 pixels above and below, more for large cells: a pitch of 30 gives 36. The sides
  // get no margin.
  const margin = ctx.setting('LEG_VISION_PAD') ? Math.max(24, Math.round(1.2 * pitchY)) : 0;
  const region: Region = [x, Math.max(0, y - margin), x + part.w, Math.min(image.h, y1 + 2 + margin)];
  const texts = (await vision(region, scale)) ?? [];
  // Boxes come back in picture coordinates and are moved by the window's corner. Sorting by top
  // edge, then by left edge, puts them in a fixed reading order.
  return texts
    .map(([x0, y0, x1, y1, text, conf]) => ({
      box: inPicture({ x: -x, y: -y }, { x0, y0, x1, y1 }),
      text: text.trim(),
      conf,
    }))
    .filter(({ text, conf }) => text && conf >= SURE)
    .sort((a, b) => a.box.y0 - b.box.y0 || a.box.x0 - b.box.x0);
}

/** Below this height the phone's own reader drops digits. */
const SMALL_TEXT = 14;

/**
 * An unknown text height doesn't count as small.
 */
export const hasSmallText = ({ strip }: AuditRun): boolean =>
  strip.medTextH !== undefined && strip.medTextH < SMALL_TEXT;

async function readByModels(run: AuditRun, window: AuditWindow, timing: StripTiming): Promise<Token[]> {
  const { ctx, sessions, vocab, readers } = run;
  const { image, isPadded } = window;
  // A padded window's boxes may leave the picture that a phone's readers cut from.
  const read = isPadded || hasSmallText(run) ? undefined : readers.nativeReadBoxes;
  // Small text rules out the phone's reader but not its detector, which depends on the padding and
  // the setting alone.
  const detect = isPadded || !ctx.setting('LEG_STRIP_NATIVE_DET') ? undefined : readers.nativeDet;
  return readStripOfTexts(
    ctx,
    { ...sessions, vocab },
    image,
    {
      ...(read && { nativeRec: (boxes) => read(boxes.map((box) => clamped(run, inPicture(window, box)))) }),
      ...(detect && { nativeDet: detectorIn(run, window, detect) }),
    },
    timing,
  );
}

/**
 * Each box must yield one box, or the reads would no longer line up with those asked for. One that
 * ends left of the picture, from -10 to -5, shrinks to nothing and is replaced by a tiny one in
 * the corner.
 */
function clamped({ image: { w, h } }: AuditRun, { x0, x1, y0, y1 }: PixelBox): PixelBox {
  const within = (place: number, most: number) => Math.max(0, Math.min(most, place));
  const box = { x0: within(x0, w - 2), x1: within(x1, w - 1), y0: within(y0, h - 2), y1: within(y1, h - 1) };
  return box.x1 > box.x0 && box.y1 > box.y0 ? box : { x0: 0, y0: 0, x1: 1, y1: 1 };
}

const detectorIn =
  ({ image: { w, h } }: AuditRun, { x, y }: AuditWindow, detect: NativeDetector): NativeDetector =>
  async ([x0, y0, x1, y1], shortSide) => {
    // The region arrives relative to the window and is moved into the picture before it is cut off
    // at the edges.
    const region: Region = [
      Math.max(0, Math.min(w - 8, x0 + x)),
      Math.max(0, Math.min(h - 8, y0 + y)),
      Math.max(0, Math.min(w, x1 + x)),
      Math.max(0, Math.min(h, y1 + y)),
    ];
    // Less than 8 pixels either way is answered with no texts, without asking the phone.
    const isTiny = region[2] - region[0] < 8 || region[3] - region[1] < 8;
    return isTiny ? [] : detect(region, shortSide);
  };

async function readEnlarged(run: AuditRun, { image }: AuditWindow, pairs: Pairs): Promise<Pairs> {
  const { ctx, sessions, vocab, options } = run;
  // Boxes are taken in the order of the pairs' entries, so read i belongs to entry i in the loop
  // below.
  const boxes = Object.values(pairs).map(({ box }) => box);
  const reads: OcrRead[] = options?.recStats
    ? await legendBoxReader(ctx, sessions.ppRec, vocab, image, options.recStats)(boxes, [true])
    : await readAtScales(sessions.ppRec, vocab, image, boxes, [true]);
  const again: Pairs = {};
  for (const [i, [code, pair]] of Object.entries(pairs).entries()) {
    const text = reads[i].text.trim();
    // A quantity paired with the very same code comes first. If the crop gives none for that code,
    // the text is tried as a bare printed quantity.
    const paired = ppPairTokens([{ ...reads[i], text, box: pair.box }], secondLook(options))?.[code]?.qty;
    const qty = paired ?? printedQuantity(text);
    // Codes whose quantity can't be read stay out of the result, so a missing code means
    // unconfirmed, not zero.
    if (qty !== null) again[code] = { ...pair, qty };
  }
  trace(ctx, 'LEGAUDIT', () => `${Object.keys(again).length} of ${boxes.length} quantities read twice`);
  return again;
}

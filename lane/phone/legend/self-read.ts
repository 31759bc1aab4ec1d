/*
 * Finds the texts below the grid, pairs codes with quantities and returns them as a legend with a
 * record of what was seen. Texts already known from the audit skip recognition; the others are
 * read in one batch, and pairRows turns all of them into entries. The entries are shared and
 * changed in place: checkQuantities clears doubtful quantities, so it has to run before readGaps
 * and before the legend is built. Timings go into an object that the caller may pass in.
 */
import type { EngineContext } from '../../core/context.ts';
import type { OcrRead } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { boxSize } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { legendBoxReader } from '../../text/crop-readers.ts';
import { boundedTextBoxes, SHORT_SIDE, type TextBox } from '../../text/detect.ts';
import { ppRecBatch, readAtScales, type TextSessions } from '../../text/read.ts';
import type { Notes } from '../state.ts';
import { type KnownText, matchLegendAuditFields } from './audit-fields.ts';
import { type LegendText, wordsIn } from './legend-texts.ts';
import { readGaps } from './self-read-gaps.ts';
import { type Entries, pairRows } from './self-read-pairs.ts';
import type { LegendRun, SelfReadOptions } from './self-read-run.ts';
import type { AuditField, LegendAudit } from './types.ts';

export interface SelfRead extends Pick<Notes, 'selfRead' | 'gapVerified'> {
  /** Null when it has fewer than two codes. */
  legend: LegendAudit | null;
}

const LOWEST = 40;
const SMALL_SIDE = 576;
const FEW_FIELDS = 6;
/**
 * Bounds both the unread boxes that a small detection may leave and the box count above which
 * fullWidthRead takes over.
 */
const MOST_AT_ONCE = 48;

/** Reads whatever stands below the grid as a legend, over the picture's whole width. */
export async function readLegendBelow(
  ctx: EngineContext,
  sessions: TextSessions,
  vocab: readonly string[],
  image: PixelImage,
  loc: GridGeometry,
  options: SelfReadOptions,
): Promise<SelfRead> {
  const { ppDet, ppRec } = sessions;
  if (!ppDet || !ppRec) return { legend: null };
  const { recStats, nativeRead, timing = {} } = options;
  // Starts 1.15 pitches past the last row: origin 100, 20 rows and pitch 20 give 523. In a picture
  // 550 high that becomes 510, which leaves LOWEST rows; the outer maximum keeps very low pictures
  // at 0.
  const top = Math.max(
    0,
    Math.min(image.h - LOWEST, Math.round(loc.originY + (loc.rows + 1.15) * loc.pitchY)),
  );
  const run: LegendRun = {
    ...options,
    ctx,
    image,
    top,
    readBoxes: (boxes) => ppRecBatch(ctx, sessions, vocab, image, boxes, { nativeRead }),
    readVariants: recStats
      ? legendBoxReader(ctx, ppRec, vocab, image, recStats)
      : (boxes, scales) => readAtScales(ppRec, vocab, image, boxes, scales),
  };
  const start = ctx.host.now();
  const { boxes, known, isSmall } = await findTexts(run, ppDet);
  const detected = ctx.host.now();
  // Keys of known are indices into boxes. The filter keeps the same box objects, so indexOf can
  // later match each one to its read.
  const unread = boxes.filter((_, i) => !known.has(i));
  const takesWhole = !isSmall && boxes.length > MOST_AT_ONCE && known.size > 0;
  const reader = takesWhole ? options.fullWidthRead : nativeRead;
  const reads = await ppRecBatch(ctx, sessions, vocab, image, unread, { atOnce: 128, nativeRead: reader });
  const texts = boxes.flatMap((box, i) => legendText(box, known.get(i) ?? reads[unread.indexOf(box)]));
  const read = ctx.host.now();
  const entries = await pairRows(run, texts);
  const quantityChecks = await checkQuantities(run, entries, ppRec.handle);
  const checked = ctx.host.now();
  const gapVerified = ctx.setting('LSEG_GAPREAD') ? await readGaps(run, texts, entries) : [];
  Object.assign(timing, {
    detMs: detected - start,
    boxes: boxes.length,
    detShortEdge: isSmall ? SMALL_SIDE : SHORT_SIDE,
    firstReadMs: read - detected,
    firstReadBoxes: unread.length,
    pairAndVerifyMs: checked - read,
    quantityChecks,
    gapMs: ctx.host.now() - checked,
  });
  // A single entry gives no legend but is still reported in selfRead. Codes whose quantity was
  // cleared count as entries too.
  return {
    legend: entries.size >= 2 ? legendOf(entries) : null,
    selfRead: { toks: texts.map((text) => seen(text, top)), pairsN: entries.size, quantityChecks },
    ...(gapVerified.length > 0 && { gapVerified }),
  };
}

/**
 * Gives an empty list for a text with neither code nor quantity, which flatMap then drops.
 */
function legendText(box: TextBox, read: OcrRead | KnownText): LegendText[] {
  const words = wordsIn(read.text);
  if (words.code === null && words.qty === null) return [];
  const centre = { cx: (box.x0 + box.x1) / 2, cy: (box.y0 + box.y1) / 2 };
  return [{ ...read, ...words, ...centre, box }];
}

const seen = ({ text, cx, cy, box }: LegendText, top: number) => ({
  t: text,
  x: Math.round(cx),
  y: Math.round(cy - top),
  h: box.y1 - box.y0,
});

const legendOf = (entries: Entries): LegendAudit => ({
  pairs: Object.fromEntries([...entries].map(([code, { qty }]) => [code, { qty, conf: 1, selfRead: true }])),
  codeToks: [...entries.keys()],
  selfRead: true,
});

/** The boxes of all texts, and those of them whose texts are known. */
async function findTexts(run: LegendRun, model: NonNullable<TextSessions['ppDet']>) {
  const { image, top, auditFields = [], nativeDet } = run;
  const find = async (shortSide: number) => {
    const boxes = await boundedTextBoxes(model, image, [top, image.h], nativeDet, shortSide);
    // Detection counts rows from top, while the audit's boxes are in picture pixels, so the shift
    // must precede the matching.
    const placed = boxes.map((box) => ({ ...box, y0: box.y0 + top, y1: box.y1 + top }));
    return { boxes: placed, known: matchLegendAuditFields(placed, auditFields) };
  };
  if (isLarge(run, auditFields)) {
    const found = await find(SMALL_SIDE);
    // Each field should supply two texts, its code and its quantity. With 6 fields, 12 known texts
    // and 60 boxes leave 48 unread, which passes; a 61st box causes a second detection at
    // SHORT_SIDE.
    const isEnough = found.known.size >= 2 * auditFields.length;
    if (isEnough && found.boxes.length - found.known.size <= MOST_AT_ONCE) return { ...found, isSmall: true };
  }
  return { ...(await find(SHORT_SIDE)), isSmall: false };
}

/** Whether the known texts would be found in a smaller picture as well, which takes a phone less time. */
function isLarge(
  { isText, nativeDet, nativeRead, image, top }: LegendRun,
  fields: readonly AuditField[],
): boolean {
  // A short side of 288 gives scale 2, so a text 12 high counts as 24 and passes the limit of 23,
  // while 11 fails. Short sides over 576 are turned down.
  const scale = SMALL_SIDE / Math.min(image.w, image.h - top);
  if (!isText || !nativeDet || !nativeRead || scale < 1 || fields.length < FEW_FIELDS) return false;
  return fields.every(({ codeBoxes, qtyBoxes }) => {
    const isTall = [...codeBoxes, ...qtyBoxes].every((box) => boxSize(box).h * scale >= 23);
    // Both readings must have the quantity wholly below its code; side by side layouts don't
    // qualify.
    return isTall && codeBoxes.every(({ y1 }, i) => qtyBoxes[i].y0 > y1);
  });
}

/** As many crops as a phone reads in one message. */
const CHECKS_AT_ONCE = 32;

/** Reads every quantity again in a slightly smaller box: frames and neighbours then no longer pass for digits. */
async function checkQuantities(
  run: LegendRun,
  entries: Entries,
  handle: string | undefined,
): Promise<number> {
  const { lockedKeys, titleColors, nativeRead, recStats, readVariants } = run;
  const checks = [...entries].flatMap(([code, entry]) => {
    // Without lockedKeys nothing is settled, and every quantity with a large enough box is read
    // again.
    const isSettled = lockedKeys && !titleColors && (lockedKeys.has(code) || entry.isBacked);
    if (entry.qty === null || !entry.box || isSettled) return [];
    const { x0, x1, y0, y1 } = entry.box;
    const box = { x0: x0 + 1, x1: x1 - 1, y0: y0 + 1, y1: y1 - 1 };
    // A box under 6 pixels either way is skipped and keeps its quantity; at 6, trimming leaves 4.
    return Math.min(x1 - x0, y1 - y0) >= 6 ? [{ code, entry, box }] : [];
  });
  const boxes = checks.map(({ box }) => box);
  if (!boxes.length) return 0;
  const isNative = nativeRead && recStats && handle && boxes.length >= 2 && boxes.length <= CHECKS_AT_ONCE;
  const native = isNative ? await nativeRead(boxes, handle, false, boxes.length).catch(() => null) : null;
  // A failed native read, or one with a different count, is replaced as a whole, because reads are
  // matched to checks by index.
  const reads = native?.length === boxes.length ? native : await readVariants(boxes, [1]);
  for (const [i, { code, entry }] of checks.entries()) {
    const words = wordsIn(reads[i].text);
    // A reread of 12 clears a quantity of 120. A missing code is accepted, since the box may hold
    // the quantity alone, but a different code clears it. The entry itself stays.
    if (words.qty !== entry.qty || (words.code ?? code) !== code) entry.qty = null;
  }
  return checks.length;
}

/*
 * Reads a legend window as a grid of colour chips and judges whether the result can stand for the
 * texts found in the same window. Chips are read in batches if reads are being counted, by the
 * phone itself where it can cut them from the working picture, and otherwise by the engine's text
 * model. The comparison then adds up the quantities of codes that the chips lack and tolerates a
 * small share of them.
 */
import type { OcrRead } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import { legendBoxReader } from '../../text/crop-readers.ts';
import { type ReadJob, readAtScales, type Scale } from '../../text/read.ts';
import { keyCode } from '../codes.ts';
import type { AuditRun } from './audit-run.ts';
import { hasSmallText, type WindowTexts } from './audit-texts.ts';
import { type AuditWindow, inPicture } from './audit-window.ts';
import { chipGridRead, confirmedChipWithMissingDigit } from './chip-grid.ts';
import type { AuditAttempt, AuditPair } from './types.ts';

/** What a phone takes in one message. */
const CHIPS_AT_ONCE = 32;

/** Reads the window as rows of colour chips. */
export function readChips(run: AuditRun, window: AuditWindow, profile: AuditAttempt) {
  const { ctx, sessions, vocab, options, loc } = run;
  const { ppRec } = sessions;
  const { image, isPadded } = window;
  const stats = options?.recStats;
  const read = stats
    ? legendBoxReader(ctx, ppRec, vocab, image, stats, {
        known: isPadded ? undefined : run.chipReads,
        nativeJobs: nativeChips(run, window),
      })
    : (boxes: readonly PixelBox[], scales: readonly Scale[]) =>
        readAtScales(ppRec, vocab, image, boxes, scales);
  // The limit grows with the chart: 50 by 40 cells give 2400.
  const most = Math.round(1.2 * loc.cols * loc.rows);
  return chipGridRead(image, { X: loc.pitchX, Y: loc.pitchY }, most, read, {
    isBatched: Boolean(stats),
    profile,
  });
}

/** The phone's own reader for the crops of chips, where it can cut them from the working picture. */
function nativeChips({ options, sessions }: AuditRun, window: AuditWindow) {
  const { readChipCrops: read, recStats } = options ?? {};
  const { handle } = sessions.ppRec;
  // A padded window may reach beyond the working picture, so its crops can't be cut there. Without
  // counters or a model handle this way is closed too.
  if (!read || !recStats || !handle || window.isPadded) return undefined;
  return async (jobs: readonly ReadJob[]): Promise<OcrRead[]> => {
    const reads: OcrRead[] = [];
    // 70 jobs go out as groups of 32, 32 and 6, one after another, and their results are joined in
    // the order of the jobs.
    for (let start = 0; start < jobs.length; start += CHIPS_AT_ONCE) {
      const group = jobs.slice(start, start + CHIPS_AT_ONCE);
      const boxes = group.map(({ box }) => inPicture(window, box));
      const scales = group.map(({ scale }) => (scale === true ? 2 : Number(scale)));
      const part = await read(boxes, handle, false, boxes.length, undefined, scales);
      // Results belong to jobs by position alone, so a short or long answer would give chips the
      // texts of others. The whole call fails instead.
      if (part.length !== group.length) throw new Error('Native chip OCR result count mismatch');
      reads.push(...part);
    }
    // Counted once all groups have succeeded, so a failed call adds nothing.
    recStats.nativeChipCrops += jobs.length;
    return reads;
  };
}

/** Whether what was read chip by chip leaves out next to nothing of what was found as text. */
export function coversTexts(
  run: AuditRun,
  { bySystem }: WindowTexts,
  pairs: Record<string, AuditPair>,
  chips: Record<string, AuditPair>,
  profile: AuditAttempt,
): boolean {
  const found = Object.entries(pairs);
  // Fewer than two chips, or fewer chips than pairs, settles it before any quantities are
  // compared.
  if (Object.keys(chips).length < 2 || Object.keys(chips).length < found.length) return false;
  const mayLackDigit = run.options?.recStats && hasSmallText(run) && bySystem;
  const aliases: object[] = [];
  let [sum, missed] = [0, 0];
  for (const [name, pair] of found) {
    const code = keyCode(name) ?? name;
    // A pair without a quantity weighs nothing, so its absence among the chips can't tip the
    // result.
    const qty = pair.qty ?? 0;
    sum += qty;
    if (chips[code]) continue;
    // Small text read by the phone may have lost a digit of the code. If a chip confirms that, the
    // pair is noted as an alias and its quantity isn't counted as missed.
    const chip = mayLackDigit ? confirmedChipWithMissingDigit(code, pair, chips) : null;
    if (chip) aliases.push({ vision: code, chip, qty });
    else missed += qty;
  }
  if (aliases.length) profile.confirmedChipCodeAliases = aliases;
  // Up to 160 beads in all, 8 may be missing; above that 5 percent, so 50 of 1000.
  return missed <= Math.max(8, 0.05 * sum);
}

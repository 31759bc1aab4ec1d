import type { CellCodes } from '../../cells/cell-codes.ts';
import { codeKey, LETTERS, normCode } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { PixelImage } from '../../image/types.ts';
import type { ChipStrip } from '../../legend/chips/find-strip.ts';
import type { Legend, LegendState } from '../../legend/legend.ts';
import type { AuditPair, LegendAudit } from '../legend/types.ts';

/** What the text reader saw of a chart's key, beside the key that the run has. */
export interface TextReview {
  legend: LegendState;
  declared: Legend;
  codes: CellCodes;
  colours: readonly Rgb[];
  image: PixelImage;
  strip: ChipStrip;
  /** Its codes with their quantities, and all codes that it saw, with a quantity or without. */
  pairs: ReadonlyMap<string, AuditPair>;
  seen: ReadonlySet<string>;
  /** The key's codes as they were written when the review began, and the cells that they had. */
  written: ReadonlyMap<string, string>;
  counts: ReadonlyMap<string, number>;
  report: Record<string, unknown>;
}

export interface Reviewed
  extends Pick<TextReview, 'legend' | 'declared' | 'codes' | 'colours' | 'image' | 'strip'> {
  counts: ReadonlyMap<string, number>;
}

/** Null when the text reader read no pair. */
export function openReview(chart: Reviewed, audit: LegendAudit | null): TextReview | null {
  const pairs = new Map<string, AuditPair>();
  for (const [name, pair] of Object.entries(audit?.pairs ?? {})) {
    const code = normCode(name);
    // No bead's code begins with V or X: those letters are misread.
    if (code && LETTERS.includes(code[0]) && !pairs.has(code)) pairs.set(code, pair);
  }
  if (!audit || !pairs.size) return null;
  const written = new Map<string, string>();
  for (const key of Object.keys(chart.declared))
    if (!written.has(codeKey(key))) written.set(codeKey(key), key);
  return {
    ...chart,
    pairs,
    seen: new Set(audit.codeToks),
    written,
    report: { read: Object.keys(audit.pairs).length },
  };
}

/** A printed quantity is only given up for a very sure reading. */
const SURE = { printed: 0.9, counted: 0.75 };
const NEAR = { cells: 2, share: 0.08 };

/** Corrects quantities by the text reader's, unless the grid bears out what was read before. */
export function reviewQuantities({ pairs, written, legend, declared, counts, report }: TextReview): void {
  const changed: Record<string, string> = {};
  const conflicts: string[] = [];
  const gridVeto: string[] = [];
  for (const [code, { qty, conf }] of pairs) {
    const key = written.get(code);
    if (key === undefined || qty === null) continue;
    const quantity = declared[key];
    const isPrinted = legend.printed.has(code);
    if (quantity === qty) {
      markPrinted(legend, code);
      continue;
    }
    const count = counts.get(code) ?? 0;
    const isBorneOut = (number: number | null) =>
      Math.abs((number ?? 0) - count) <= Math.max(NEAR.cells, Math.round(NEAR.share * count));
    if (isPrinted && count > 0 && isBorneOut(quantity) && !isBorneOut(qty)) {
      gridVeto.push(`${code}:${quantity}(格${count}证)≠${qty}`);
    } else if (conf >= (isPrinted ? SURE.printed : SURE.counted)) {
      changed[key] = `${quantity}→${qty}`;
      declared[key] = qty;
      markPrinted(legend, code);
    } else conflicts.push(`${code}:${quantity}≠${qty}@${conf.toFixed(2)}`);
  }
  Object.assign(report, filled({ changed, conflicts, gridVeto }));
}

export function markPrinted({ printed, unverified }: LegendState, code: string): void {
  printed.add(code);
  unverified.delete(code);
}

/** The parts of a report that say something. */
export const filled = (parts: Record<string, unknown>): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(parts).filter(
      ([, part]) => part && (typeof part !== 'object' || Object.keys(part).length),
    ),
  );

/** So many more codes than the key has are no codes. */
export const isJunk = ({ setting }: EngineContext, { pairs, declared }: TextReview): boolean =>
  pairs.size > Math.ceil(setting('LEGKEY_ADD_CAP') * Object.keys(declared).length);

/** The shorter code that a longer one may be, with a stroke of what stands beside it: "H2" for "H21". */
export function shorterCode(code: string): string | null {
  const shorter = code.slice(0, -1);
  return /^[A-Z]\d{1,2}$/.test(shorter) ? shorter : null;
}

/** Whether a code is most likely one of the key's that the text reader missed, and a stroke. */
export function isTailed({ written, pairs }: TextReview, code: string): boolean {
  const shorter = shorterCode(code);
  return shorter !== null && written.has(shorter) && !pairs.has(shorter);
}

/** What is known of quantities holds only for codes that are still in the key. */
export function forgetDropped({ declared, unverified, printed }: LegendState): void {
  const known = new Set(Object.keys(declared ?? {}).map(codeKey));
  for (const codes of [unverified, printed])
    for (const code of codes) if (!known.has(code)) codes.delete(code);
}

/** Adds codes that only the text reader saw. */
export function addSeenKeys(ctx: EngineContext, review: TextReview): void {
  const { pairs, written, legend, declared, report } = review;
  const isFrozen = isJunk(ctx, review);
  const frozen = isFrozen && `PP读${pairs.size}>1.5x生产${Object.keys(declared).length}`;
  const ppLowConf: string[] = [];
  const ppSuppr: string[] = [];
  const added: Record<string, number> = {};
  for (const [code, { qty, conf }] of pairs) {
    if (written.has(code) || qty === null) continue;
    if (conf < ctx.setting('LEGKEY_ADD_CONF')) ppLowConf.push(`${code}@${conf.toFixed(2)}`);
    else if (isFrozen) continue;
    else if (isTailed(review, code)) ppSuppr.push(`${code}(尾粘,${shorterCode(code)}PP未读到)`);
    else {
      added[code] = qty;
      declared[code] = qty;
      markPrinted(legend, code);
    }
  }
  const selfOnlyKept = Object.keys(declared).filter((key) => !pairs.has(codeKey(key)));
  const keyFix = filled({ frozen, ppLowConf, ppSuppr, added, selfOnlyKept });
  if (Object.keys(keyFix).length) report.keyFix = keyFix;
}

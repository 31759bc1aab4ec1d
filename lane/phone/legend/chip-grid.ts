import { LETTERS } from '../../colour/codes.ts';
import { MARD } from '../../colour/mard.ts';
import type { OcrRead } from '../../core/sessions.ts';
import { update } from '../../core/update.ts';
import type { PerAxis } from '../../geometry/axis.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import type { Scale } from '../../text/read.ts';
import { type ChipPlan, grown, planChip } from './chip-plan.ts';
import { findChipBands } from './chip-slots.ts';
import {
  type ChipReading,
  chipCode,
  chipCodeAndQuantity,
  chipQuantity,
  mostOften,
  partedAgain,
} from './chip-text.ts';
import type { AuditAttempt, AuditPair, LegendAudit } from './types.ts';

/** Reads every box at every scale, box by box. */
export type ChipReader = (boxes: readonly PixelBox[], scales: readonly Scale[]) => Promise<OcrRead[]>;

export interface ChipGridOptions {
  /** What is asked for at once is read at once; slots are then read three together, and hopeless legends not at all. */
  isBatched: boolean;
  profile?: AuditAttempt | null;
}

/** Votes count when the text model was this sure. */
const SURE = 0.5;
/** As many chips in a row without a code end the legend. */
const DEAD_STREAK = 3;
const COVERAGE = 0.7;
const LEAST = 4;

const isLegend = (pairs: number, slots: number): boolean => pairs >= LEAST && pairs / slots >= COVERAGE;

interface ChipResult {
  code: string;
  pair: AuditPair;
}

/**
 * Reads a legend of colour chips chip by chip: each carries its code with the quantity beside or below it, so nothing
 * can be paired wrongly. Null where the layout isn't one of chips, or most of them can't be read.
 */
export async function chipGridRead(
  image: PixelImage,
  pitch: PerAxis<number>,
  mostBeads: number,
  read: ChipReader,
  { isBatched, profile }: ChipGridOptions,
): Promise<Pick<LegendAudit, 'pairs' | 'codeToks'> | null> {
  const bands = findChipBands(image, pitch);
  const slots = bands.flatMap((band) => band.slots);
  const real = slots.filter(({ isVirtual }) => !isVirtual).length;
  // What is mostly guessed from a rhythm belongs to whoever reads text.
  if (!slots.length || (isBatched && real < 4 && 4 * real < slots.length)) return null;
  const plans = bands.map((band) => band.slots.map((slot) => planChip(image, band, slot, pitch.Y)));
  if (isBatched && profile) {
    const most = plans.flat().filter(canGivePair).length;
    update(profile, { chipSlots: slots.length, chipPairUpperBound: most });
    if (!isLegend(most, slots.length)) {
      profile.chipOcrSkippedForCoverage = true;
      return null;
    }
  }

  const pairs: Record<string, AuditPair> = {};
  const codeToks: string[] = [];
  const isValid = ([code, { qty }]: [string, AuditPair]) =>
    LETTERS.includes(code[0]) && qty !== null && qty >= 1 && (!mostBeads || qty <= mostBeads);
  const valid = () => Object.entries(pairs).filter(isValid).length;
  let [dead, unread] = [0, slots.length];
  for (const row of plans) {
    for (let at = 0; at < row.length; ) {
      if (dead >= DEAD_STREAK && Object.keys(pairs).length >= 3) break;
      if (isBatched && !isLegend(valid() + unread, slots.length)) return null;
      // Never past the point where the streak could end the reading.
      const group = row.slice(at, at + (isBatched ? Math.max(1, DEAD_STREAK - dead) : 1));
      at += group.length;
      unread -= group.length;
      for (const chip of await Promise.all(
        group.map((plan) => plan && readChip(image, plan, read, mostBeads)),
      )) {
        dead = chip ? 0 : dead + 1;
        if (!chip) continue;
        codeToks.push(chip.code);
        pairs[chip.code] = chip.pair;
      }
    }
  }
  return isLegend(valid(), slots.length) ? { pairs, codeToks } : null;
}

const canGivePair = (plan: ChipPlan | null): boolean =>
  plan !== null && ('inline' in plan.text || Boolean(plan.text.code && plan.text.quantity));

interface Votes extends Partial<ChipReading> {
  /** Two sure readings say the same. */
  isConfirmed: boolean;
  conf: number;
}

async function readChip(
  image: PixelImage,
  plan: ChipPlan,
  read: ChipReader,
  mostBeads: number,
): Promise<ChipResult | null> {
  const votes =
    'inline' in plan.text
      ? await readInline(image, plan.text, read)
      : await readSplit(image, plan.text, read);
  if (!votes.code) return null;
  let { code, isConfirmed } = votes;
  let qty = votes.qty ?? null;
  const parted = qty === null ? null : partedAgain({ code, qty }, mostBeads);
  if (parted) {
    ({ code, qty } = parted);
    isConfirmed = false;
  }
  const isSure =
    isConfirmed && !plan.isVirtual && qty !== null && qty >= 1 && qty <= mostBeads && MARD.has(code);
  const { box, colour } = plan;
  return {
    code,
    pair: {
      qty,
      conf: votes.conf,
      box,
      cbox: { ...box },
      sw: colour,
      swA: colour,
      ...(isSure && { confirmedChip: { ...box } }),
    },
  };
}

/** The text with more of its surroundings. */
const widened = (image: PixelImage, box: PixelBox): PixelBox =>
  grown(image, box, Math.round(0.08 * (box.x1 - box.x0 + 1)), Math.round(0.2 * (box.y1 - box.y0 + 1)));

const leastSure = (reads: readonly OcrRead[]): number =>
  Math.min(...reads.slice(0, 2).map(({ conf }) => conf || 1));

const isSeenTwice = <Value>(
  reads: readonly OcrRead[],
  values: readonly Value[],
  is: (value: Value) => boolean,
) => values.filter((value, i) => reads[i].conf >= SURE && is(value)).length >= 2;

async function readInline(
  image: PixelImage,
  { inline, whole }: { inline: PixelBox; whole: PixelBox },
  read: ChipReader,
): Promise<Votes> {
  const reads = await read([inline, widened(image, inline), whole], [false, true, 3]);
  const parsed = reads.map(({ text }) => chipCodeAndQuantity(text));
  const nameOf = (reading: ChipReading | null) => reading && `${reading.code} ${reading.qty}`;
  const names = parsed.map(nameOf);
  const together = mostOften(names);
  const agreed =
    names.filter((name) => name === together).length >= 2 ? parsed[names.indexOf(together)] : null;
  const code = agreed?.code ?? mostOften(parsed.map((reading) => reading?.code ?? null));
  const qty = agreed?.qty ?? mostOften(parsed.map((reading) => reading?.qty ?? null));
  const isConfirmed = isSeenTwice(reads, parsed, (reading) => reading?.code === code && reading?.qty === qty);
  return { ...(code && { code }), ...(qty !== null && { qty }), isConfirmed, conf: leastSure(reads) };
}

async function readSplit(
  image: PixelImage,
  { code: codeBox, quantity }: { code: PixelBox | null; quantity: PixelBox | null },
  read: ChipReader,
): Promise<Votes> {
  const readBoth = (box: PixelBox | null) => (box ? read([box, widened(image, box)], [false, true]) : []);
  const [codeReads, quantityReads] = await Promise.all([readBoth(codeBox), readBoth(quantity)]);
  const codes = codeReads.map(({ text }) => chipCode(text));
  const numbers = quantityReads.map(({ text }) => chipQuantity(text));
  const [code, qty] = [mostOften(codes), mostOften(numbers)];
  const isConfirmed =
    isSeenTwice(codeReads, codes, (value) => value === code) &&
    isSeenTwice(quantityReads, numbers, (value) => value === qty);
  return {
    ...(code && { code }),
    ...(qty !== null && { qty }),
    isConfirmed,
    conf: codeReads.length ? leastSure(codeReads) : 1,
  };
}

/** The chip whose code a text reader saw without one of its digits; null unless exactly one can be meant. */
export function confirmedChipWithMissingDigit(
  code: string,
  { qty, cbox, box = cbox }: AuditPair,
  chips: Readonly<Record<string, AuditPair>>,
): string | null {
  const text = cbox ?? box;
  if (!/^[A-Z]\d$/.test(code) || !qty || !text) return null;
  const middle = (text.y0 + text.y1) / 2;
  const meant = Object.entries(chips).filter(([name, { qty: quantity, confirmedChip: chip }]) => {
    const digits = /^([A-Z])0*(\d\d)$/.exec(name);
    if (!chip || digits?.[1] !== code[0] || !digits[2].includes(code[1]) || quantity !== qty) return false;
    return text.x0 >= chip.x0 - 2 && text.x1 <= chip.x1 + 2 && middle >= chip.y0 && middle <= chip.y1;
  });
  return meant.length === 1 ? meant[0][0] : null;
}

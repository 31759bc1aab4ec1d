import { codeKey, normCode } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { Legend } from '../legend.ts';
import { believedQuantity, type ChipQuantity, leastSure, numberOf } from './quantity.ts';

/** A chart's key, as far as printed quantities are weighed against it. */
export interface KnownKey {
  declared: Legend;
  /** The codes that the key itself declared, before any stage added some. */
  read: ReadonlySet<string>;
  /** How often the grid shows each code. */
  counts: ReadonlyMap<string, number>;
}

export interface SettledQuantities {
  /** By code of the key. */
  adopted: Map<string, number>;
  /** Of codes that the key lacks, though a chip surely names them. */
  orphans: Map<string, number>;
}

const REACH = 20;
const BAND_REACH = 14;
/** The next bead must be so much further off. */
const CLEAR = 8;
const SURE = 0.9;

/** Decides which code each quantity read on a chip belongs to, and which of them count. */
export function settleQuantities(
  ctx: EngineContext,
  readings: readonly ChipQuantity[],
  known: KnownKey,
): SettledQuantities {
  const { setting } = ctx;
  const found = new Map<string, FoundQuantity>();
  const orphans = new Map<string, number>();
  for (const reading of readings) {
    const owner = ownerOf(ctx, reading, known);
    if (!owner || found.has(owner.code)) continue;
    const count = known.counts.get(owner.code) ?? 0;
    const quantity = quantityOf(ctx, reading, count);
    if (!quantity || (owner.isOrphan && isAbsurd(quantity, owner.code, known))) continue;
    const isMutual = setting('LEG_QTY_MUTUAL') && quantity >= 10 && quantity === count;
    // One digit may be all that is left of a longer number.
    const isWhole = reading.by !== 'glyphs' && reading.digits.length !== 1 && sureness(reading) >= SURE;
    found.set(owner.code, { quantity, isTrusted: isMutual || isWhole });
    if (owner.isOrphan) orphans.set(owner.code, quantity);
  }
  return { adopted: adoptedBy(ctx, found, known), orphans };
}

interface FoundQuantity {
  quantity: number;
  isTrusted: boolean;
}

/** What the key's codes take over: a quantity far from the one that the key itself declared was likely misread. */
function adoptedBy(
  { setting }: EngineContext,
  found: ReadonlyMap<string, FoundQuantity>,
  { declared, read }: KnownKey,
): Map<string, number> {
  const adopted = new Map<string, number>();
  for (const [key, scanned] of Object.entries(declared)) {
    const code = codeKey(key);
    const reading = found.get(code);
    if (!reading) continue;
    const { quantity, isTrusted } = reading;
    const isFar = scanned && read.has(code) && (quantity < 0.5 * scanned || quantity > 2 * scanned);
    if (isFar && setting('QTY_CONFLICT') && !(isTrusted && setting('QTY_S221_TRUST'))) continue;
    adopted.set(code, quantity);
  }
  return adopted;
}

/** How surely a reading was read as a whole; sums are only made of sure ones. */
const sureness = ({ sum, digits }: ChipQuantity): number =>
  sum !== undefined ? 1 : digits.length ? leastSure(digits) : 0;

function quantityOf({ setting }: EngineContext, reading: ChipQuantity, count: number): number | null {
  const { sum, digits, by } = reading;
  if (sum !== undefined) return sum;
  if (digits.length > 1 && digits[0].digit === 0 && by !== 'whole') return null;
  // Of chips read as a whole a number only tells that the count is printed there, too.
  if (by === 'whole') return numberOf(digits) === count ? count : null;
  if (by === 'band' && digits.length === 1 && digits[0].sure >= SURE && setting('QTY_S221_1DIG')) {
    return digits[0].digit;
  }
  return digits.length ? believedQuantity(digits, count) : null;
}

/** A code outside the key can't have more beads than there are, nor many without the grid showing one. */
function isAbsurd(quantity: number, code: string, { counts }: KnownKey): boolean {
  const beads = [...counts.values()].reduce((sum, count) => sum + count, 0);
  return quantity > beads || (!counts.get(code) && quantity >= Math.max(50, 0.05 * beads));
}

interface Owner {
  code: string;
  isOrphan: boolean;
}

function ownerOf(ctx: EngineContext, reading: ChipQuantity, known: KnownKey): Owner | null {
  const { body, by } = reading;
  const code = normCode(reading.code);
  const isGuarded = ctx.setting('LEG_QTY_GUARD') && by !== 'whole';
  const keys = Object.keys(known.declared).map(codeKey);
  const isKey = code !== null && keys.includes(code);
  if (isKey && (!isGuarded || known.read.has(code))) return { code, isOrphan: false };

  const candidates = isGuarded ? keys.filter((key) => known.read.has(key)) : keys;
  const near = nearestKey(candidates, body, by === 'band' ? BAND_REACH : REACH);
  if (by === 'band' && code) {
    const bead = MARD.get(code);
    const off = bead ? colourDistance(bead, body) : Number.POSITIVE_INFINITY;
    if (isKey && !near && off <= REACH) return { code, isOrphan: false };
    if (!isKey && !(near && near.distance <= off + 6) && isOrphan(ctx, reading, known, { code, off }))
      return { code, isOrphan: true };
  }
  return near && { code: near.code, isOrphan: false };
}

/** Whether a chip surely names a code that the key lacks; `off` is how far its colour lies from that bead's. */
function isOrphan(
  { setting }: EngineContext,
  reading: ChipQuantity,
  { counts, read }: KnownKey,
  { code, off }: { code: string; off: number },
): boolean {
  if (!setting('QTY_S221_ORPHAN') || !MARD.has(code) || sureness(reading) < SURE) return false;
  // A colour alone may be its neighbour's; the grid's beads bear it out.
  const isVouchedFor = setting('QTY_S221_POSCODE') && reading.readCode === code && !reading.isNamedByCode;
  return (off <= 3 && counts.has(code)) || read.has(code) || isVouchedFor;
}

/** The key whose bead has a chip's colour, when no other comes near it. */
function nearestKey(
  keys: readonly string[],
  body: Rgb,
  reach: number,
): { code: string; distance: number } | null {
  const [nearest, next] = keys
    .flatMap((code) => {
      const bead = MARD.get(code);
      return bead ? [{ code, distance: colourDistance(bead, body) }] : [];
    })
    .sort((a, b) => a.distance - b.distance);
  const isClear = nearest && nearest.distance <= reach && !(next && next.distance - nearest.distance < CLEAR);
  return isClear ? nearest : null;
}

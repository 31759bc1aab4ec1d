import { hexToRgb } from '../../../lane/colour/lab.ts';
import type { ColorEntry, ColorMap } from '../../pattern/types.ts';
import { beadsOfBrand, DEFAULT_BRAND, type DepotBead, getBead, getBeadByHex } from '../beads.ts';

/** A colour of the pattern against the beads on hand. */
export interface PlanRow {
  /** As the pattern writes it. */
  hex: string;
  bead: DepotBead;
  need: number;
  onHand: number;
  /** Beads left after the beading; below 0 when some are missing. */
  remain: number;
  /** Beads missing, else 0. */
  gap: number;
}

/** What a pattern takes, and what of it a warehouse holds. */
export interface BeadPlan {
  /** In the order in which the colours entered the pattern. */
  rows: PlanRow[];
  /** Colours that no bead has. */
  unmapped: ColorEntry[];
  totalNeed: number;
  /** Beads that can be laid now. With the gaps they make the whole need, so an overdrawn colour counts below 0. */
  coveredOnHand: number;
  totalGap: number;
  short: PlanRow[];
}

type OnHand = (beadId: string) => number;

export function buildBeadPlan(colorMap: ColorMap, onHand: OnHand): BeadPlan {
  const rows: PlanRow[] = [];
  const unmapped: ColorEntry[] = [];
  for (const entry of colorMap.values()) {
    if (!entry.count) continue;
    const bead = beadOf(entry);
    if (bead) rows.push(planRow(entry, bead, onHand(bead.id)));
    else unmapped.push(entry);
  }
  const sum = (figure: (row: PlanRow) => number) => rows.reduce((total, row) => total + figure(row), 0);
  return {
    rows,
    unmapped,
    totalNeed: sum(({ need }) => need),
    coveredOnHand: sum(({ onHand, need }) => Math.min(onHand, need)),
    totalGap: sum(({ gap }) => gap),
    short: rows.filter(({ gap }) => gap > 0),
  };
}

/** Some beads share their colour: then the one that the pattern names is meant. */
function beadOf({ name, hex }: ColorEntry): DepotBead | undefined {
  const named = getBead(`${DEFAULT_BRAND}-${name}`);
  return named?.hex.toLowerCase() === hex.toLowerCase() ? named : getBeadByHex(hex);
}

function planRow({ hex, count }: ColorEntry, bead: DepotBead, onHand: number): PlanRow {
  const remain = onHand - count;
  return { hex, bead, need: count, onHand, remain, gap: Math.max(0, -remain) };
}

/** Beads are sold in packs. */
export const inPacks = (beads: number, pack: number): number => Math.ceil(beads / pack) * pack;

export interface Substitute {
  bead: DepotBead;
  onHand: number;
}

const MOST_SUBSTITUTES = 3;

/** The beads nearest in colour of which enough are on hand to fill the gap. */
export function suggestSubstitutes({ bead: short, gap }: PlanRow, onHand: OnHand): Substitute[] {
  return beadsOfBrand(DEFAULT_BRAND)
    .filter((bead) => bead !== short)
    .map((bead) => ({ bead, onHand: onHand(bead.id), distance: weightedDistance(bead.hex, short.hex) }))
    .filter((candidate) => candidate.onHand > 0 && candidate.onHand >= gap)
    .sort((one, other) => one.distance - other.distance)
    .slice(0, MOST_SUBSTITUTES);
}

/** The distance of two colours by channels, weighted by how red they are: 0 to about 765. */
export function weightedDistance(one: string, other: string): number {
  const [red, green, blue] = hexToRgb(one);
  const [otherRed, otherGreen, otherBlue] = hexToRgb(other);
  const redness = (red + otherRed) / 2;
  return Math.sqrt(
    (2 + redness / 256) * (red - otherRed) ** 2 +
      4 * (green - otherGreen) ** 2 +
      (2 + (255 - redness) / 256) * (blue - otherBlue) ** 2,
  );
}

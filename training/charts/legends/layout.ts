import type { SKRSContext2D } from '@napi-rs/canvas';
import type { Bead } from '../colours.ts';
import type { Look } from '../look.ts';
import type { Random } from '../random.ts';
import type { LegendEntry } from '../truth.ts';

export interface CountedBead extends Bead {
  count: number;
}

export interface PlannedLegend {
  width: number;
  height: number;
  /** Draws the legend with its top-left corner there. */
  draw(ctx: SKRSContext2D, x: number, y: number): LegendEntry[];
}

/** The page's width and the grid's height. */
export interface Room {
  w: number;
  h: number;
}

/** Lays out a legend for a page; `ctx` only measures. */
export type Layout = (
  random: Random,
  ctx: SKRSContext2D,
  look: Look,
  beads: readonly CountedBead[],
  room: Room,
) => PlannedLegend;

/** Equal entries side by side, as many as fit, row below row. */
export function inRows(
  beads: readonly CountedBead[],
  room: Room,
  step: { w: number; h: number },
  draw: (ctx: SKRSContext2D, bead: CountedBead, x: number, y: number) => LegendEntry,
): PlannedLegend {
  const perRow = Math.max(1, Math.floor(room.w / step.w));
  return {
    width: Math.min(perRow, beads.length) * step.w,
    height: Math.ceil(beads.length / perRow) * step.h,
    draw: (ctx, x, y) =>
      beads.map((bead, i) => draw(ctx, bead, x + (i % perRow) * step.w, y + Math.floor(i / perRow) * step.h)),
  };
}

/** Where each character begins, and where the last one ends, in a text that starts at `left`. */
export const glyphPlaces = (ctx: SKRSContext2D, text: string, left: number): number[] =>
  [...`${text} `].map((_, i) => left + ctx.measureText(text.slice(0, i)).width);

/** By letter, then by number, as apps list their colours. */
export const byCode = (beads: readonly CountedBead[]): CountedBead[] =>
  beads.toSorted((a, b) => a.code.localeCompare(b.code, 'en', { numeric: true }));

import type { ModelSession } from '../core/sessions.ts';
import { cutDigits } from '../glyph/cut-digits.ts';
import { rocrDigitOdds, rocrMkCell32 } from '../glyph/digits.ts';
import { boxSize, type InkMask } from '../glyph/ink.ts';
import { upperMedian } from '../math/numeric.ts';
import { boxedInk, type Comb, glyphsIn, inkiest, type RulerGlyph, zoneOf } from './band-read.ts';

/**
 * Rulers count cells. A single digit of six pixels tells little, and neighbours often touch, but only one way of
 * counting fits what is printed in all cells together.
 */
export interface PrintedCell {
  k: number;
  glyphs: readonly RulerGlyph[];
}

/** A stretch of a ruler with the print in its cells. */
export interface PrintedCells {
  ink: InkMask;
  cells: readonly PrintedCell[];
}

/** However sure the model is of another digit, it says no more than this against the expected one. */
const UNLIKELIEST = -Math.log(10);
const LONGEST = 3;
/** A digit's width as a share of its height: the narrowest, and the widest with what it touches. */
const NARROWEST = 0.25;
const WIDEST = 1.15;

/** The print of digits in each cell of a comb. */
export function printedCells(ink: InkMask, axis: 'x' | 'y', comb: Comb): PrintedCells {
  const length = axis === 'x' ? ink.w : ink.h;
  const cells: { k: number; glyphs: RulerGlyph[] }[] = [];
  for (let k = comb.kMin; k <= comb.kMaxAll; k++) {
    const [start, end] = zoneOf(comb, k);
    const [from, to] = [Math.max(0, start), Math.min(length - 1, end)];
    const zone =
      axis === 'x' ? { x0: from, x1: to, y0: 0, y1: ink.h - 1 } : { x0: 0, x1: ink.w - 1, y0: from, y1: to };
    const glyphs = glyphsIn(ink, zone).filter((glyph) => {
      const { w, h } = boxSize(glyph);
      return h >= 6 && w >= 2 && glyph.n >= 8 && Math.max(w, h) <= 0.9 * comb.pitch;
    });
    if (glyphs.length) cells.push({ k, glyphs });
  }
  // Digits are equally high; other print is a speck or a part of a line.
  const height = upperMedian(cells.flatMap(({ glyphs }) => glyphs.map((glyph) => boxSize(glyph).h)));
  const whole = cells.map(({ k, glyphs }) => ({
    k,
    glyphs: glyphs.filter((glyph) => Math.abs(boxSize(glyph).h - height) < 0.4 * height),
  }));
  return { ink, cells: whole.filter(({ glyphs }) => glyphs.length) };
}

/** A cell's print as so many digits; null when it can't be. */
function asDigits(ink: InkMask, glyphs: readonly RulerGlyph[], digits: number): readonly RulerGlyph[] | null {
  if (glyphs.length >= digits) return inkiest(glyphs, digits);
  // The widest are several that touch.
  const widest = glyphs.reduce((a, b) => (boxSize(b).w > boxSize(a).w ? b : a));
  const parts = digits - glyphs.length + 1;
  const { w, h } = boxSize(widest);
  if (w < parts * Math.max(2, NARROWEST * h)) return null;
  const reach = Math.max(1, Math.round((0.15 * w) / parts));
  const cut = cutDigits(ink, widest, w / parts, reach)
    .map((box) => boxedInk(ink, box))
    .filter(({ n }) => n);
  return cut.length === parts ? glyphs.flatMap((glyph) => (glyph === widest ? cut : [glyph])) : null;
}

/** How well a number fits a cell: above 0 when its digits are likelier than chance. */
export type Fit = (cell: PrintedCell, number: number) => number;

/** Reads cells as the numbers that `lengths` allows for each of them, all in one run; null when the model fails. */
export async function fitNumbers(
  model: ModelSession,
  stretches: readonly PrintedCells[],
  lengths: (cell: PrintedCell) => readonly number[],
): Promise<Fit | null> {
  const patches: Uint8Array[] = [];
  const starts = new Map<PrintedCell, (number | undefined)[]>();
  for (const { ink, cells } of stretches) {
    for (const cell of cells) {
      const start: (number | undefined)[] = [];
      for (const length of lengths(cell)) {
        const digits = asDigits(ink, cell.glyphs, length);
        if (!digits || digits.some((digit) => boxSize(digit).w > WIDEST * boxSize(digit).h)) continue;
        start[length] = patches.length;
        patches.push(...digits.map((digit) => rocrMkCell32(digit, ink.ink, ink.w, ink.h)));
      }
      starts.set(cell, start);
    }
  }
  const odds = await rocrDigitOdds(model, patches);
  if (!odds) return null;
  return (cell, number) => {
    const text = String(number);
    const start = number >= 1 ? starts.get(cell)?.[text.length] : undefined;
    if (start === undefined) return UNLIKELIEST;
    let sum = 0;
    for (let i = 0; i < text.length; i++) {
      sum += Math.max(UNLIKELIEST, Math.log(10 * odds[start + i][Number(text[i])]));
    }
    return sum / text.length;
  };
}

const SAMPLE = 24;
const ANY_LENGTH = Array.from({ length: LONGEST }, (_, i) => i + 1);
/** Print of other kinds stays far below, whichever way it is counted. */
const COUNTED = 0.05;
/** How much better than any other the right way of counting fits, as a logarithm. */
const LEAD = 5;

/** Some of a ruler's cells, from all along it. */
function sampleOf({ ink, cells }: PrintedCells): PrintedCells {
  const step = Math.max(1, cells.length / SAMPLE);
  return { ink, cells: cells.filter((_, i) => Math.floor(i / step) !== Math.floor((i - 1) / step)) };
}

/**
 * For each stretch the cell before the one numbered 1, as most of its print says; null where nothing is counted. It is
 * looked for from cell `earliest` on.
 */
export async function findFirsts(
  model: ModelSession,
  stretches: readonly PrintedCells[],
  earliest: readonly number[],
): Promise<(number | null)[]> {
  const samples = stretches.map(sampleOf);
  const fit = await fitNumbers(model, samples, () => ANY_LENGTH);
  return samples.map(({ cells }, i) => {
    if (!fit || !cells.length) return null;
    let best = { zero: 0, sum: Number.NEGATIVE_INFINITY };
    let second = Number.NEGATIVE_INFINITY;
    for (let zero = earliest[i]; zero < cells[cells.length - 1].k; zero++) {
      const sum = cells.reduce((total, cell) => total + fit(cell, cell.k - zero), 0);
      second = Math.max(second, Math.min(sum, best.sum));
      if (sum > best.sum) best = { zero, sum };
    }
    return best.sum >= COUNTED * cells.length && best.sum - second >= LEAD ? best.zero : null;
  });
}

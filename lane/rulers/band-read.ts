import type { ModelSession } from '../core/sessions.ts';
import type { Axis } from '../geometry/axis.ts';
import { readDigitCells, rulerDigitCell } from '../glyph/digits.ts';
import type { InkMask } from '../glyph/ink.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';
import { countEach } from '../math/group.ts';
import { bestComb, fitTeeth } from './comb.ts';
import { type BandWindow, glyphsOnBand, type RulerInk } from './glyphs.ts';

/** One glyph of a printed number, in pixels of the enlarged window. */
interface RulerGlyph extends PixelBox {
  inked: number;
}

/** The number printed in one cell of a ruler. */
export interface RulerTooth {
  /** The cell, counted along the band. */
  cell: number;
  centre: number;
  glyphs: readonly RulerGlyph[];
  zoneInk: number;
  value: number;
  /** How sure its least certain digit is. */
  conf: number;
  isSure: boolean;
}

/** A cell of the ruler that can't be read: it leaves the window, or is full of ink. */
interface UnreadTooth {
  cell: number;
  isOutside?: true;
  zoneInk?: number;
}

export interface RulerReading {
  cell: number;
  value: number;
  conf: number;
  place: number;
}

/** A stretch of the picture in which a ruler is looked for. */
export interface RulerBand extends BandWindow {
  /** X for numbers beside each other, Y for numbers one below the other. */
  axis: Axis;
  /** The expected distance from number to number, in the picture's pixels. */
  pitch: number;
  /** Nothing counts from this place along the band on. */
  end?: number | undefined;
}

/** How ink is told from the band, and how often it is enlarged. */
export type InkSetting = readonly [threshold: number, zoom: number];

/** What one look at a band brought to light; all places are pixels of the enlarged window. */
export interface RulerReadSet extends RulerInk {
  band: RulerBand;
  /** The expected pitch, enlarged. */
  expected: number;
  threshold: number;
  zoom: number;
  phase: number;
  pitch: number;
  /** The last cell with anything like a number in it. */
  lastCell: number;
  teeth: RulerTooth[];
  unread: UnreadTooth[];
  readings: RulerReading[];
}

const NUMBERS_MIN = 8;
/** A number counts when one look is so sure of it. */
export const SURE = 0.85;
const DIGITS = 2;
const PITCH_TOLERANCE = 0.06;
/** From the middle of a cell to its ends, in cells; the rest may hold separators. */
export const HALF_ZONE = 0.45;

/** Reads the numbers along a band; null when nothing there looks like a ruler of the expected pitch. */
export async function readBandOnce(
  model: ModelSession,
  image: PixelImage,
  band: RulerBand,
  [threshold, zoom]: InkSetting,
): Promise<RulerReadSet | null> {
  const ink = glyphsOnBand(image, band, band.axis, { threshold, zoom, end: band.end });
  const expected = band.pitch * zoom;
  const comb = findComb(ink, band.axis, expected);
  if (!comb) return null;
  const { teeth, unread } = cutTeeth(ink, band.axis, comb);
  if (teeth.length < NUMBERS_MIN) return null;

  if (!(await readTeeth(model, [{ ink, teeth }]))) return null;
  return { ...ink, ...comb, band, expected, threshold, zoom, teeth, unread, readings: readingsOf(teeth) };
}

const SAMPLE = 24;
const SAMPLE_VOTES = 3;

/**
 * A first look at a band: whether some of its numbers count cells. It takes a fraction of the time of reading it whole,
 * under one setting after the other.
 */
export async function looksNumbered(
  model: ModelSession,
  image: PixelImage,
  band: RulerBand,
  setting: InkSetting,
): Promise<boolean> {
  const [threshold, zoom] = setting;
  const ink = glyphsOnBand(image, band, band.axis, { threshold, zoom, end: band.end });
  const comb = findComb(ink, band.axis, band.pitch * zoom);
  if (!comb) return false;
  const { teeth } = cutTeeth(ink, band.axis, comb);
  const some = sampleOf(teeth);
  return teeth.length >= NUMBERS_MIN && (await readTeeth(model, [{ ink, teeth: some }])) && isCounted(some);
}

/** Some of a ruler's numbers, from all along it. */
function sampleOf(teeth: readonly RulerTooth[]): RulerTooth[] {
  const step = Math.max(1, Math.floor(teeth.length / SAMPLE));
  return teeth.filter((_, i) => i % step === 0);
}

/** Whether enough of the numbers in a sample say the same of where the first cell is. */
function isCounted(sample: readonly RulerTooth[]): boolean {
  const offsets = countEach(sample.map(({ cell, value, isSure }) => (isSure ? cell - value : null)));
  return Math.max(...offsets.values()) >= SAMPLE_VOTES;
}

/** A band's ink with the cells cut out of it. */
interface InkedTeeth {
  ink: RulerInk;
  teeth: readonly RulerTooth[];
}

/** Sets the numbers of all teeth in one run; false when the model fails. */
async function readTeeth(model: ModelSession, bands: readonly InkedTeeth[]): Promise<boolean> {
  const cells = bands.flatMap(({ ink, teeth }) =>
    teeth.flatMap(({ glyphs }) => glyphs.map((glyph) => rulerDigitCell(glyph, ink))),
  );
  const digits = await readDigitCells(model, cells);
  if (!digits) return false;
  let at = 0;
  for (const tooth of bands.flatMap(({ teeth }) => teeth)) {
    for (const { digit, sureness } of digits.slice(at, at + tooth.glyphs.length)) {
      tooth.value = tooth.value * 10 + digit;
      tooth.conf = Math.min(tooth.conf, sureness);
    }
    at += tooth.glyphs.length;
    tooth.isSure = tooth.conf >= SURE;
  }
  return true;
}

export const readingsOf = (teeth: readonly RulerTooth[]): RulerReading[] =>
  teeth.flatMap(({ cell, value, conf, centre, isSure }) =>
    isSure && value >= 1 && value <= 999 ? { cell, value, conf, place: centre } : [],
  );

export type Comb = Pick<RulerReadSet, 'phase' | 'pitch' | 'lastCell'> & { firstCell: number };

/** The cells in which the numbers stand, by the ink that is as large as a number. */
function findComb({ glyphs, w, h }: RulerInk, axis: Axis, expected: number): Comb | null {
  const depth = axis === 'X' ? h : w;
  const centres = glyphs
    .filter(({ first, last, nearest, furthest }) => {
      const length = last - first + 1;
      const across = furthest - nearest + 1;
      return length >= 0.18 * expected && length <= 0.98 * expected && across >= 2 && across <= 0.95 * depth;
    })
    .map(({ first, last }) => (first + last) / 2);
  if (centres.length < NUMBERS_MIN) return null;
  const { phase, teeth } = bestComb(centres, expected, 0.3);
  const pitch = teeth.length >= NUMBERS_MIN && fitTeeth(teeth)?.slope;
  if (!pitch || Math.abs(pitch - expected) / expected > PITCH_TOLERANCE) return null;
  const places = centres.map((centre) => Math.round((centre - phase) / pitch));
  return { phase, pitch, firstCell: Math.min(...places), lastCell: Math.max(...places) };
}

/** The stretch of a ruler's cell that can hold its number. */
export const zoneOf = ({ phase, pitch }: Pick<Comb, 'phase' | 'pitch'>, cell: number): [number, number] => {
  const centre = phase + cell * pitch;
  return [Math.round(centre - HALF_ZONE * pitch), Math.round(centre + HALF_ZONE * pitch)];
};

/** The cells of a ruler with the glyphs of their numbers. */
function cutTeeth(ink: RulerInk, axis: Axis, comb: Comb) {
  const teeth: RulerTooth[] = [];
  const unread: UnreadTooth[] = [];
  const length = axis === 'X' ? ink.w : ink.h;
  for (let cell = comb.firstCell; cell <= comb.lastCell; cell++) {
    const [from, to] = zoneOf(comb, cell);
    if (from < 0 || to >= length) {
      unread.push({ cell, isOutside: true });
      continue;
    }
    const zone =
      axis === 'X' ? { x0: from, x1: to, y0: 0, y1: ink.h - 1 } : { x0: 0, x1: ink.w - 1, y0: from, y1: to };
    const cut = glyphsIn({ ink: ink.ink, w: ink.w }, zone).filter((glyph) => isDigitSized(glyph, comb.pitch));
    const zoneInk = cut.reduce((sum, { inked }) => sum + inked, 0);
    const parts = cut.flatMap((glyph) => parted(ink, glyph, comb.pitch));
    if (parts.length > 5) unread.push({ cell, zoneInk });
    else if (parts.length) {
      const centre = comb.phase + cell * comb.pitch;
      const glyphs = inkiest(parts, DIGITS);
      teeth.push({ cell, centre, glyphs, zoneInk, value: 0, conf: 1, isSure: false });
    }
  }
  return { teeth, unread };
}

/** A digit cut apart by a watermark or a line leaves crumbs: the parts with the most ink are the number. */
const inkiest = (parts: readonly RulerGlyph[], digits: number): readonly RulerGlyph[] =>
  parts.length <= digits
    ? parts
    : [...parts]
        .sort((a, b) => b.inked - a.inked)
        .slice(0, digits)
        .sort((a, b) => a.x0 - b.x0);

function isDigitSized(glyph: RulerGlyph, pitch: number): boolean {
  const { w, h } = boxSize(glyph);
  return h >= 6 && w >= 3 && glyph.inked >= 8 && w <= 0.62 * pitch;
}

/** Ink in neighbouring columns of a zone, from left to right. */
function glyphsIn({ ink, w }: Pick<InkMask, 'ink' | 'w'>, { x0, x1, y0, y1 }: PixelBox): RulerGlyph[] {
  const found: RulerGlyph[] = [];
  let glyph: RulerGlyph | null = null;
  for (let x = x0; x <= x1; x++) {
    const column = columnInk(ink, w, x, y0, y1);
    if (!column.inked) {
      glyph = null;
      continue;
    }
    if (!glyph) {
      glyph = { x0: x, ...column, x1: x };
      found.push(glyph);
      continue;
    }
    glyph.x1 = x;
    glyph.inked += column.inked;
    glyph.y0 = Math.min(glyph.y0, column.y0);
    glyph.y1 = Math.max(glyph.y1, column.y1);
  }
  return found.filter(({ inked, y0: top, y1: bottom }) => inked >= 3 && bottom > top);
}

function columnInk(ink: Uint8Array, w: number, x: number, from: number, to: number) {
  const column = { inked: 0, y0: to, y1: from };
  for (let y = from; y <= to; y++) {
    if (!ink[y * w + x]) continue;
    if (!column.inked++) column.y0 = y;
    column.y1 = y;
  }
  return column;
}

/** Two digits that touch are cut where they hang together least. */
function parted(raster: RulerInk, glyph: RulerGlyph, pitch: number): RulerGlyph[] {
  const { w, h } = boxSize(glyph);
  if (!(w > 0.34 * pitch || (w >= 8 && w > 0.92 * h))) return [glyph];
  let valley = -1;
  let least = Math.max(2, 0.3 * h);
  for (let x = glyph.x0 + 2; x <= glyph.x1 - 2; x++) {
    const { inked } = columnInk(raster.ink, raster.w, x, glyph.y0, glyph.y1);
    if (inked < least || (valley < 0 && inked === least)) [valley, least] = [x, inked];
  }
  if (valley < 0) return [glyph];
  const mask = { ink: raster.ink, w: raster.w };
  const parts = [boxedInk(mask, { ...glyph, x1: valley - 1 }), boxedInk(mask, { ...glyph, x0: valley })];
  return parts.every((part) => boxSize(part).w >= 3 && part.inked >= 8) ? parts : [glyph];
}

function boxedInk({ ink, w }: Pick<InkMask, 'ink' | 'w'>, { x0, x1, y0, y1 }: PixelBox): RulerGlyph {
  const box = { x0, x1, y0: y1, y1: y0, inked: 0 };
  for (let x = x0; x <= x1; x++) {
    const column = columnInk(ink, w, x, y0, y1);
    if (!column.inked) continue;
    box.inked += column.inked;
    box.y0 = Math.min(box.y0, column.y0);
    box.y1 = Math.max(box.y1, column.y1);
  }
  return box;
}

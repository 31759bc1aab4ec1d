import { normCode } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { luma601, lumaIn } from '../../image/luma.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import { bodyColour, nearestBead, SAME_BEAD } from './body.ts';
import type { ChipRow, ChipStrip } from './find-strip.ts';
import { holeInInk } from './holes.ts';
import { digitCellOf, type PaperPrint } from './paper-digits.ts';
import {
  type ChipQuantity,
  type CodeBox,
  leastSure,
  numberOf,
  type PrintedDigit,
  readDigits,
} from './quantity.ts';
import { digitsInBand, digitsInLine } from './under-chip.ts';

export interface BandModels {
  /** Reads digits on white bands. */
  band: ModelSession;
  /** Reads digits of text lines; the other one where there is none. */
  line: ModelSession | null;
}

/** One chip with the digits found under it. */
interface Chip {
  code: string;
  body: Rgb;
  print: PaperPrint;
  /** They stand in a text line of their own, below an empty band. */
  inLine: boolean;
  /** The one code that was read on the chip, and how far its bead's colour is from that of `code`. */
  read: CodeBox | null;
  apart: number;
  isNamedByCode: boolean;
  digits: PrintedDigit[];
}

const FEWEST_CHIPS = 3;
const WITH_BAND = 0.6;
const PAPER = 195;
const INK = 160;
const SURE = 0.75;
/** A digit alone, and one that adds to a sum, must be surer. */
const SURE_ALONE = 0.9;
const LOOPLESS = [1, 2, 3, 5, 7];

/**
 * Reads quantities printed under chips: on a white band that joins the chip, or in a line of text below an empty one.
 * Several chips may carry one code; their quantities add up.
 */
export async function readQuantitiesUnder(
  ctx: EngineContext,
  image: PixelImage,
  strip: ChipStrip,
  models: BandModels,
  codeBoxes: readonly CodeBox[],
): Promise<ChipQuantity[]> {
  const chips = findChips(ctx, image, strip, codeBoxes);
  const readAll = async (some: Chip[], model: ModelSession) => {
    const read = await readDigits(
      model,
      some.flatMap(({ print }) => print.digits.map((digit) => digitCellOf(print, digit))),
    );
    for (const chip of some) chip.digits = read.splice(0, chip.print.digits.length);
  };
  await readAll(
    chips.filter(({ inLine }) => !inLine),
    models.band,
  );
  await readAll(
    chips.filter(({ inLine }) => inLine),
    models.line ?? models.band,
  );
  for (const chip of chips) {
    doubtLoops(chip);
    if (ctx.setting('QTY_S221_LEADDROP')) dropPrefix(chip);
    if (ctx.setting('QTY_S221_POSCODE')) preferReadCode(chip);
  }
  const codes = new Set(chips.map(({ code }) => code));
  return [...codes].flatMap((code) => addUp(chips.filter((chip) => chip.code === code)) ?? []);
}

function findChips(
  ctx: EngineContext,
  image: PixelImage,
  strip: ChipStrip,
  codeBoxes: readonly CodeBox[],
): Chip[] {
  const rows = [...strip.rows].sort((a, b) => a.by0 - b.by0);
  const textLines = new Set<ChipRow>();
  return rows.flatMap((row, i) => {
    const { by0, by1, chips } = row;
    if (textLines.has(row) || chips.length < FEWEST_CHIPS) return [];
    const next = rows[i + 1];
    const end = Math.min(
      next ? next.by0 - 2 : image.h - 1,
      by1 + Math.round(1.7 * (by1 - by0 + 1)),
      image.h - 1,
    );
    const places = chips.map(([x0, x1]) => ({ x0, x1, y0: by0, y1: by1 }));
    const bands = places.map((place) => findBand(image, place, end));
    if (bands.filter(Boolean).length < Math.ceil(WITH_BAND * chips.length)) return [];
    return places.flatMap((place, at) => {
      const band = bands[at];
      const named = band && nameChip(ctx, image, place, codeBoxes);
      if (!named) return [];
      const inLine =
        ctx.setting('QTY_S221_TEXTROW') && next && isTextLine(next, place, band.y1) && isEmpty(image, band);
      if (inLine) textLines.add(next);
      const print = inLine ? digitsInLine(ctx, image, place, next) : digitsInBand(ctx, image, band);
      return print ? [{ ...named, print, inLine, digits: [] }] : [];
    });
  });
}

/** The white band that begins close under a chip, less its rim; null for one too low to carry print. */
function findBand(image: PixelImage, { x0, x1, y1 }: PixelBox, end: number): PixelBox | null {
  const width = x1 - x0 + 1;
  if (width < 12) return null;
  const left = Math.round(x0 + 0.14 * width);
  const right = Math.round(x1 - 0.14 * width);
  const brightness = (y: number) =>
    upperMedian(lumaIn(image, { x0: left, x1: right, y0: y, y1: y }).filter((_, i) => i % 2 === 0));
  let top = y1 + 1;
  while (top <= end && brightness(top) < PAPER) if (++top > y1 + 11) return null;
  let bottom = top;
  while (bottom <= end && brightness(bottom) >= PAPER) bottom++;
  return bottom - top < 10 ? null : { x0: left, x1: right, y0: top + 2, y1: bottom - 3 };
}

function nameChip(
  { setting }: EngineContext,
  image: PixelImage,
  place: PixelBox,
  codeBoxes: readonly CodeBox[],
) {
  const body = bodyColour(image, place);
  const bead = nearestBead(body);
  if (!bead) return null;
  const onChip = codeBoxes.filter(({ box }) => {
    const [x, y] = [(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2];
    return x >= place.x0 - 4 && x <= place.x1 + 4 && y >= place.y0 - 4 && y <= place.y1 + 4;
  });
  const read = new Set(onChip.map(({ code }) => code)).size === 1 ? onChip[0] : null;
  const isStrange = bead.distance > SAME_BEAD;
  if (isStrange && !(read && setting('QTY_S221_SCANHANG'))) return null;
  const code = isStrange && read ? read.code : bead.code;
  const [own, other] = [normCode(code) && MARD.get(code), read && MARD.get(read.code)];
  const apart = own && other && read?.code !== code ? colourDistance(own, other) : Number.POSITIVE_INFINITY;
  return { code, body, read, apart, isNamedByCode: isStrange };
}

/** Whether a row found below a chip's band isn't of chips but of print. */
function isTextLine({ by0, by1, chips }: ChipRow, chip: PixelBox, bandEnd: number): boolean {
  // The band was taken less its rim.
  const below = by0 - (bandEnd + 2);
  const width = upperMedian(chips.map(([x0, x1]) => x1 - x0 + 1));
  return (
    below >= 0 &&
    below <= 20 &&
    by1 - by0 + 1 <= Math.round(0.6 * (chip.y1 - chip.y0 + 1)) &&
    chips.length >= FEWEST_CHIPS &&
    width <= 0.5 * (chip.x1 - chip.x0 + 1)
  );
}

function isEmpty({ rgb, w }: PixelImage, { x0, x1, y0, y1 }: PixelBox): boolean {
  for (let y = y0; y <= y1; y += 2) {
    for (let x = x0; x <= x1; x += 2) {
      const i = (y * w + x) * 3;
      if (luma601(rgb[i], rgb[i + 1], rgb[i + 2]) < INK) return false;
    }
  }
  return true;
}

/** A glyph with a loop is none of the digits without one, however sure the model is. */
function doubtLoops({ print, digits, inLine }: Chip): void {
  if (inLine) return;
  for (const [i, digit] of digits.entries()) {
    if (digit.sure < SURE || !LOOPLESS.includes(digit.digit) || !holeInInk(print, print.digits[i])) continue;
    digit.sure = 0.5;
  }
}

/** What stands first and is no digit may be a prefix, or a digit after all: then only the grid can confirm the rest. */
function dropPrefix(chip: Chip): void {
  if (chip.digits.length < 2 || chip.digits[0].sure >= 0.45) return;
  chip.digits = chip.digits.slice(1).map((digit) => ({ ...digit, sure: Math.min(digit.sure, 0.7) }));
}

/** Of two beads with nearly one colour the one read on the chip is right, when its quantity is about the one read here. */
function preferReadCode(chip: Chip): void {
  const { read, apart, digits } = chip;
  if (!read || read.quantity === null || apart > 25) return;
  const number = numberOf(digits);
  if (number < 0.5 * read.quantity || number > 2 * read.quantity) return;
  chip.code = read.code;
  chip.isNamedByCode = true;
}

/** What the chips of one code say together; null when one of several can't be read surely. */
function addUp(chips: readonly Chip[]): ChipQuantity | null {
  const [{ code, body, digits, read }] = chips;
  const isNamedByCode = chips.some((chip) => chip.isNamedByCode);
  if (chips.length === 1)
    return { code, body, digits, by: 'band', isNamedByCode, readCode: read?.code ?? null };
  const isSure = ({ digits }: Chip) => leastSure(digits) >= (digits.length === 1 ? SURE_ALONE : SURE);
  if (!chips.every(isSure)) return null;
  const sum = chips.reduce((total, { digits }) => total + numberOf(digits), 0);
  const others = new Set(chips.flatMap(({ read }) => read?.code ?? []));
  const readCode = others.size === 1 && others.has(code) ? code : null;
  return { code, body, digits: [], sum, by: 'band', isNamedByCode, readCode };
}

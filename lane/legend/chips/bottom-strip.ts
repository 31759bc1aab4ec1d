import { topProbability } from '../../cells/logits.ts';
import { blankProbability, classesOf, LETTER_CLASSES, scoreCells } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import { LETTERS, normCode } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { glyphCell } from '../../glyph/glyph-cell.ts';
import { boxSize, type PixelBox, unite } from '../../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { nearestBead, SAME_BEAD } from './body.ts';
import { withoutBrackets } from './capsule-digits.ts';
import { type PrintedChip, readPrint } from './chip-print.ts';
import type { ChipRow, ChipStrip } from './find-strip.ts';
import { digitCellOf, findPaperDigits } from './paper-digits.ts';
import { type PrintedDigit, readDigits } from './quantity.ts';

export interface StripModels {
  /** Reads whole codes. */
  code: ModelSession | null;
  /** Reads single digits. */
  digit: ModelSession | null;
}

export interface StripChip {
  code: string;
  body: Rgb;
  /** Null where no quantity is printed. */
  digits: PrintedDigit[] | null;
}

export interface StripReading {
  chips: StripChip[];
  /** Codes surely read on chips, of which the grid shows hardly a bead. */
  refused: { code: string; body: Rgb }[];
}

const FEWEST_CHIPS = 3;
const TEXT_SHARE = 0.6;
/** Rulers and watermarks have one colour, legends don't. */
const COLOURFUL = 60;
const FEWEST_BEADS = 3;
const MOST_DIGITS = 4;
/** How far right of the last chip its quantity may end. */
const LAST_GAP = 90;

/**
 * Reads a legend whose chips carry their code, with the quantity behind it in brackets or on the paper right of the chip.
 * `counts` says how often the grid shows each code.
 */
export async function readCodedStrip(
  ctx: EngineContext,
  image: PixelImage,
  strip: ChipStrip,
  models: StripModels,
  counts: ReadonlyMap<string, number>,
): Promise<StripReading> {
  const reading: StripReading = { chips: [], refused: [] };
  for (const row of strip.rows) {
    const places = row.chips.map(([x0, x1]) => ({ x0, x1, y0: row.by0, y1: row.by1 }));
    const printed = places.map((box) => readPrint(ctx, image, box));
    if (!isLegendRow(printed)) continue;
    const codes = models.code ? await readCodes(models.code, printed) : printed.map(() => null);
    const cells = printed.map((chip, i) => (chip ? quantityCells(image, chip, row, i, !!models.code) : []));
    const digits = models.digit ? await readDigits(models.digit, cells.flat()) : [];
    let at = 0;
    for (const [i, chip] of printed.entries()) {
      const own = digits.slice(at, at + cells[i].length);
      at += cells[i].length;
      if (!chip) continue;
      const code = nameChip(chip, codes[i]);
      if (!code) continue;
      const { body } = chip;
      if ((counts.get(code) ?? 0) >= FEWEST_BEADS) {
        reading.chips.push({ code, body, digits: own.length ? own : null });
      } else if (codes[i] && codes[i].sure >= 0.9) reading.refused.push({ code, body });
    }
  }
  return reading;
}

const textParts = ({ words }: PrintedChip): number => words.flat().length;

function isLegendRow(chips: readonly (PrintedChip | null)[]): boolean {
  const usable = chips.filter((chip) => chip !== null);
  const withText = usable.filter((chip) => textParts(chip) >= 2);
  if (chips.length < FEWEST_CHIPS || withText.length < Math.ceil(TEXT_SHARE * chips.length)) return false;
  return usable.some(({ body }) =>
    usable.some(
      (other) => body.reduce((sum, value, i) => sum + Math.abs(value - other.body[i]), 0) >= COLOURFUL,
    ),
  );
}

interface ReadCode {
  letter: string;
  number: number;
  sure: number;
  /** Pieces of print behind the letter. */
  digits: number;
}

async function readCodes(
  model: ModelSession,
  chips: readonly (PrintedChip | null)[],
): Promise<(ReadCode | null)[]> {
  const cells = chips.map((chip) => (chip && textParts(chip) >= 2 ? codeCell(chip) : null));
  const found = cells.filter((cell) => cell !== null);
  if (!found.length) return cells.map(() => null);
  const scores = await scoreCells(model, found, CELL);
  let next = 0;
  return cells.map((cell, i) => {
    const chip = chips[i];
    if (!cell || !chip) return null;
    const at = next++;
    if ((blankProbability(scores, at) ?? 0) >= 0.5) return null;
    const { letter, number } = classesOf(scores, at);
    return {
      letter: LETTERS[letter],
      number,
      sure: topProbability(scores.letters, at * LETTER_CLASSES, LETTER_CLASSES),
      digits: chip.words[0].length - 1,
    };
  });
}

function codeCell({ words: [code], mask }: PrintedChip): CellPatch | null {
  const box = unite(code);
  const { w, h } = boxSize(box);
  return w > 60 || w < 5 || h > mask.h - 2 ? null : glyphCell(mask, box);
}

/** The digits behind the code, or else those on the paper up to the next chip. */
function quantityCells(
  image: PixelImage,
  { words, mask, box }: PrintedChip,
  { chips, by0, by1 }: ChipRow,
  at: number,
  knowsCodes: boolean,
): CellPatch[] {
  const behind = words
    .slice(1)
    .flat()
    .filter((part) => boxSize(part).h >= 5 && part.pts.length >= 4);
  const trailing = knowsCodes ? withoutBrackets(behind) : [];
  if (trailing.length && trailing.length <= MOST_DIGITS) {
    return trailing.map((part) => glyphCell(mask, part));
  }
  const end = at + 1 < chips.length ? chips[at + 1][0] - 1 : Math.min(image.w - 1, box.x1 + LAST_GAP);
  const gap: PixelBox = { x0: box.x1 + 1, x1: end, y0: by0, y1: by1 };
  const print = boxSize(gap).w >= 4 ? findPaperDigits(image, gap) : null;
  return print && print.digits.length <= MOST_DIGITS
    ? print.digits.map((digit) => digitCellOf(print, digit))
    : [];
}

/** A chip's code as printed, or by its colour where that can't be right. Null for colours without such a code. */
function nameChip({ body }: PrintedChip, read: ReadCode | null): string | null {
  const isColoured = Math.max(...body) - Math.min(...body) >= 40;
  // The beads under H are grey; and a number with more digits than were read has lost one.
  const isRight =
    read !== null &&
    read.sure >= 0.6 &&
    !(read.letter === 'H' && isColoured) &&
    read.digits <= String(read.number).length;
  if (isRight) return read.letter + read.number;
  const bead = nearestBead(body);
  return bead && bead.distance <= SAME_BEAD ? normCode(bead.code) : null;
}

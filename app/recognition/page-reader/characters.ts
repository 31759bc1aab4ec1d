import { upperMedian } from '../../../lane/math/numeric.ts';
import { DIGITS, formsOf, GLYPHS, type Glyph } from './font.ts';
import { type Frame, findPrint, type Piece, type Pixels, type Print, pieceOf, runsOf } from './print.ts';

export interface CharacterOptions {
  /** What is less like its best glyph is left out. */
  mostCost: number;
  /** Shares of ink in a character's box: less is dust, more a block of colour. */
  leastFill: number;
  mostFill: number;
  /** Only digits, in all the forms that quantities are printed in, parted from a lower x before them. What is neither gives "?". */
  onlyDigits?: boolean;
}

const LEAST_SIDE = 6;
/** A gap wider than this share of a usual character parts two words. */
const WORD_GAP = 0.55;
/** What is lower than this share of the digits beside it is none, but the x of "x12". */
const LOW = 0.82;

const heightOf = ({ top, bottom }: Piece): number => bottom - top;

/**
 * Reads a line of print that is larger than the codes in cells, such as a legend's, character by character. Words are
 * parted by single spaces; null when nothing is read.
 */
export function readCharacters(picture: Pixels, frame: Frame, options: CharacterOptions): string | null {
  if (Math.min(frame.width, frame.height) < LEAST_SIDE) return null;
  const print = findPrint(picture, frame);
  if (!print) return null;
  const parts = splitTouching(runsOf(print.columns));
  // Of the whole line: beside a narrow 1, an ordinary gap looks wide.
  const usual = upperMedian(parts.map(([from, to]) => to - from));
  const pieces = parts
    .map(([from, to]) => pieceOf(print, from, to, 4))
    .filter((piece) => piece !== null && piece.right - piece.left >= 2) as Piece[];
  const digitHeight = upperMedian(pieces.map(heightOf));
  let text = '';
  let end: number | null = null;
  for (const piece of pieces) {
    const isLow = options.onlyDigits && heightOf(piece) < LOW * digitHeight;
    const character = isLow ? ' ' : characterOf(print, piece, options);
    if (character) {
      if (end !== null && piece.left - end > WORD_GAP * usual) text += ' ';
      text += character;
    }
    end = piece.right;
  }
  return text.trim().replace(/ +/g, ' ') || null;
}

/** A run several times as wide as the others holds as many characters. */
function splitTouching(runs: [number, number][]): [number, number][] {
  const usual = upperMedian(runs.map(([from, to]) => to - from));
  return runs.flatMap(([from, to]) => {
    const width = to - from;
    const count = Math.round(width / usual);
    if (count < 2 || width < 4 * count) return [[from, to]];
    const cut = (part: number) => from + Math.round((part * width) / count);
    return Array.from({ length: count }, (_, part): [number, number] => [cut(part), cut(part + 1)]);
  });
}

function characterOf(print: Print, piece: Piece, options: CharacterOptions): string | null {
  const { left, right, top, bottom } = piece;
  let ink = 0;
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) ink += print.mask[y * print.width + x];
  }
  const fill = ink / ((right - left) * (bottom - top));
  if (fill < options.leastFill || fill > options.mostFill) return null;
  let [best, cost] = ['', Number.POSITIVE_INFINITY];
  for (const name of options.onlyDigits ? DIGITS : GLYPHS) {
    for (const form of formsOf(name, options.onlyDigits === true)) {
      const price = coverageCost(print, piece, form);
      if (price < cost) [best, cost] = [name, price];
    }
  }
  if (cost <= options.mostCost) return best;
  return options.onlyDigits ? '?' : null;
}

const ASPECT_WEIGHT = 0.35;

/**
 * How unlike a glyph the print is when it is reduced to twice the font's own resolution. Shades stay: an 8 whose left
 * gaps are blurred is still no B.
 */
function coverageCost(print: Print, piece: Piece, form: Glyph): number {
  const [columns, rows] = [2 * form.width, 2 * form.height];
  const width = piece.right - piece.left;
  const height = piece.bottom - piece.top;
  let best = Number.POSITIVE_INFINITY;
  for (let dy = -1; dy <= 1; dy++) {
    for (let dx = -1; dx <= 1; dx++) {
      let sum = 0;
      for (let row = 0; row < rows && sum < best; row++) {
        const top = piece.top + dy + (row * height) / rows;
        for (let column = 0; column < columns; column++) {
          const left = piece.left + dx + (column * width) / columns;
          const covered = coverage(print, left, left + width / columns, top, top + height / rows);
          sum += Math.abs(covered - form.ink[(row >> 1) * form.width + (column >> 1)]);
        }
      }
      if (sum < best) best = sum;
    }
  }
  const seen = width / height;
  const drawn = form.width / form.height;
  return best / (columns * rows) + (ASPECT_WEIGHT * Math.abs(seen - drawn)) / Math.max(seen, drawn);
}

/** Share of printed pixels in a small rectangle, of which at least one is looked at. */
function coverage(
  { mask, width, height }: Print,
  left: number,
  right: number,
  top: number,
  bottom: number,
): number {
  const [x0, y0] = [Math.floor(left), Math.floor(top)];
  const x1 = Math.max(x0 + 1, Math.ceil(right));
  const y1 = Math.max(y0 + 1, Math.ceil(bottom));
  let ink = 0;
  for (let y = Math.max(0, y0); y < Math.min(height, y1); y++) {
    for (let x = Math.max(0, x0); x < Math.min(width, x1); x++) ink += mask[y * width + x];
  }
  return ink / ((x1 - x0) * (y1 - y0));
}

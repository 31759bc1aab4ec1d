import type { InkComponent } from '../../glyph/ink.ts';
import { boxSize, type PixelBox, unite } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { StripImage } from './strip-image.ts';

/** The largest print that can be a code. */
const LARGEST = { w: 45, h: 26 };

export const fitsCode = (box: PixelBox, narrowest: number): boolean => {
  const { w, h } = boxSize(box);
  return w >= narrowest && w <= LARGEST.w && h <= LARGEST.h;
};

export const moved = (box: PixelBox, dx: number, dy: number): PixelBox => ({
  x0: box.x0 + dx,
  x1: box.x1 + dx,
  y0: box.y0 + dy,
  y1: box.y1 + dy,
});

/** The brightness of a strip's pixels inside a box, row by row. */
export function levelsIn({ brightness, w }: StripImage, { x0, x1, y0, y1 }: PixelBox): Float32Array {
  const width = x1 - x0 + 1;
  const levels = new Float32Array(width * (y1 - y0 + 1));
  for (let y = y0; y <= y1; y++) {
    levels.set(brightness.subarray(y * w + x0, y * w + x1 + 1), (y - y0) * width);
  }
  return levels;
}

/** Print whose pieces stand at most `gap` columns apart, word by word. */
export function joinWords<Piece extends PixelBox>(pieces: readonly Piece[], gap: number): Piece[][] {
  const words: Piece[][] = [];
  for (const piece of fromLeft(pieces)) {
    const word = words.at(-1);
    if (word && piece.x0 - word[word.length - 1].x1 <= gap) word.push(piece);
    else words.push([piece]);
  }
  return words;
}

/** Print in stretches that can be read as lines: a wider gap confuses the model. */
export function stretchesOf(pieces: readonly PixelBox[]): PixelBox[] {
  const height = upperMedian(pieces.map((piece) => boxSize(piece).h));
  return joinWords(pieces, 1.8 * height).map(unite);
}

export const fromLeft = <Piece extends PixelBox>(pieces: readonly Piece[]): Piece[] =>
  pieces.toSorted((a, b) => a.x0 - b.x0);

/**
 * Parts "H12(34)" at its opening bracket, which is thin and higher than the letters before it; null where none shows. The
 * quantity comes without its brackets.
 */
export function partAtBracket<Piece extends PixelBox>(
  pieces: readonly Piece[],
): { code: Piece[]; quantity: Piece[] } | null {
  const line = fromLeft(pieces);
  const isBracket = (piece: PixelBox, letters: readonly PixelBox[]) => {
    const { w, h } = boxSize(piece);
    return w <= 0.45 * h && h >= 1.12 * upperMedian(letters.map((letter) => boxSize(letter).h));
  };
  const open = line.findIndex((piece, i) => i > 0 && isBracket(piece, line.slice(0, i)));
  if (open < 0) return null;
  const code = line.slice(0, open);
  const rest = line.slice(open + 1);
  const close = rest.findIndex((piece, i) => i > 0 && isBracket(piece, [...code, ...rest.slice(0, i)]));
  return { code, quantity: close < 0 ? rest : rest.slice(0, close) };
}

/**
 * Leaves out the brackets around a quantity by their thinness alone. `gone` are marks that were taken out before; where
 * one of them stood at an end, that was the bracket, and a thin mark is a 1.
 */
export function withoutBrackets<Piece extends PixelBox>(
  pieces: readonly Piece[],
  gone: readonly PixelBox[] = [],
): Piece[] {
  if (!pieces.length) return [];
  const isThin = (piece: PixelBox) => {
    const { w, h } = boxSize(piece);
    return w < 0.55 * h;
  };
  const isOpen = !gone.some(({ x1 }) => x1 < pieces[0].x0);
  const isUnclosed = !gone.some(({ x0 }) => x0 > pieces[pieces.length - 1].x1);
  let kept = [...pieces];
  if (kept.length > 1 && isOpen && isThin(kept[0])) kept = kept.slice(1);
  if (kept.length > 1 && isUnclosed && isThin(kept[kept.length - 1])) kept = kept.slice(0, -1);
  return kept;
}

export const isAtLeast =
  (width: number, height: number, pixels: number) =>
  (piece: InkComponent): boolean => {
    const { w, h } = boxSize(piece);
    return w >= width && h >= height && piece.pts.length >= pixels;
  };

/*
 * Turns a badge's box into a strip item: the levels inside the rim become an ink mask, the mask
 * becomes pieces, and the pieces are parted into code and quantity. Masks and pieces count from
 * the corner of the inner box, so boxes are moved back to the strip's coordinates before they
 * leave. Print that doesn't fit a code still gives an item, with its parts null.
 */
import { glyphCell } from '../../glyph/glyph-cell.ts';
import { type InkComponent, type InkMask, inkByLevel, inkComponents } from '../../glyph/ink.ts';
import { minorityInk } from '../../glyph/minority-ink.ts';
import { boxSize, type PixelBox, unite } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import { bodyColour } from '../chips/body.ts';
import { takeInTraces } from '../lines/print.ts';
import type { PrintParts, StripItem } from './item.ts';
import { fitsCode, isAtLeast, joinWords, levelsIn, moved, partAtBracket, withoutBrackets } from './pieces.ts';
import type { StripImage } from './strip-image.ts';

/** So far a badge's rounded rim reaches into it. */
const RIM = 5;
const WORD_GAP = 3;
/**
 * With more digits than this the quantity is left empty, not cut short.
 */
const MOST_DIGITS = 4;

/** Cuts out what is printed on a badge; null when that is nothing. */
export function cutBadge(image: StripImage, box: PixelBox): StripItem | null {
  const inner = { x0: box.x0 + RIM, x1: box.x1 - RIM, y0: box.y0 + RIM, y1: box.y1 - RIM };
  // With the rim taken off both sides, a box needs at least 31 by 19 pixels to get past here.
  if (inner.x1 - inner.x0 < 20 || inner.y1 - inner.y0 < 8) return null;
  const levels = levelsIn(image, inner);
  const mask = minorityInk(levels, boxSize(inner).w);
  const pieces = inkComponents(mask.ink, mask.w, mask.h)
    .filter(isAtLeast(1, 4, 6))
    .filter((piece) => !isRing(mask, piece) && !isCorner(mask, piece));
  if (!pieces.length) return null;
  const parts = partsOf(mask, pieces);
  const glyph = parts && moved(parts.glyph, inner.x0, inner.y0);
  return {
    box,
    print: [moved(lineOf(mask, levels, pieces), inner.x0, inner.y0)],
    parts: parts && glyph && { ...parts, glyph },
    colour: bodyColour(image, box),
    row: 0,
  };
}

/** The whole line, with thin letters that are too faint to count as ink. */
function lineOf({ ink, w, h }: InkMask, levels: Float32Array, pieces: readonly InkComponent[]): PixelBox {
  // The median is the ground as long as print covers less than half of the badge.
  const ground = upperMedian(levels);
  const contrast = levels.reduce(
    (most, level, i) => (ink[i] ? Math.max(most, Math.abs(level - ground)) : most),
    0,
  );
  // With a ground of 200 and the strongest ink at 40 the contrast is 160, so whatever differs by
  // more than 40 counts as a trace.
  const traces = inkByLevel(levels, (level) => Number(Math.abs(level - ground) > 0.25 * contrast));
  const line = unite(pieces);
  takeInTraces({ ink: traces, w, h }, line);
  return line;
}

function partsOf(mask: InkMask, pieces: readonly InkComponent[]): PrintParts | null {
  // A bracket is the surer place to part the print; gaps between words serve when partAtBracket
  // finds none.
  const { code, quantity } = partAtBracket(pieces) ?? partWords(pieces);
  const glyph = unite(code);
  if (!fitsCode(glyph, 5)) return null;
  const digits = quantity.filter(isAtLeast(2, 5, 6));
  return {
    glyph,
    code: glyphCell(mask, glyph),
    faintCode: null,
    faintParts: 0,
    digits: digits.length > MOST_DIGITS ? [] : digits.map((digit) => glyphCell(mask, digit)),
  };
}

function partWords(pieces: readonly InkComponent[]) {
  // The second word is the quantity and later words are dropped; with one word the quantity is
  // empty.
  const [code, quantity = []] = joinWords(pieces, WORD_GAP);
  return { code, quantity: withoutBrackets(quantity) };
}

/** Paper beside a round end. */
const isCorner = ({ w, h }: InkMask, { x0, x1, y0, y1 }: PixelBox): boolean =>
  (x0 === 0 || x1 === w - 1) && (y0 === 0 || y1 === h - 1);

/** An outline drawn along the badge's edge. */
function isRing({ ink, w }: InkMask, piece: InkComponent): boolean {
  // A piece of 40 by 20 has 116 pixels along its box and is a ring if over 63.8 of them are ink
  // and under 86.4 lie two or more pixels deep. Depth 1 counts for neither, so a thicker line
  // still passes. Ink of other pieces inside the box counts as well, which is why some is allowed.
  const { w: width, h: height } = boxSize(piece);
  if (width < 20 || height < 14) return false;
  let [outline, inside] = [0, 0];
  for (let y = piece.y0; y <= piece.y1; y++) {
    for (let x = piece.x0; x <= piece.x1; x++) {
      if (!ink[y * w + x]) continue;
      const depth = Math.min(x - piece.x0, piece.x1 - x, y - piece.y0, piece.y1 - y);
      if (depth === 0) outline++;
      else if (depth >= 2) inside++;
    }
  }
  return outline > 0.55 * (2 * width + 2 * height - 4) && inside < 0.15 * (width - 4) * (height - 4);
}

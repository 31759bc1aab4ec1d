import { cutDigits } from '../../glyph/cut-digits.ts';
import { glyphCell } from '../../glyph/glyph-cell.ts';
import { type InkMask, inkComponents } from '../../glyph/ink.ts';
import { partLevels } from '../../glyph/minority-ink.ts';
import { lumaIn } from '../../image/luma.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';

/** Print has no colour of its own; what runs over from chips beside it has. */
const GREY = 40;
const WHITE = 245;
/** Width of a digit as a share of its height, and from how many such widths on a piece holds several digits. */
const ASPECT = 0.62;
const MERGED = 1.45;

/** Dark print on paper, in pixels of its window. */
export interface PaperPrint extends InkMask {
  /** How dark each pixel is, up to 1. */
  strength: Float32Array;
  /** One box for each digit, left to right. */
  digits: PixelBox[];
}

/** What may be a number in a window of bright paper; null when it is empty or anything but paper. */
export function findPaperDigits(image: PixelImage, window: PixelBox): PaperPrint | null {
  const { w, h } = boxSize(window);
  const levels = lumaIn(image, window);
  const { threshold } = partLevels(levels);
  const isDark = levels.map((level) => Number(level <= threshold));
  const dark = isDark.reduce((sum, one) => sum + one, 0);
  if (!dark || dark >= levels.length / 2) return null;

  const { rgb, w: imageW } = image;
  const ink = Uint8Array.from(isDark, (one, i) => {
    const at = ((window.y0 + Math.floor(i / w)) * imageW + window.x0 + (i % w)) * 3;
    const [red, green, blue] = rgb.subarray(at, at + 3);
    return one && Math.max(red, green, blue) - Math.min(red, green, blue) < GREY ? 1 : 0;
  });
  const deepest = Math.max(1, WHITE - levels.reduce((least, level) => Math.min(least, level), WHITE));
  const strength = levels.map((level) => Math.max(0, (WHITE - level) / deepest));

  const glyphs = inkComponents(ink, w, h)
    .filter((glyph) => {
      const size = boxSize(glyph);
      return glyph.pts.length >= 4 && size.h >= 5 && size.h <= h - 2 && size.w >= 2;
    })
    .sort((a, b) => a.x0 - b.x0);
  const digitWidth = Math.max(2, ASPECT * upperMedian(glyphs.map((glyph) => boxSize(glyph).h)));
  const mask = { ink, w, h };
  const digits = glyphs.flatMap(({ pts: _, ...box }) =>
    boxSize(box).w > Math.max(4, MERGED * digitWidth) ? cutDigits(mask, box, digitWidth, 3) : [box],
  );
  return { ...mask, strength, digits };
}

/** One digit as the digit models know it. */
export const digitCellOf = ({ strength, w }: PaperPrint, digit: PixelBox): CellPatch =>
  glyphCell({ ink: strength, w }, digit);

import type { InkComponent } from '../../glyph/ink.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';

/** Only bars as low as that stand so close that a blurred gap joins them. */
const HIGHEST = 24;
/** Bars carry a code and a quantity, so they are neither shorter nor longer than that many times their height. */
const SHORTEST = 2;
const LONGEST = 6;
/** How much wider or narrower than others a bar may look. */
const ALIKE = 0.1;
/** A gap between bars is narrower than that share of a bar. */
const WIDEST_GAP = 0.25;
/** So much of a bar's upper and lower edge is there. */
const WHOLE = 0.8;

const widthOf = (box: PixelBox): number => boxSize(box).w;

/** Several low bars, or one. */
export const isLow = (field: PixelBox): boolean => {
  const { w, h } = boxSize(field);
  return h >= 6 && h <= HIGHEST && w >= SHORTEST * h;
};

/** Words of small print blur to fields, too, but with ragged edges. `w` is the picture's width. */
export const hasWholeEdges = (field: InkComponent, w: number): boolean =>
  [field.y0 + 1, field.y1 - 1].every((row) => {
    const found = field.pts.reduce((sum, pixel) => sum + Number(Math.floor(pixel / w) === row), 0);
    return found >= WHOLE * widthOf(field);
  });

/**
 * A key's low bars. Several that hang together are as wide as so many single ones, of which `single` says how many there
 * are.
 */
export function findLowBars(fields: readonly PixelBox[]): { bars: PixelBox[]; single: number } {
  const low = fields.filter(isLow);
  const alone = low.filter((field) => widthOf(field) <= LONGEST * boxSize(field).h);
  const countLike = (width: number) =>
    alone.filter((other) => Math.abs(widthOf(other) - width) <= ALIKE * width).length;
  const usual = alone
    .map(widthOf)
    .reduce((best, width) => (countLike(width) > countLike(best) ? width : best), 0);
  if (!usual) return { bars: [], single: 0 };
  const bars = low.flatMap((field) => {
    const parts = partsOf(field, usual);
    return parts.length || !alone.includes(field) ? parts : [field];
  });
  return { bars: bars.map(({ x0, x1, y0, y1 }) => ({ x0, x1, y0, y1 })), single: countLike(usual) };
}

/** The bars of a field that is several of them side by side; none where it is no such row. */
function partsOf(field: PixelBox, usual: number): PixelBox[] {
  const width = widthOf(field);
  const count = Math.floor(width / usual + ALIKE);
  const gap = (width - count * usual) / (count - 1);
  if (count < 2 || gap > WIDEST_GAP * usual) return [];
  const starts = Array.from({ length: count }, (_, i) => Math.round(field.x0 + i * (usual + gap)));
  return starts.map((x0) => ({ ...field, x0, x1: x0 + usual - 1 }));
}

import { boxSize, type PixelBox } from '../glyph/ink.ts';

/** Only bars as low as that stand so close that a blurred gap joins them. */
const HIGHEST = 24;
/** How much wider or narrower than others a bar may look. */
const ALIKE = 0.1;
/** So many bars of one width are no chance. */
const FEWEST = 4;

/** Words of small print blur to what looks like bars, but not as solid. */
const SOLID = 0.8;

/** What hangs together on the paper. */
export interface PaperField extends PixelBox {
  /** The share of its box that it fills. */
  solid: number;
}

const widthOf = (box: PixelBox): number => boxSize(box).w;
const isBar = (field: PaperField): boolean => {
  const { w, h } = boxSize(field);
  return field.solid >= SOLID && h >= 6 && h <= HIGHEST && w >= 2 * h;
};

/**
 * A key's low bars, all of one width, and what else there is. Several that hang together are as wide as so many single
 * ones.
 */
export function findEqualBars<Field extends PaperField>(
  fields: readonly Field[],
): { bars: PixelBox[]; others: Field[] } {
  const widths = fields.filter(isBar).map(widthOf);
  const countLike = (width: number) =>
    widths.filter((other) => Math.abs(other - width) <= ALIKE * width).length;
  const usual = widths.reduce((best, width) => (countLike(width) > countLike(best) ? width : best), 0);
  const bars: PixelBox[] = [];
  const others: Field[] = [];
  for (const field of fields) {
    const width = widthOf(field);
    const count = Math.floor((1 + ALIKE) * (width / usual));
    const gap = count > 1 ? (width - count * usual) / (count - 1) : 0;
    if (countLike(usual) < FEWEST || !isBar(field) || !count || gap > 0.25 * usual) others.push(field);
    else if (count === 1) bars.push(field);
    else {
      for (let i = 0; i < count; i++) {
        const x0 = Math.round(field.x0 + i * (usual + gap));
        bars.push({ x0, x1: x0 + usual - 1, y0: field.y0, y1: field.y1 });
      }
    }
  }
  return { bars, others };
}

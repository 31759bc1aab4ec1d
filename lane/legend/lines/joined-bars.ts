import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';

const widthOf = (box: PixelBox): number => boxSize(box).w;

/** So many bars of one width are no chance. */
const FEWEST = 4;
/** How far from each other the edges of two bars may lie that touch. */
const TOUCH = 3;
/** Two bars that hang together are wider than that many, though one may be too pale to be seen whole. */
const TWO = 1.4;
/** A part narrower than that share of a bar is blur. */
const LEAST_PART = 0.2;

/**
 * Bars in rows without gaps hang together where neighbours have like colours. All are as wide as the single ones, so
 * these tell where each ends. Answers the parts of every bar.
 */
export function cutJoinedBars(bars: readonly PixelBox[]): PixelBox[][] {
  const isBeside = (bar: PixelBox, next: PixelBox) =>
    Math.abs(next.x0 - bar.x1 - 1) <= TOUCH && Math.abs(next.y0 - bar.y0) <= TOUCH;
  const inRow = bars.flatMap((bar) => {
    const next = bars.find((other) => isBeside(bar, other));
    return next ? [{ x0: bar.x0, width: next.x0 - bar.x0 }] : [];
  });
  const likes = ({ width }: { width: number }) =>
    inRow.filter((other) => Math.abs(other.width - width) <= TOUCH);
  const single = inRow.map(likes).reduce((best, same) => (same.length > best.length ? same : best), []);
  if (single.length < FEWEST) return bars.map((bar) => [bar]);
  const starts = single.map(({ x0 }) => x0);
  const [first, last] = [Math.min(...starts), Math.max(...starts)];
  const width = upperMedian(single.map((bar) => bar.width));
  const step = (last - first) / Math.round((last - first) / width) || width;
  return bars.map((bar) => {
    if (widthOf(bar) < TWO * step || !bars.some((other) => isBeside(bar, other) || isBeside(other, bar)))
      return [bar];
    const cuts: number[] = [];
    const from = Math.ceil((bar.x0 - first) / step + LEAST_PART);
    for (let i = from; first + i * step < bar.x1 - LEAST_PART * step; i++)
      cuts.push(Math.round(first + i * step));
    return [bar.x0, ...cuts].map((x0, i) => ({ ...bar, x0, x1: (cuts[i] ?? bar.x1 + 1) - 1 }));
  });
}

/** A blurred edge between two bars is that wide. */
const BLUR = 3;
/** From this difference on, all channels added up, it parts two colours. */
const OTHER_COLOUR = 45;

/** What hangs together may be several bars side by side, whose colours run into each other. */
export function cutByColour(
  { rgb, w }: PixelImage,
  field: PixelBox & { pts: Int32Array },
): (PixelBox & { pts: Int32Array })[] {
  const width = widthOf(field);
  const sums = Array.from({ length: width }, () => [0, 0, 0, 0]);
  for (const pixel of field.pts) {
    const column = sums[(pixel % w) - field.x0];
    for (let channel = 0; channel < 3; channel++) column[channel] += rgb[3 * pixel + channel];
    column[3]++;
  }
  const change = (x: number) => {
    const [left, right] = [sums[x - BLUR], sums[x + BLUR]];
    if (!left?.[3] || !right?.[3]) return 0;
    return [0, 1, 2].reduce((sum, i) => sum + Math.abs(left[i] / left[3] - right[i] / right[3]), 0);
  };
  const changes = sums.map((_, x) => change(x));
  const cuts = changes.flatMap((value, x) => {
    const near = changes.slice(Math.max(0, x - BLUR), x + BLUR + 1);
    return value >= OTHER_COLOUR && value === Math.max(...near) ? [field.x0 + x] : [];
  });
  if (!cuts.length) return [field];
  return [field.x0, ...cuts].map((x0, i) => {
    const x1 = (cuts[i] ?? field.x1 + 1) - 1;
    const isIn = (pixel: number) => pixel % w >= x0 && pixel % w <= x1;
    return { ...field, x0, x1, pts: field.pts.filter(isIn) };
  });
}

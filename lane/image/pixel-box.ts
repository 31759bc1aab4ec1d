/** A part of a picture, its first and last column and row included. */
export interface PixelBox {
  x0: number;
  x1: number;
  y0: number;
  y1: number;
}

export const boxSize = ({ x0, x1, y0, y1 }: PixelBox) => ({ w: x1 - x0 + 1, h: y1 - y0 + 1 });

export const sharesColumn = (a: PixelBox, b: PixelBox): boolean => a.x0 <= b.x1 && b.x0 <= a.x1;

export const overlaps = (a: PixelBox, b: PixelBox): boolean =>
  sharesColumn(a, b) && a.y0 <= b.y1 && b.y0 <= a.y1;

/** The smallest box around some others. */
export const unite = (boxes: readonly PixelBox[]): PixelBox => ({
  x0: Math.min(...boxes.map(({ x0 }) => x0)),
  x1: Math.max(...boxes.map(({ x1 }) => x1)),
  y0: Math.min(...boxes.map(({ y0 }) => y0)),
  y1: Math.max(...boxes.map(({ y1 }) => y1)),
});

/** Lets a box out until it holds another one, too. */
export function takeIn(box: PixelBox, other: PixelBox): void {
  box.x0 = Math.min(box.x0, other.x0);
  box.x1 = Math.max(box.x1, other.x1);
  box.y0 = Math.min(box.y0, other.y0);
  box.y1 = Math.max(box.y1, other.y1);
}

/** How many columns and rows two boxes have in common; where they lie apart, less than 0 by as many as lie between them. */
export const sharedSize = (a: PixelBox, b: PixelBox) => ({
  w: Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0) + 1,
  h: Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0) + 1,
});

/** Whether at least half of the narrower box lies in the other one's columns. */
export const sharesMostColumns = (a: PixelBox, b: PixelBox): boolean =>
  sharedSize(a, b).w >= 0.5 * Math.min(boxSize(a).w, boxSize(b).w);

/** Blurred strokes of one glyph are no further apart. */
const SAME_GLYPH = 2;

/** Whether two pieces stand one right above the other. */
export const areStacked = (a: PixelBox, b: PixelBox): boolean =>
  sharesMostColumns(a, b) && -sharedSize(a, b).h <= SAME_GLYPH;

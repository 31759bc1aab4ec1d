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

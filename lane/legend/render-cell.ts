import { centred, paint, whiteCell } from '../glyph/glyph-cell.ts';
import { type InkMask, inkBox } from '../glyph/ink.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import type { CellPatch } from '../image/types.ts';

export type InkTest = (x: number, y: number) => boolean;

const INK_SHARE = 0.35;

/**
 * Draws the glyph in a box of `cw` × `ch` pixels into a white cell. A glyph that fits is copied pixel by pixel into the
 * corner of the frame it could fill: the legend models learnt from cells drawn so, don't tidy it.
 */
export function renderCell(
  out: CellPatch,
  inkGet: InkTest,
  sx0: number,
  sy0: number,
  cw: number,
  ch: number,
): void {
  const scale = Math.min(24 / ch, 28 / cw, 3);
  const { width, height, left, top } = centred(cw, ch, scale);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const inked =
        scale >= 1
          ? inkGet(sx0 + x, sy0 + y)
          : isCovered(inkGet, sx0, sy0, span(x, cw / width, cw), span(y, ch / height, ch));
      if (inked) paint(out, left + x, top + y, 0);
    }
  }
}

type Span = readonly [from: number, to: number];

const span = (index: number, step: number, end: number): Span => [
  index * step,
  Math.min(end, (index + 1) * step),
];

/** Whether enough of a rectangle of the glyph is ink; pixels count by how much of them lies in it. */
function isCovered(inkGet: InkTest, sx0: number, sy0: number, [x0, x1]: Span, [y0, y1]: Span): boolean {
  let area = 0;
  let ink = 0;
  for (let y = Math.floor(y0); y < y1; y++) {
    const down = Math.min(y1, y + 1) - Math.max(y0, y);
    for (let x = Math.floor(x0); x < x1; x++) {
      const weight = down * (Math.min(x1, x + 1) - Math.max(x0, x));
      area += weight;
      if (inkGet(sx0 + x, sy0 + y)) ink += weight;
    }
  }
  return area > 0 && ink >= INK_SHARE * area;
}

/** A new cell with what `mask` holds inside `box`; all white when there is no box. */
export function cellOfInk({ ink, w, h }: InkMask, box: PixelBox | null): CellPatch {
  const cell = whiteCell();
  if (!box) return cell;
  const size = boxSize(box);
  renderCell(
    cell,
    (x, y) => x >= 0 && x < w && y >= 0 && y < h && ink[y * w + x] === 1,
    box.x0,
    box.y0,
    size.w,
    size.h,
  );
  return cell;
}

export const cellOfMask = (mask: InkMask): CellPatch => cellOfInk(mask, inkBox(mask));

/** A quantity's digit, in pixels of its window's mask: enlarged up to three times, not averaged as codes are. */
export function digitCell({ ink, w }: InkMask, digit: PixelBox): CellPatch {
  const size = boxSize(digit);
  const scale = Math.min(24 / size.h, 26 / size.w, 3);
  const { width, height, left, top } = centred(size.w, size.h, scale);
  const cell = whiteCell();
  for (let y = 0; y < height; y++) {
    const row = digit.y0 + Math.min(size.h - 1, Math.floor((y * size.h) / height));
    for (let x = 0; x < width; x++) {
      const column = digit.x0 + Math.min(size.w - 1, Math.floor((x * size.w) / width));
      if (ink[row * w + column]) paint(cell, left + x, top + y, 0);
    }
  }
  return cell;
}

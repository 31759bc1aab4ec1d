import { update } from '../../core/update.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { cropped } from '../../image/cut.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import type { LegendRows } from './types.ts';

/** The part of a picture in which the legend is read. */
export interface AuditWindow {
  image: PixelImage;
  /** Its corner in the working picture. */
  x: number;
  y: number;
  /** Its last row there. */
  y1: number;
  /** White rows were added below, so it reaches further than the picture. */
  isPadded: boolean;
}

/** Where every window of one legend begins, and how far down they reach at least. */
export interface WindowFrame {
  x: number;
  y: number;
  width: number;
  least: number;
  /** The last row in which the legend was found. */
  bottom: number;
  pitchY: number;
}

const LOWEST = 12;
const LOW = 40;

/** Null when the legend has no rows, or the grid above it is a narrow one. */
export function frameOf(image: PixelImage, loc: GridGeometry, { rows }: LegendRows): WindowFrame | null {
  const { originX, pitchX, pitchY, cols } = loc;
  const x = Math.max(0, Math.floor(originX - 0.5 * pitchX));
  const x1 = Math.min(image.w - 1, Math.ceil(originX + (cols + 0.5) * pitchX));
  if (!rows.length || x1 - x < 100) return null;
  return {
    x,
    y: Math.max(0, Math.round(Math.min(...rows.map(({ by0 }) => by0)) - 0.35 * pitchY)),
    width: x1 - x + 1,
    least: Math.round(Math.max(170, 2.2 * pitchY)),
    bottom: Math.max(...rows.map(({ by1 }) => by1)),
    pitchY,
  };
}

/** The last row that a window reaches with so many more cells below the legend. */
export const lastRowOf = ({ h }: PixelImage, { bottom, pitchY }: WindowFrame, extension: number): number =>
  Math.min(h - 1, Math.round(bottom + extension * pitchY));

/** Null where nothing is left of the picture. */
export function cutWindow(image: PixelImage, frame: WindowFrame, extension: number): AuditWindow | null {
  const { x, y, width, least } = frame;
  let y1 = lastRowOf(image, frame, extension);
  if (y1 - y < least) y1 = Math.min(image.h - 1, y + least);
  const height = y1 - y + 1;
  if (height < LOWEST) return null;
  const part = cropped(image, { x, y, w: width, h: height });
  const isPadded = height < LOW;
  if (isPadded) {
    // The text detector finds nothing in a picture this low.
    const rgb = new Uint8Array(width * least * 3).fill(255);
    rgb.set(part.rgb);
    update(part, { rgb, h: least });
  }
  return { image: part, x, y, y1, isPadded };
}

/** A box of the window in the working picture. */
export const inPicture = ({ x, y }: { x: number; y: number }, { x0, x1, y0, y1 }: PixelBox): PixelBox => ({
  x0: x0 + x,
  x1: x1 + x,
  y0: y0 + y,
  y1: y1 + y,
});

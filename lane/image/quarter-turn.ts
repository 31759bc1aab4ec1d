import type { GridGeometry } from '../geometry/lattice.ts';
import type { Move, PixelImage } from './types.ts';

/** Turns a picture clockwise by quarters. */
export function quarterTurned({ rgb, w, h }: PixelImage, quarters: number): PixelImage {
  if (quarters === 0) return { rgb, w, h };
  const turned = new Uint8Array(rgb.length);
  let to = 0;
  for (let x = 0; x < w; x++) {
    for (let y = h - 1; y >= 0; y--) {
      const from = (y * w + x) * 3;
      turned[to++] = rgb[from];
      turned[to++] = rgb[from + 1];
      turned[to++] = rgb[from + 2];
    }
  }
  return quarterTurned({ rgb: turned, w: h, h: w }, quarters - 1);
}

/** Where a point of the turned picture lies in the one of `w` × `h` pixels that it was before. */
export function beforeTurn(w: number, h: number, quarters: number): Move {
  if (quarters === 0) return (x, y) => [x, y];
  const back = beforeTurn(h, w, quarters - 1);
  return (x, y) => {
    const [turnedX, turnedY] = back(x, y);
    return [turnedY, h - turnedX];
  };
}

/** A lattice on a picture of `w` × `h` pixels, where it lies once that is turned. */
export function latticeTurned(
  { originX, originY, pitchX, pitchY, cols, rows }: GridGeometry,
  { w, h }: Pick<PixelImage, 'w' | 'h'>,
  quarters: number,
): GridGeometry {
  if (quarters === 0) return { originX, originY, pitchX, pitchY, cols, rows };
  const left = h - originY - rows * pitchY;
  const turned = { originX: left, originY: originX, pitchX: pitchY, pitchY: pitchX, cols: rows, rows: cols };
  return latticeTurned(turned, { w: h, h: w }, quarters - 1);
}

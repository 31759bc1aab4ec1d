/*
 * Decodes a picture through an optional library and answers null when that can't be loaded.
 * Pictures whose longer edge exceeds `maxEdge` are shrunk, and the scale goes back with the
 * pixels.
 */
import type { RgbImage } from '../image/types.ts';

/** No dependency of ours: whoever wants to compare decoders installs it. */
const LIBRARY: string = 'sharp';

export async function decodeWithLibvips(file: Uint8Array, maxEdge: number): Promise<RgbImage | null> {
  const sharp = await import(LIBRARY).then(
    (library) => library.default,
    () => null,
  );
  if (!sharp) return null;
  const picture = sharp(file, { failOn: 'none' }).removeAlpha().toColourspace('srgb');
  const { width, height } = await picture.metadata();
  // Capped at 1, so small pictures aren't enlarged: 4000 × 3000 with a `maxEdge` of 2000 gives
  // 0.5.
  const scale = Math.min(1, maxEdge / Math.max(width, height));
  if (scale < 1) {
    const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
    picture.resize({ ...size, fit: 'fill', kernel: 'linear' });
  }
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  return { rgb: data, w: info.width, h: info.height, scale };
}

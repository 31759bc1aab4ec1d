import { type EngineContext, once } from '../core/context.ts';
import { downscaleAuto } from './resample.ts';
import type { PixelImage, RgbImage } from './types.ts';

const MEGABYTE = 2 ** 20;

function decoders({ host }: EngineContext) {
  if (!host.decoders) throw new Error('this host decodes no pictures');
  return host.decoders;
}

const isJpeg = (file: Uint8Array): boolean => file.length > 3 && file[0] === 0xff && file[1] === 0xd8;

export function decodeJPEG(ctx: EngineContext, file: Uint8Array): PixelImage {
  return decoders(ctx).jpeg(file, ctx.setting('JPEG_MAX_MEM_MB') * MEGABYTE);
}

export function decodePNG(ctx: EngineContext, file: Uint8Array): PixelImage {
  return decoders(ctx).png(file, ctx.setting('JPEG_MAX_MEM_MB') * MEGABYTE);
}

/** A file's picture in its own size. */
export const decodeFile = (ctx: EngineContext, file: Uint8Array): PixelImage =>
  isJpeg(file) ? decodeJPEG(ctx, file) : decodePNG(ctx, file);

/** Stays what it was when the engine read its first picture, so that all pixels of its answers compare. */
export const longestEdge = ({ setting }: EngineContext): number => setting('MAX_LONG_EDGE');

/** An uploaded PNG or JPEG file as the picture that the engine works on. */
export async function decodeImage(ctx: EngineContext, file: Uint8Array): Promise<RgbImage> {
  const maxEdge = once(ctx, longestEdge);
  const byLibvips = ctx.setting('USE_SHARP') && (await decoders(ctx).libvips(file, maxEdge));
  if (byLibvips) return byLibvips;

  const image = decodeFile(ctx, file);
  const longEdge = Math.max(image.w, image.h);
  if (!(longEdge > maxEdge)) return { ...image, scale: 1 };
  return { ...downscaleAuto(image, maxEdge, ctx.setting('DOWNSCALE_AREA')), scale: maxEdge / longEdge };
}

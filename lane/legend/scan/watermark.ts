import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { pixelsIn } from '../../image/box-pixels.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import type { LegendScanOptions } from './state.ts';

/** A colour as it would be without the tint that a watermark lays over the whole page. */
export function untinted({ setting }: EngineContext, { wm }: LegendScanOptions): (colour: Rgb) => Rgb {
  if (!setting('LEG_WMFIX') || !wm?.base) return (colour) => colour;
  const lift = wm.base.map((channel) => 255 - channel);
  return ([red, green, blue]) => [
    Math.min(255, red + lift[0]),
    Math.min(255, green + lift[1]),
    Math.min(255, blue + lift[2]),
  ];
}

/**
 * A watermark's strokes may join a block with what stands above it. The block itself is then the lowest part of the
 * box, about as large as the others, with as much print as a code takes and beside no other block.
 */
export function tightened(
  image: PixelImage,
  box: PixelBox,
  others: readonly PixelBox[],
  usualArea: number,
): { box: PixelBox; colour: Rgb } | null {
  const { rgb, w } = image;
  const size = boxSize(box);
  const height = Math.max(20, Math.min(60, Math.round(usualArea / size.w)));
  const sumOf = (pixel: number) => rgb[3 * pixel] + rgb[3 * pixel + 1] + rgb[3 * pixel + 2];
  const dark = new Uint32Array(size.h);
  for (const pixel of pixelsIn(image, box)) {
    if (sumOf(pixel) < 450) dark[Math.floor(pixel / w) - box.y0]++;
  }
  const printIn = (start: number) => dark.subarray(start, start + height).reduce((sum, row) => sum + row, 0);
  const starts = Array.from({ length: size.h - height + 1 }, (_, i) => size.h - height - i);
  const enough = Math.max(0.3 * Math.max(...starts.map(printIn)), 5 * height);
  const beside = others.filter((other) => other.x0 < box.x1 && box.x0 < other.x1);
  const start = starts.find((at) => {
    const centre = box.y0 + at + Math.floor(height / 2);
    return printIn(at) >= enough && !beside.some(({ y0, y1 }) => y0 <= centre && centre <= y1);
  });
  if (start === undefined) return null;
  const part = { ...box, y0: box.y0 + start, y1: box.y0 + start + height - 1 };
  const samples = pixelsIn(image, part).filter(
    (pixel) => (Math.floor(pixel / w) - part.y0) % 2 === 0 && ((pixel % w) - part.x0) % 2 === 0,
  );
  const middle = samples.sort((a, b) => sumOf(a) - sumOf(b))[Math.floor(samples.length / 2)];
  return { box: part, colour: [rgb[3 * middle], rgb[3 * middle + 1], rgb[3 * middle + 2]] };
}

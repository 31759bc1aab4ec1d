/*
 * Finds closed loops by elimination: ink is thickened by one pixel, the open area reachable from
 * the window's edge is flooded, and open regions still unseen are holes. Both floods share `seen`,
 * so the border has to be flooded before the loop.
 */
import { flood, type InkMask } from '../../glyph/ink.ts';
import type { PixelBox } from '../../image/pixel-box.ts';

const SMALLEST = 3;

/** How many closed loops a glyph has. The digits 1, 2, 3, 5 and 7 have none. */
export function holeInInk({ ink, w, h }: InkMask, glyph: PixelBox): number {
  // A margin of one pixel, where the mask has room for it, lets the background connect round the
  // glyph.
  const x0 = Math.max(0, glyph.x0 - 1);
  const y0 = Math.max(0, glyph.y0 - 1);
  const width = Math.min(w - 1, glyph.x1 + 1) - x0 + 1;
  const height = Math.min(h - 1, glyph.y1 + 1) - y0 + 1;
  if (width < 3 || height < 3) return 0;
  const inked = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < width && y < height && ink[(y0 + y) * w + x0 + x] > 0;
  // Hairline breaks in a loop are closed.
  const isOpen = Array.from({ length: width * height }, (_, i) => {
    const x = i % width;
    const y = (i - x) / width;
    return !(inked(x, y) || inked(x - 1, y) || inked(x + 1, y) || inked(x, y - 1) || inked(x, y + 1));
  });
  const seen = new Uint8Array(isOpen.length);
  const belongs = (pixel: number) => isOpen[pixel];
  const border = [...isOpen.keys()].filter((i) => {
    const x = i % width;
    const y = (i - x) / width;
    return isOpen[i] && (x === 0 || y === 0 || x === width - 1 || y === height - 1);
  });
  flood(width, height, border, belongs, false, seen);
  let holes = 0;
  for (const pixel of isOpen.keys()) {
    if (!isOpen[pixel] || seen[pixel]) continue;
    // Thickening shrinks a loop: an opening of 3 by 5 pixels keeps 3 open ones and counts, one of
    // 3 by 3 keeps 1 and doesn't.
    if (flood(width, height, [pixel], belongs, false, seen).length >= SMALLEST) holes++;
  }
  return holes;
}

import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';

type Work<Found> = (page: PixelImage, grid: PixelBox) => Found;

/** Several readers look at the same page around the same grid, one after the other: what they all ask is worked out once. */
export function onceAPage<Found>(work: Work<Found>): Work<Found> {
  const known = new WeakMap<Uint8Array, { grid: PixelBox; found: Found }>();
  return (page, grid) => {
    const last = known.get(page.rgb);
    if (last && isSameBox(last.grid, grid)) return last.found;
    const found = work(page, grid);
    known.set(page.rgb, { grid, found });
    return found;
  };
}

const isSameBox = (a: PixelBox, b: PixelBox): boolean =>
  a.x0 === b.x0 && a.x1 === b.x1 && a.y0 === b.y0 && a.y1 === b.y1;

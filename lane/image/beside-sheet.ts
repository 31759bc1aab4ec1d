import type { Grey } from './edge-strips.ts';
import { brightnessBetween } from './outline.ts';
import { TILE, type Tile } from './tile-leans.ts';

/** Of the sheet so much of a tile is bright at least, even where beads or a shadow lie on it. */
const PAPER = 0.3;

/** Tells tiles that show hardly any paper, where a sheet stands out from what lies around it. */
export function besideSheet(picture: Grey): (tile: Tile) => boolean {
  const limit = brightnessBetween(picture);
  if (limit === null) return () => false;
  const { light, w, h } = picture;
  return ({ x, y }) => {
    const start = Math.round(y + (h - TILE) / 2) * w + Math.round(x + (w - TILE) / 2);
    let bright = 0;
    for (let row = start; row < start + TILE * w; row += w) {
      for (let at = row; at < row + TILE; at++) bright += Number(light[at] > limit);
    }
    return bright < PAPER * TILE ** 2;
  };
}

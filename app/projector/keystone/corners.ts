import { clamp } from '../../shell/clamp.ts';
import type { Corners, Point } from '../../shell/homography.ts';

export function mapCorners(corners: Corners, change: (corner: Point) => Point): Corners {
  return corners.map(change) as Corners;
}

const distance = (one: Point, other: Point): number => Math.hypot(one.x - other.x, one.y - other.y);

/** How far each corner may be moved from home: less than would let the picture fold over. */
function computeKeystoneRadii(home: Corners): number[] {
  return home.map(
    (corner, at) =>
      0.3 * Math.min(distance(corner, home[(at + 1) % 4]), distance(corner, home[(at + 3) % 4])),
  );
}

/** The point itself, or the nearest one on its way home that the corner may take. */
export function clampKeystoneCorner(point: Point, at: number, home: Corners): Point {
  const x = clamp(point.x, 0, 1);
  const y = clamp(point.y, 0, 1);
  const centre = home[at];
  const reach = computeKeystoneRadii(home)[at] / distance({ x, y }, centre);
  if (!(reach < 1)) return { x, y };
  return { x: centre.x + (x - centre.x) * reach, y: centre.y + (y - centre.y) * reach };
}

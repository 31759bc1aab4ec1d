import { boundsOf, cornersOf, type Point, type Sides } from '../../shell/homography.ts';

interface Size {
  width: number;
  height: number;
}

/** A picture that can be shown this much larger around its chart is not shown whole: its cells could not be made out. */
const WORTH_IT = 1.3;
/** What is shown around a chart, as a share of its longer side: enough to see rows that are missing. */
const AROUND = 0.15;

/**
 * The map from a picture into a box: by quarter turns so that its chart stands upright, whole, or only the chart with
 * what lies around it where that is a small part, as on a long screenshot. `chart` are the corners of its lattice.
 */
export function placePicture(box: Size, picture: Size, chart: Point[] | null): DOMMatrix {
  const upright = new DOMMatrix().rotateSelf(chart ? -90 * quarterTurns(chart) : 0);
  const turned = (points: Point[]) => boundsOf(points.map((point) => upright.transformPoint(point)));
  const scaleOf = ({ left, top, right, bottom }: Sides) =>
    Math.min(box.width / (right - left), box.height / (bottom - top));
  const whole = turned(cornersOf({ left: 0, top: 0, right: picture.width, bottom: picture.height }));
  const near = chart ? widened(turned(chart), whole) : whole;
  const shown = scaleOf(near) > WORTH_IT * scaleOf(whole) ? near : whole;
  return new DOMMatrix()
    .translateSelf(box.width / 2, box.height / 2)
    .scaleSelf(scaleOf(shown))
    .translateSelf(-(shown.left + shown.right) / 2, -(shown.top + shown.bottom) / 2)
    .multiplySelf(upright);
}

/** How many quarters of a turn, clockwise, the lattice lies from standing upright. */
function quarterTurns([topLeft, topRight, bottomRight, bottomLeft]: Point[]): number {
  const along = topRight.x + bottomRight.x - topLeft.x - bottomLeft.x;
  const down = topRight.y + bottomRight.y - topLeft.y - bottomLeft.y;
  return Math.round((2 * Math.atan2(down, along)) / Math.PI);
}

/** The chart with what lies around it, as far as the picture goes. */
function widened({ left, top, right, bottom }: Sides, whole: Sides): Sides {
  const around = AROUND * Math.max(right - left, bottom - top);
  return {
    left: Math.max(whole.left, left - around),
    top: Math.max(whole.top, top - around),
    right: Math.min(whole.right, right + around),
    bottom: Math.min(whole.bottom, bottom + around),
  };
}

import { clamp } from '../../shell/clamp.ts';
import type { Point } from '../../shell/homography.ts';

const MOST_ZOOM = 12;
const DOUBLE_TAP_ZOOM = 4;

/** What fingers hold between them; for a single one the distance never changes. */
interface Hold {
  middle: Point;
  distance: number;
}

interface Use {
  /** The map from a canvas that shows all to what is shown of it, in layout pixels. */
  view(): DOMMatrix;
  change(view: DOMMatrix): void;
}

/** Two fingers zoom into a canvas, one moves what is enlarged. A double tap enlarges at once, or shows all again. */
export function bindCloserLook(canvas: HTMLCanvasElement, { view, change }: Use): void {
  const fingers = new Map<number, Point>();
  const place = ({ offsetX: x, offsetY: y }: MouseEvent): Point => ({ x, y });
  const show = (middle: Point, from: Point, growth: number) =>
    change(zoomed(view(), { middle, from, growth }, canvas));

  canvas.addEventListener('pointerdown', (event) => {
    canvas.setPointerCapture(event.pointerId);
    fingers.set(event.pointerId, place(event));
  });
  canvas.addEventListener('pointermove', (event) => {
    if (!fingers.has(event.pointerId)) return;
    const before = holdOf(fingers);
    fingers.set(event.pointerId, place(event));
    const after = holdOf(fingers);
    show(after.middle, before.middle, after.distance / before.distance);
  });
  for (const end of ['pointerup', 'pointercancel'] as const) {
    canvas.addEventListener(end, ({ pointerId }) => fingers.delete(pointerId));
  }
  canvas.addEventListener('dblclick', (event) => {
    const middle = place(event);
    show(middle, middle, view().a > 1 ? 0 : DOUBLE_TAP_ZOOM);
  });
}

function holdOf(fingers: ReadonlyMap<number, Point>): Hold {
  const [one, other = one] = fingers.values();
  return {
    middle: { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 },
    distance: Math.hypot(other.x - one.x, other.y - one.y) || 1,
  };
}

interface Movement {
  /** What lay under `from` comes to lie under `middle`. */
  middle: Point;
  from: Point;
  growth: number;
}

/** The view after a movement. Nothing beyond the canvas's edges ever comes into it. */
function zoomed(
  view: DOMMatrix,
  { middle, from, growth }: Movement,
  { clientWidth, clientHeight }: HTMLElement,
): DOMMatrix {
  const zoom = clamp(view.a * growth, 1, MOST_ZOOM);
  const along = (edge: number, to: number, start: number, length: number) =>
    clamp(to - (start - edge) * (zoom / view.a), length * (1 - zoom), 0);
  return new DOMMatrix([
    ...[zoom, 0, 0, zoom],
    along(view.e, middle.x, from.x, clientWidth),
    along(view.f, middle.y, from.y, clientHeight),
  ]);
}

import type { BoxPicture } from './box.ts';

/** The table is measured from the point that the lamp is aimed at; neighbouring pegs lie this far apart. */
export const PITCH = 10;
/** The width of a frame pixel on the table while the box changes nothing. */
const PIXEL = 2;
export const FRAME_W = 800;
export const FRAME_H = 600;

export type Stand = 'straight' | 'askew';

/** What a box that stands aside does to its light: somewhat turned and shifted, and wider at the far end. */
const STANDS: Record<Stand, DOMMatrixInit> = {
  straight: {},
  askew: { m11: 1.02, m12: 0.03, m14: 0.00006, m21: -0.02, m22: 0.97, m24: -0.00009, m41: 24, m42: -16 },
};

/** Where each pixel of a frame falls on the table. */
export function lightOnTable(picture: BoxPicture, stand: Stand): DOMMatrix {
  const { rotate, scale, mirror, panx, pany, aspectx } = picture;
  return DOMMatrix.fromMatrix(STANDS[stand])
    .scale(PIXEL)
    .translate(panx, pany)
    .rotate(rotate)
    .scale(scale * aspectx * (mirror ? -1 : 1), scale)
    .translate(-FRAME_W / 2, -FRAME_H / 2);
}

interface Pegboard {
  cols: number;
  rows: number;
  /** The middle of the board. */
  x: number;
  y: number;
}

/** Where a frame begins with its board: beside the room for the legend. */
export const pegboard = (side: number): Pegboard => ({ cols: side, rows: side, x: -75 * PIXEL, y: 0 });

/** The pixel of the frame that lights the middle of a peg. */
export function pixelOnPeg(light: DOMMatrix, board: Pegboard, column: number, row: number) {
  const point = light.inverse().transformPoint({
    x: board.x + (column + 0.5 - board.cols / 2) * PITCH,
    y: board.y + (row + 0.5 - board.rows / 2) * PITCH,
  });
  return { x: point.x / point.w, y: point.y / point.w };
}

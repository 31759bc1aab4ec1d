import { codeKey } from '../../../lane/colour/codes.ts';
import type { Cell } from '../../pattern/types.ts';
import { cornersOf, mapPoint, solveHomography } from '../../shell/homography.ts';
import { type Picture, pictureSize } from '../../shell/picture.ts';
import type { RecognitionResult } from '../answer.ts';
import { codeColour } from '../build-pattern.ts';
import { placesOf } from '../lattice.ts';
import { placePicture } from './place-picture.ts';

interface CheckView {
  showFill: boolean;
  showGrid: boolean;
  /** Device pixels a layout pixel. */
  ratio: number;
}

const LINES = 'rgba(0, 170, 235, 0.9)'; // no chart prints its own lines in this colour
const SMALL_CELL = 6;
const BORDER = '#FF4D6D';

/** The chart with the lattice that was found over it, in a box of layout pixels. */
export function drawLatticeCheck(
  context: CanvasRenderingContext2D,
  box: { width: number; height: number },
  picture: Picture,
  result: RecognitionResult,
  view: CheckView,
): void {
  const size = pictureSize(picture);
  if (!size.width || !size.height) return;
  const { cols = 0, rows = 0 } = result;
  const onPicture = placesOf(result);
  const cells = cornersOf({ left: 0, top: 0, right: cols, bottom: rows });
  const chart = onPicture && cells.map(({ x, y }) => mapPoint(onPicture, x, y));
  const toBox = placePicture(box, size, chart);
  const toDevice = new DOMMatrix().scaleSelf(view.ratio);
  context.setTransform(toDevice);
  context.fillStyle = '#FFFFFF';
  context.fillRect(0, 0, box.width, box.height);
  context.setTransform(toDevice.multiply(toBox));
  context.drawImage(picture, 0, 0);
  context.setTransform(toDevice);

  const corners = chart?.map((corner) => toBox.transformPoint(corner));
  const places = corners && solveHomography(cells, corners);
  if (!places) return;
  const place: Place = (column, row) => {
    const { x, y } = mapPoint(places, column, row);
    return [x, y];
  };
  if (view.showFill) fillCells(context, place, result);
  if (view.showGrid) drawLines(context, place, result, view.ratio);
  context.strokeStyle = BORDER;
  context.lineWidth = 2;
  traceCells(context, place, [0, 0], [cols, rows]);
  context.stroke();
}

/** Where a corner of a cell lies, in layout pixels. */
type Place = (column: number, row: number) => [x: number, y: number];

function fillCells(
  context: CanvasRenderingContext2D,
  place: Place,
  { cols = 0, grid = [] }: RecognitionResult,
): void {
  context.globalAlpha = 0.65;
  grid.forEach((code, cell) => {
    if (!code) return;
    context.fillStyle = codeColour(codeKey(code));
    traceCells(context, place, [cell % cols, Math.floor(cell / cols)]);
    context.fill();
  });
  context.globalAlpha = 1;
}

function drawLines(
  context: CanvasRenderingContext2D,
  place: Place,
  { cols = 0, rows = 0 }: RecognitionResult,
  ratio: number,
): void {
  // On the middle of a device pixel, where a thin line stays sharp.
  const snap = (at: number) => (Math.round(at * ratio) + 0.5) / ratio;
  const line = (from: [number, number], to: [number, number]) => {
    context.moveTo(snap(from[0]), snap(from[1]));
    context.lineTo(snap(to[0]), snap(to[1]));
  };
  context.strokeStyle = LINES;
  const [first, second] = [place(0, 0), place(1, 0)];
  const cell = Math.hypot(second[0] - first[0], second[1] - first[1]);
  // Between small cells a full line would hide the print that it is compared with.
  context.lineWidth = cell < SMALL_CELL ? 1 / ratio : 1;
  context.beginPath();
  for (let column = 0; column <= cols; column++) line(place(column, 0), place(column, rows));
  for (let row = 0; row <= rows; row++) line(place(0, row), place(cols, row));
  context.stroke();
}

/** Begins a path around a cell, or around so many columns and rows from there on. */
function traceCells(
  context: CanvasRenderingContext2D,
  place: Place,
  [column, row]: Cell,
  [across, down]: Cell = [1, 1],
): void {
  context.beginPath();
  context.moveTo(...place(column, row));
  context.lineTo(...place(column + across, row));
  context.lineTo(...place(column + across, row + down));
  context.lineTo(...place(column, row + down));
  context.closePath();
}

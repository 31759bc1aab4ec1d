import { codeKey } from '../../../lane/colour/codes.ts';
import { type Picture, pictureSize } from '../../shell/picture.ts';
import { codeColor } from '../build-pattern.ts';
import { latticeOf, type RecognitionResult } from '../types.ts';

export interface CheckView {
  showFill: boolean;
  showGrid: boolean;
  /** Device pixels a layout pixel. */
  ratio: number;
}

const LINES = 'rgba(0, 170, 235, 0.9)'; // no chart prints its own lines in this colour
const BORDER = '#FF4D6D';

/** The chart with the lattice that was found over it, fitted into a box of layout pixels. */
export function drawLatticeCheck(
  context: CanvasRenderingContext2D,
  box: { width: number; height: number },
  picture: Picture,
  result: RecognitionResult,
  view: CheckView,
): void {
  const { width, height } = pictureSize(picture);
  if (!width || !height) return;
  const fit = Math.min(box.width / width, box.height / height);
  const left = (box.width - width * fit) / 2;
  const top = (box.height - height * fit) / 2;
  context.setTransform(view.ratio, 0, 0, view.ratio, 0, 0);
  context.fillStyle = '#FFFFFF';
  context.fillRect(0, 0, box.width, box.height);
  context.drawImage(picture, left, top, width * fit, height * fit);

  const lattice = latticeOf(result);
  if (!lattice) return;
  const { cols = 0, rows = 0, grid = [] } = result;
  const x = (column: number) => left + (lattice.originX + column * lattice.pitchX) * fit;
  const y = (row: number) => top + (lattice.originY + row * lattice.pitchY) * fit;

  if (view.showFill) {
    context.globalAlpha = 0.65;
    grid.forEach((code, cell) => {
      if (!code) return;
      context.fillStyle = codeColor(codeKey(code));
      context.fillRect(
        x(cell % cols),
        y(Math.floor(cell / cols)),
        lattice.pitchX * fit,
        lattice.pitchY * fit,
      );
    });
    context.globalAlpha = 1;
  }
  if (view.showGrid) {
    // On the middle of a device pixel, where a thin line stays sharp.
    const snap = (at: number) => (Math.round(at * view.ratio) + 0.5) / view.ratio;
    context.strokeStyle = LINES;
    context.lineWidth = 1;
    context.beginPath();
    for (let column = 0; column <= cols; column++) {
      context.moveTo(snap(x(column)), y(0));
      context.lineTo(snap(x(column)), y(rows));
    }
    for (let row = 0; row <= rows; row++) {
      context.moveTo(x(0), snap(y(row)));
      context.lineTo(x(cols), snap(y(row)));
    }
    context.stroke();
  }
  context.strokeStyle = BORDER;
  context.lineWidth = 2;
  context.strokeRect(x(0), y(0), x(cols) - x(0), y(rows) - y(0));
}

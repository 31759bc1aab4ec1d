import { editor } from '../canvas/state.ts';
import { assign } from '../shell/assign.ts';
import { byId } from '../shell/dom.ts';
import { isLayerOpen } from '../shell/layers.ts';
import { pictureSize } from '../shell/picture.ts';
import type { Surface } from './board-beads.ts';
import { BoardPainter, drawCompared } from './board-draw.ts';
import { fitView } from './board-geometry.ts';
import { guideState } from './session.ts';
import { guideSettings } from './settings.ts';

const painter = new BoardPainter();

export const boardCanvas = (): HTMLCanvasElement => byId('bdCanvas', HTMLCanvasElement);

function surface(): Surface | null {
  const canvas = boardCanvas();
  const context = canvas.getContext('2d', { alpha: false });
  const { clientWidth: width, clientHeight: height } = canvas;
  return context && width && height ? { context, width, height, ratio: canvas.width / width } : null;
}

/** Draws the board as it stands. Called at once after every change of what it shows; `zooming` while fingers zoom. */
export function renderBoard(zooming = false): void {
  const target = surface();
  if (!target) return;
  const { sourceImage } = editor;
  if (guideState.compare && sourceImage) drawCompared(target, sourceImage, pictureSize(sourceImage));
  else painter.draw(target, guideState, guideSettings, zooming);
}

/** Shows the whole board. */
export function fitBoard(): void {
  const target = surface();
  if (!target) return;
  assign(guideState, fitView(guideState.board, target.width, target.height));
  guideState.fitScale = guideState.scale;
  renderBoard();
}

/** The surface's layout pixels when it was last given its size. */
let [width, height] = [0, 0];

/** Gives the surface as many pixels as the screen has there. */
export function sizeBoard(): void {
  const canvas = boardCanvas();
  const { clientWidth, clientHeight } = canvas;
  if (!clientWidth || !clientHeight) return;
  [width, height] = [clientWidth, clientHeight];
  canvas.width = Math.round(clientWidth * devicePixelRatio);
  canvas.height = Math.round(clientHeight * devicePixelRatio);
}

export function startBoard(): void {
  window.addEventListener('resize', () => {
    if (!isLayerOpen('bdPage')) return;
    const { clientWidth, clientHeight } = boardCanvas();
    const isFitted = guideState.scale === guideState.fitScale;
    const [right, down] = [clientWidth - width, clientHeight - height];
    sizeBoard();
    if (isFitted) fitBoard();
    else {
      // What was in the middle stays there.
      guideState.panX += right / 2;
      guideState.panY += down / 2;
      renderBoard();
    }
  });
}

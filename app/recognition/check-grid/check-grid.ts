import { mayDropWork } from '../../drawings/save.ts';
import { inBodyState } from '../../shell/body-state.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import type { Picture } from '../../shell/picture.ts';
import { services } from '../../shell/services.ts';
import type { RecognitionResult } from '../answer.ts';
import { markRecognitionTiming } from '../bridge.ts';
import { beadsToCheck } from '../check-beads.ts';
import { chartPicture, recognition } from '../session.ts';
import { drawLatticeCheck } from './draw.ts';

/** Where the user goes from here. */
interface Road {
  confirm(result: RecognitionResult, chart: Picture | null, wasApplied: boolean): void;
  pictureLost(result: RecognitionResult): void;
  retake(): void;
  alignByHand(): void;
}

let road: Road;
/** The result whose lattice is being checked. */
let checked: RecognitionResult | null = null;
/** The check was reopened for a result that is already the current pattern. */
let isApplied = false;
let picture: Picture | null = null;

/** Shows the result's lattice over the chart, to be judged by eye. */
export function openCheckGrid(result: RecognitionResult, wasApplied: boolean): void {
  checked = result;
  isApplied = wasApplied;
  byId('cgInfo', HTMLElement).textContent = infoText(result);
  byId('cgToggleFill', HTMLInputElement).checked = true;
  byId('cgToggleGrid', HTMLInputElement).checked = true;
  openLayer('checkGridPage');
  markRecognitionTiming('alignmentActive');
  void loadChart(result);
}

function infoText(result: RecognitionResult): string {
  const { cols, rows, filled = 0, legend, sizeDoubted } = result;
  const colours = Object.keys(legend ?? {}).length;
  const pending = pendingCells(result);
  return [
    `${cols}×${rows} 网格 · 填充 ${filled} 格`,
    colours > 0 && `${colours} 色`,
    pending > 0 && `有 ${pending} 格待判`,
    sizeDoubted && '行列数没把握，请核对四边',
  ]
    .filter(Boolean)
    .join(' · ');
}

function pendingCells({ canReviewPartial, unreadN = 0 }: RecognitionResult): number {
  if (canReviewPartial !== true) return 0;
  return isApplied ? beadsToCheck().filter(({ unread }) => unread).length : unreadN;
}

async function loadChart(result: RecognitionResult): Promise<void> {
  picture = null;
  const loaded = await chartPicture(recognition.chartUri);
  if (checked !== result) return;
  if (loaded) {
    picture = loaded;
    drawCheckGrid();
    markRecognitionTiming('alignmentDrawn');
    return;
  }
  closeCheckGrid();
  // What is applied already lies on the canvas: to apply it again would lead back to where the user comes from.
  if (!isApplied) road.pictureLost(result);
}

function drawCheckGrid(): void {
  const canvas = byId('checkGridCanvas', HTMLCanvasElement);
  const { clientWidth: width, clientHeight: height } = canvas;
  if (!checked || !picture || !width || !height) return;
  const ratio = window.devicePixelRatio || 2;
  canvas.width = Math.floor(width * ratio);
  canvas.height = Math.floor(height * ratio);
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  drawLatticeCheck(context, { width, height }, picture, checked, {
    showFill: byId('cgToggleFill', HTMLInputElement).checked,
    showGrid: byId('cgToggleGrid', HTMLInputElement).checked,
    ratio,
  });
}

function closeCheckGrid(): void {
  closeLayer('checkGridPage');
  picture = null;
  // Empty, or the next chart would open with this one's picture.
  byId('checkGridCanvas', HTMLCanvasElement).width = 0;
  checked = null;
}

function confirmLattice(): void {
  markRecognitionTiming('alignmentConfirm');
  const result = checked;
  const chart = picture;
  if (!result || (result.canReviewPartial === true && !chart)) return;
  closeCheckGrid();
  road.confirm(result, chart, isApplied);
}

/** Leaves the check, for another way if there is one; also what the back key does. */
export function leaveCheckGrid(goOn = () => {}): void {
  if (isApplied && !mayDropWork()) return;
  closeCheckGrid();
  if (isApplied && inBodyState('has-canvas')) services.exitEditorToHome?.(false);
  goOn();
}

export function startCheckGrid(from: Road): void {
  road = from;
  onPress('cgConfirm', confirmLattice);
  onPress('cgBack', () => leaveCheckGrid());
  onPress('cgRetake', () => leaveCheckGrid(road.retake));
  onPress('cgManual', () => leaveCheckGrid(road.alignByHand));
  for (const id of ['cgToggleFill', 'cgToggleGrid']) {
    byId(id, HTMLInputElement).addEventListener('change', drawCheckGrid);
  }
  new ResizeObserver(drawCheckGrid).observe(byId('checkGridCanvas', HTMLCanvasElement));
}

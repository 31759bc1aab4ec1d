import { assign } from '../../../shell/assign.ts';
import { byId, onPress, onSinglePress, showPressed } from '../../../shell/dom.ts';
import { myToast } from '../../../shell/feedback.ts';
import type { Point } from '../../../shell/homography.ts';
import { closeLayer, isLayerOpen, openLayer } from '../../../shell/layers.ts';
import { pictureSize } from '../../../shell/picture.ts';
import type { ManualChart, ManualLattice } from '../../fitted-lattice.ts';
import { drawAlignment } from './draw.ts';
import {
  type AlignView,
  heldAt,
  latticeCorner,
  moveWindow,
  openingView,
  pullBlue,
  resize,
  setCells,
  setPitch,
  toggleLock,
  zoomAbout,
} from './view.ts';

const canvas = () => byId('manualAlignCanvas', HTMLCanvasElement);
const pixelRatio = () => window.devicePixelRatio || 2;

let chart: ManualChart | null = null;
let view: AlignView;

/** What the fingers do, as it was when they began. Null for a finger that is left of a pinch. */
type Grip =
  | { what: 'red' | 'blue' | 'picture'; finger: Point; start: Readonly<AlignView> }
  | { what: 'pinch'; distance: number; middle: Point; start: Readonly<AlignView> };
let grip: Grip | null = null;
const fingers = new Map<number, Point>();

/** Lets the user lay a small window of cells over the chart until its lattice fits. */
export function openAlign(next: ManualChart): void {
  chart = next;
  openLayer('maPage');
  view = openingView(pictureSize(chart.img), fitCanvas());
  fingers.clear();
  grip = null;
  refresh();
}

/** As the user has left it. */
export function reopenAlign(): void {
  openLayer('maPage');
  refresh();
}

function closeAlign(): void {
  closeLayer('maPage');
}

export function forgetAlign(): void {
  closeAlign();
  chart = null;
  canvas().width = 0;
}

function fitCanvas(): { width: number; height: number } {
  const { clientWidth, clientHeight } = canvas();
  const size = { width: Math.max(50, clientWidth), height: Math.max(50, clientHeight) };
  canvas().width = Math.floor(size.width * pixelRatio());
  canvas().height = Math.floor(size.height * pixelRatio());
  return size;
}

function refresh(): void {
  const { cols, rows, pitch, locked } = view;
  const texts = {
    maGridSizeVal: `${cols}×${rows}`,
    maWVal: cols,
    maHVal: rows,
    maPitchVal: pitch.toFixed(1),
    maLockIco: locked ? '🔒' : '🔓',
    maLockTxt: locked ? '已锁定' : '锁定',
  };
  for (const [id, text] of Object.entries(texts)) byId(id, HTMLElement).textContent = String(text);
  byId('maLockIco', HTMLElement).className = `ico ico-${locked ? 'lock' : 'unlock'}`;
  showPressed(byId('maLockBtn', HTMLElement), locked !== null);
  byId('maArrows', HTMLElement).classList.toggle('off', locked !== null);
  draw();
}

function draw(): void {
  const context = canvas().getContext('2d');
  if (!chart || !context) return;
  const held = grip?.what === 'red' || grip?.what === 'blue' ? grip.what : null;
  drawAlignment(context, chart.img, view, held, pixelRatio());
}

function takeHold(): void {
  const start = structuredClone(view);
  const [finger, other] = fingers.values();
  if (fingers.size === 1) grip = { what: heldAt(view, finger), finger, start };
  else if (fingers.size === 2) grip = { what: 'pinch', ...spread(finger, other), start };
}

const spread = (one: Point, other: Point) => ({
  distance: Math.hypot(other.x - one.x, other.y - one.y) || 1,
  middle: { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 },
});

function follow(): void {
  if (!grip) return;
  const [finger, other] = fingers.values();
  const { start } = grip;
  if (grip.what === 'pinch') {
    if (other) zoomAbout(view, start, grip.middle, spread(finger, other).distance / grip.distance);
  } else {
    const right = finger.x - grip.finger.x;
    const down = finger.y - grip.finger.y;
    if (grip.what === 'red') moveWindow(view, start.free, right, down);
    else if (grip.what === 'blue') pullBlue(view, start.pitch, right, down);
    else assign(view, { left: start.left + right, top: start.top + down });
  }
  refresh();
}

function bindFingers(): void {
  const place = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top } = canvas().getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };
  canvas().addEventListener('pointerdown', (event) => {
    canvas().setPointerCapture(event.pointerId);
    fingers.set(event.pointerId, place(event));
    takeHold();
    draw();
  });
  canvas().addEventListener('pointermove', (event) => {
    if (!fingers.has(event.pointerId)) return;
    fingers.set(event.pointerId, place(event));
    follow();
  });
  const letGo = ({ pointerId }: PointerEvent) => {
    fingers.delete(pointerId);
    grip = null;
    draw();
  };
  canvas().addEventListener('pointerup', letGo);
  canvas().addEventListener('pointercancel', letGo);
}

const STEPS: Record<string, () => void> = {
  maWMinus: () => setCells(view, 'cols', view.cols - 1),
  maWPlus: () => setCells(view, 'cols', view.cols + 1),
  maHMinus: () => setCells(view, 'rows', view.rows - 1),
  maHPlus: () => setCells(view, 'rows', view.rows + 1),
  maPitchMinus: () => setPitch(view, view.pitch - 0.1),
  maPitchPlus: () => setPitch(view, view.pitch + 0.1),
  maLockBtn: () => {
    toggleLock(view);
    myToast(view.locked ? '红准星已锁定（跟图纸固定）' : '红准星已解锁');
  },
};

/** Layout pixels that a press on an arrow moves the window by. */
const NUDGE = 0.5;

function confirm(road: { confirm(lattice: ManualLattice): void }): void {
  if (!chart) return;
  const { x: gridOffsetX, y: gridOffsetY } = latticeCorner(view);
  closeAlign();
  road.confirm({ ...chart, cellImg: view.pitch, gridOffsetX, gridOffsetY });
}

export function startAlign(road: { confirm(lattice: ManualLattice): void; leave(): void }): void {
  onPress('maBack', road.leave);
  onSinglePress('maNext', () => confirm(road));
  for (const [id, step] of Object.entries(STEPS)) {
    onPress(id, () => {
      step();
      refresh();
    });
  }
  for (const arrow of byId('maArrows', HTMLElement).querySelectorAll<HTMLElement>('[data-step]')) {
    const [right, down] = (arrow.dataset.step ?? '').split(',').map(Number);
    arrow.addEventListener('click', () => {
      if (view.locked) return;
      moveWindow(view, view.free, right * NUDGE, down * NUDGE);
      refresh();
    });
  }
  bindFingers();
  new ResizeObserver(() => {
    if (!chart || !isLayerOpen('maPage')) return;
    resize(view, fitCanvas());
    draw();
  }).observe(canvas());
}

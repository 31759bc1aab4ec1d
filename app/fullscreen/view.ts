import { patternCanvas } from '../canvas/canvas.ts';
import { fullscreen, resetView, showsFilterPicture, showsSheet } from '../canvas/fullscreen.ts';
import { saveDrawing } from '../drawings/save.ts';
import { assign } from '../shell/assign.ts';
import { inBodyState, setBodyState } from '../shell/body-state.ts';
import { clamp } from '../shell/clamp.ts';
import { byId, onPress, onSinglePress } from '../shell/dom.ts';
import { openLayer } from '../shell/layers.ts';
import { afterDrawing } from '../shell/pace.ts';
import { services } from '../shell/services.ts';
import { fitPicture } from './fit.ts';
import { resetControls } from './panels.ts';

/** Shows the canvas full screen, also from a page that had put the editor away. */
function openFullscreen(): void {
  openLayer('canvasSection');
  setBodyState('has-canvas', true);
  byId('uploadArea', HTMLElement).hidden = true;
  startView();
}

function startView(): void {
  setBodyState('filter-mode', showsFilterPicture());
  setBodyState('home-mode', false);
  setBodyState('perler-mode', true);
  window.CastBridge?.setFullscreen?.(true);
  // Sizes that an editing view has left on the canvas.
  patternCanvas().removeAttribute('style');

  resetControls();
  // Only patterns go on where they were shifted to.
  if (showsSheet() || showsFilterPicture()) resetView();
  fitCanvasToScreen();
  if (inBodyState('aux-ss')) afterDrawing(() => services.sendFrame?.());
}

const BARS_ABOVE = ['auxTopbar', 'auxCfCtrl', 'calliLivePanel', 'fourColorPaletteBar'];

/** Fits the picture into what the panels leave free. A pinch is forgotten, the pan stays. */
function fitCanvasToScreen(): void {
  const canvas = patternCanvas();
  if (!inBodyState('perler-mode') || canvas.width === 0) return;
  const heightOf = (id: string) => byId(id, HTMLElement).offsetHeight;
  const edgeOf = (id: string) => byId(id, HTMLElement).getBoundingClientRect().bottom;
  const isLying = innerWidth > innerHeight;
  // What isn't shown has its edge at 0.
  const aboveHeight = Math.max(...BARS_ABOVE.map(edgeOf));
  const { scale, centreY } = fitPicture(
    canvas,
    { width: innerWidth, height: innerHeight },
    {
      listWidth: byId('perlerColorPanel', HTMLElement).offsetWidth,
      // In a lying phone the toolbar is as high as the window, and stands beside the picture.
      toolbarHeight: isLying ? 0 : heightOf('perlerToolbar'),
      aboveHeight,
      // Alone on a standing screen, the picture is in its very middle.
      belowHeight: heightOf('auxDrawLegend') + (isLying || aboveHeight ? heightOf('bottomTabBar') : 0),
    },
  );
  assign(fullscreen, { scale, baseScale: scale, centreY });
  if (!services.renderKeystoneWarp?.()) placeCanvas();
  showZoom();
}

/** Places the canvas after a pinch or a shift. Corners that were set by hand outdo both. */
function applyTransform(): void {
  const { width, height } = patternCanvas();
  if (!width || !height || services.renderKeystoneWarp?.()) return;
  placeCanvas();
  showZoom();
}

/** The canvas lies in the window's top left corner; its transform alone brings it to its place. */
function placeCanvas(): void {
  const canvas = patternCanvas();
  const { scale, panX, panY, centreY } = fullscreen;
  const left = (innerWidth - canvas.width * scale) / 2 + panX;
  const top = (innerHeight - canvas.height * scale) / 2 + panY + centreY;
  canvas.style.transform = `translate(${left}px, ${top}px) scale(${scale})`;
}

function showZoom(): void {
  const percent = Math.round((fullscreen.scale / fullscreen.baseScale) * 100);
  byId('zoomIndicator', HTMLElement).textContent = `${percent}%`;
}

const SMALLEST_SCALE = 0.05;
const LARGEST_SCALE = 5;

/** Fingers may lie beside a small picture too. */
function bindPinch(screen: HTMLElement): void {
  let startDistance = 1;
  let startScale = 1;
  const isPinch = ({ touches }: TouchEvent) => inBodyState('perler-mode') && touches.length === 2;
  const distance = ({ touches: [one, other] }: TouchEvent) =>
    Math.max(1, Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY));

  screen.addEventListener(
    'touchstart',
    (event) => {
      if (!isPinch(event)) return;
      startDistance = distance(event);
      startScale = fullscreen.scale;
    },
    { passive: true },
  );
  screen.addEventListener(
    'touchmove',
    (event) => {
      if (!isPinch(event)) return;
      event.preventDefault();
      const scale = (startScale * distance(event)) / startDistance;
      fullscreen.scale = clamp(scale, SMALLEST_SCALE, LARGEST_SCALE);
      applyTransform();
    },
    { passive: false },
  );
}

function save(): void {
  const keep = () => void saveDrawing();
  if (services.withWholePicture) services.withWholePicture(keep);
  else keep();
}

export function startFullscreen(): void {
  assign(services, { openFullscreen, fitCanvasToScreen, applyTransform });
  onPress('startPerlerBtn', startView);
  for (const button of ['perlerSaveBtn', 'auxSaveBtn']) onSinglePress(button, save);
  bindPinch(byId('imageArea', HTMLElement));
  addEventListener('resize', fitCanvasToScreen);
}

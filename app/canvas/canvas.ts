import { beadTotal } from '../pattern/counts.ts';
import { cellUnit, drawPixelPicture, showsPicture } from '../pattern/draw-over-picture.ts';
import { drawPhotoPattern } from '../pattern/draw-pattern.ts';
import type { PixelData, SampledColor } from '../pattern/types.ts';
import { assign } from '../shell/assign.ts';
import { setBodyState } from '../shell/body-state.ts';
import { byId, findById, onPress, showPressed } from '../shell/dom.ts';
import { openLayer } from '../shell/layers.ts';
import { services } from '../shell/services.ts';
import { editor, markChanged } from './state.ts';

export const patternCanvas = (): HTMLCanvasElement => byId('pixelCanvas', HTMLCanvasElement);

/** Redraws the current pattern, with one colour highlighted or none. Its builder has sized the canvas. */
function renderCanvas(highlightHex: string | null): void {
  const pattern = editor.currentPixelData;
  const context = patternCanvas().getContext('2d');
  // A record of colours alone belongs to a filter picture, which stays on the canvas.
  if (!pattern?.cols || !context) return;
  if (showsPicture(pattern)) drawPixelPicture(context, pattern, highlightHex);
  else {
    drawPhotoPattern(context, pattern, {
      highlight: highlightHex,
      showGrid: editor.showGrid,
      showCodes: editor.showDebugColors,
      rawPixelColors: editor.rawPixelColors,
      background: findById('bgSelect', HTMLSelectElement)?.value ?? 'white',
    });
  }
}

/** Runs an action on the canvas while it shows all colours, whichever is highlighted: for pictures that are kept. */
export function withoutHighlight<Result>(action: () => Result): Result {
  const { highlightedColour } = editor;
  if (!highlightedColour) return action();
  renderCanvas(null);
  try {
    return action();
  } finally {
    renderCanvas(highlightedColour);
  }
}

export function updateStats(): void {
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  byId('statTotal', HTMLElement).textContent = beadTotal(pattern.colorMap).toLocaleString();
  byId('statColors', HTMLElement).textContent = String(pattern.colorMap.size);
  byId('statSize', HTMLElement).textContent = `${pattern.cols}×${pattern.rows} (${pattern.cellSize}px)`;
  updateSelectedStat();
}

function updateSelectedStat(): void {
  const highlighted = editor.currentPixelData?.colorMap.get(editor.highlightedColour ?? '');
  byId('statSelected', HTMLElement).textContent = highlighted ? String(highlighted.count) : '—';
}

/** Makes a pattern the current one and draws it, with what a photo shows under its cells. */
export function setPattern(pattern: PixelData, rawPixelColors: (SampledColor | null)[][] = []): void {
  const { currentGridSize, activePalette } = editor;
  assign(editor, { currentPixelData: pattern, rawPixelColors, madeWith: { currentGridSize, activePalette } });
  markChanged({ isWork: false });
  sizeCanvas(pattern);
  showRecolouring();
}

/** Shows a pattern that was in hand before, in the state in which it was left. */
export function setPatternAgain(pattern: PixelData): void {
  editor.currentPixelData = pattern;
  sizeCanvas(pattern);
  showRecolouring();
}

function sizeCanvas(pattern: PixelData): void {
  const canvas = patternCanvas();
  canvas.width = pattern.cols * cellUnit(pattern);
  canvas.height = pattern.rows * cellUnit(pattern);
}

/** After a change of the whole pattern's colours: draws it anew and tells every screen that shows it. */
export function showRecolouring(): void {
  redrawPattern();
  document.dispatchEvent(new Event('gridColorsChanged'));
}

function redrawPattern(): void {
  const { highlightedColour, currentPixelData } = editor;
  // Without its colour a highlight would leave the whole pattern grey.
  if (highlightedColour && !currentPixelData?.colorMap.has(highlightedColour))
    editor.highlightedColour = null;
  renderCanvas(editor.highlightedColour);
  updateStats();
}

/** Before another picture takes the canvas: drops what belonged to the last one. */
export function beginNewPicture(): void {
  services.keepUnsavedWork?.();
  editor.sheet = null;
  editor.filterPicture = null;
  patternCanvas().classList.remove('smooth');
}

/** Every builder of a picture ends here. */
export function showEditor(): void {
  byId('uploadArea', HTMLElement).hidden = true;
  openLayer('canvasSection');
  byId('controlArea', HTMLElement).hidden = false;
  setBodyState('has-canvas', true);
  setBodyState('home-mode', false);
}

export function setPixelMode(on: boolean): void {
  editor.isPixelMode = on;
  setBodyState('pixel-mode', on);
}

export const exitPixelMode = (): void => setPixelMode(false);

function toggle(flag: 'showGrid' | 'showDebugColors', button: string): void {
  editor[flag] = !editor[flag];
  showPressed(byId(button, HTMLElement), editor[flag], 'active');
  renderCanvas(editor.highlightedColour);
}

export const toggleGrid = (): void => toggle('showGrid', 'gridToggle');

export function startPatternCanvas(): void {
  onPress('gridToggle', toggleGrid);
  onPress('debugColorBtn', () => toggle('showDebugColors', 'debugColorBtn'));
  findById('bgSelect', HTMLSelectElement)?.addEventListener('input', () =>
    renderCanvas(editor.highlightedColour),
  );
}

import { beginNewPicture, exitPixelMode, setPattern, showEditor } from '../canvas/canvas.ts';
import { openPicture } from '../canvas/open-picture.ts';
import { editor } from '../canvas/state.ts';
import { buildActivePalette } from '../pattern/active-palette.ts';
import {
  beadsFromSamples,
  type CellSamples,
  type ConvertedPhoto,
  cellSpan,
  type GridSize,
  gridFor,
  gridLevelBackgroundRemoval,
  sampleRow,
} from '../pattern/conversion.ts';
import type { Brand } from '../pattern/palettes.ts';
import { albumPickAsFile } from '../shell/album-picker.ts';
import { byId, findById, onPress } from '../shell/dom.ts';
import { hideLoading, showLoading } from '../shell/loading.ts';
import { createPace } from '../shell/pace.ts';
import { bandReader, type Picture, pictureSize } from '../shell/picture.ts';
import { services } from '../shell/services.ts';
import { processPixelImage } from './pixel-import.ts';

/** Makes a picture file the current pattern. Files that are no pictures are ignored. */
export function processImage(file: File | null | undefined): Promise<void> {
  return openPicture(file, '正在转换像素画...', async (picture) => {
    services.clearKeystoneState?.();
    beginNewPicture();
    exitPixelMode();
    editor.currentMode = 'perler';
    editor.sourceImage = picture;
    editor.currentGridSize = selectedGridSize();
    editor.highlightedColor = null;
    await drawPixelArt(editor.currentGridSize);
    showEditor();
  });
}

let latestRun = 0;
let running = 0;

/** Whether the current pattern is about to be replaced by one of another size or palette. */
export const isConverting = (): boolean => running > 0;

/**
 * Converts the source picture with `gridSize` cells on its long side. Until it has ended the old pattern stays;
 * a run or another picture that comes meanwhile replaces this one.
 */
async function drawPixelArt(gridSize: number): Promise<void> {
  const picture = editor.sourceImage;
  if (!picture) return;
  const run = ++latestRun;
  running++;
  try {
    const isOvertaken = () => run !== latestRun || picture !== editor.sourceImage;
    const converted = await convertPhoto(picture, gridSize, isOvertaken);
    if (converted) setPattern(converted.pattern, converted.rawPixelColors);
  } finally {
    running--;
  }
}

/** Gives the page its turn between small steps; null once the run is overtaken. */
async function convertPhoto(
  picture: Picture,
  gridSize: number,
  isOvertaken: () => boolean,
): Promise<ConvertedPhoto | null> {
  const pace = createPace();
  const { width, height } = pictureSize(picture);
  const grid = gridFor(width, height, gridSize);
  const samples = new Uint8ClampedArray(grid.cols * grid.rows * 4);
  const readBand = bandReader(picture, Math.ceil(height / grid.rows) + 1);
  for (let gy = 0; gy < grid.rows; gy++) {
    sampleRow(readBand(...cellSpan(gy, grid.rows, height)), grid.cols, samples, gy);
    await pace();
    if (isOvertaken()) return null;
  }

  const beads = beadsFromSamples(samples, grid, editor.activePalette, findBackground(samples, grid));
  let step = beads.next();
  while (!step.done) {
    await pace();
    if (isOvertaken()) return null;
    step = beads.next();
  }
  return step.value;
}

function findBackground(samples: CellSamples, { cols, rows }: GridSize): Set<number> {
  if (findById('bgRemoveSelect', HTMLSelectElement)?.value !== 'auto') return new Set();
  const margin = Number.parseInt(findById('marginSlider', HTMLInputElement)?.value ?? '', 10) || 22;
  const protectLight = findById('protectLightToggle', HTMLInputElement)?.checked ?? false;
  return gridLevelBackgroundRemoval(samples, cols, rows, margin, protectLight);
}

const selectedGridSize = (): number => Number.parseInt(byId('sizeSelect', HTMLSelectElement).value, 10);

const convertAgain = (): Promise<void> => drawPixelArt(editor.currentGridSize);

/** Takes another palette and converts the current photo with it. */
function applyPalette(size: number): void {
  showLoading('正在切换色板...');
  // After the overlay is drawn: the selection itself holds the page for a moment.
  setTimeout(async () => {
    try {
      editor.activePalette = buildActivePalette(byId('brandSelect', HTMLSelectElement).value as Brand, size);
      await convertAgain();
    } finally {
      hideLoading();
    }
  }, 60);
}

export function startConversion(): void {
  byId('sizeSelect', HTMLSelectElement).addEventListener('change', () => {
    editor.currentGridSize = selectedGridSize();
    void convertAgain();
  });
  const palette = byId('paletteSelect', HTMLSelectElement);
  for (const select of [palette, byId('brandSelect', HTMLSelectElement)]) {
    select.addEventListener('change', () => applyPalette(Number.parseInt(palette.value, 10)));
  }
  onPress('reloadBtn', () => albumPickAsFile(editor.isPixelMode ? processPixelImage : processImage));
  startConversionSettings();
}

/** Controls of the background removal, which a page may lack. */
function startConversionSettings(): void {
  const removal = findById('bgRemoveSelect', HTMLSelectElement);
  removal?.addEventListener('change', () => {
    const margin = findById('marginGroup', HTMLElement);
    if (margin) margin.hidden = removal.value !== 'auto';
    void convertAgain();
  });
  const slider = findById('marginSlider', HTMLInputElement);
  slider?.addEventListener('input', () => {
    const label = findById('marginValue', HTMLElement);
    if (label) label.textContent = slider.value;
    void convertAgain();
  });
  findById('protectLightToggle', HTMLInputElement)?.addEventListener('change', () => void convertAgain());
}

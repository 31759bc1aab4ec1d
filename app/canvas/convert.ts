import {
  beadsFromSamples,
  type CellSamples,
  type ConvertedPhoto,
  cellSpan,
  type GridSize,
  gridFor,
  plainBackground,
  sampleRow,
} from '../pattern/conversion.ts';
import { assign } from '../shell/assign.ts';
import { byId, findById } from '../shell/dom.ts';
import { createPace } from '../shell/pace.ts';
import { atMost, bandReader, type Picture, pictureSize } from '../shell/picture.ts';
import { services } from '../shell/services.ts';
import { beginNewPicture, exitPixelMode, setPattern, showEditor } from './canvas.ts';
import { openPicture } from './open-picture.ts';
import { areChosen, chosenValues, photoInHand, takeBack } from './photo-in-hand.ts';
import { editor } from './state.ts';
import { keepStepsOf } from './undo.ts';

/** A cell still has many pixels then, and the photo stays in memory while its pattern is beaded for hours. */
const LONGEST_SIDE = 4096;

/** Makes a picture file the current pattern. Files that are no pictures are ignored. */
export function processImage(file: File | null | undefined): Promise<void> {
  return openPicture(file, '正在转换像素画...', async (photo, isLeft) => {
    const picture = await atMost(photo, LONGEST_SIDE);
    if (picture !== photo && 'close' in photo) photo.close();
    const conversion = chosenValues();
    const currentGridSize = selectedGridSize();
    const converted = await convertPhoto(picture, currentGridSize, isLeft);
    if (!converted) return null;
    return () => {
      services.clearKeystoneState?.();
      beginNewPicture();
      exitPixelMode();
      assign(editor, { sourceImage: picture, conversion, currentGridSize });
      assign(editor, { currentMode: 'perler', highlightedColour: null });
      setPattern(converted.pattern, converted.rawPixelColors);
      showEditor();
    };
  });
}

let latestRun = 0;
let running = 0;

/** Whether the current pattern is about to be replaced by one of another size or palette. */
export const isConverting = (): boolean => running > 0;

/**
 * Converts the source picture again, after a change of size, palette or background. Until that has ended the old pattern
 * stays, and undo leads back to it; a run or another picture that comes meanwhile replaces this one.
 */
export async function convertAgain(): Promise<void> {
  const picture = editor.sourceImage;
  if (!picture) return;
  const run = ++latestRun;
  const choices = chosenValues();
  running++;
  try {
    // Undo may have brought other choices back.
    const isOvertaken = () => run !== latestRun || picture !== editor.sourceImage || !areChosen(choices);
    const converted = await convertPhoto(picture, editor.currentGridSize, isOvertaken);
    if (!converted) return;
    const last = photoInHand();
    editor.conversion = choices;
    setPattern(converted.pattern, converted.rawPixelColors);
    if (last) keepStepsOf(last.pattern, () => takeBack(last));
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

function findBackground(samples: CellSamples, grid: GridSize): Set<number> {
  if (findById('bgRemoveSelect', HTMLSelectElement)?.value !== 'auto') return new Set();
  const margin = Number.parseInt(findById('marginSlider', HTMLInputElement)?.value ?? '', 10) || 22;
  const protectLight = findById('protectLightToggle', HTMLInputElement)?.checked ?? false;
  return plainBackground(samples, grid, { margin, protectLight });
}

export const selectedGridSize = (): number =>
  Number.parseInt(byId('sizeSelect', HTMLSelectElement).value, 10);

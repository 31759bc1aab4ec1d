/*
 * Turns a picture of flat squares into a bead pattern: a block size is chosen first, then the
 * picture is read one row of blocks at a time and each block's colour is matched to the active
 * palette. All of this runs in the callback given to openPicture. The editor's pattern is replaced
 * only in the function that this callback returns, so a reading that fails leaves the current
 * pattern as it was.
 */
import { getCellSize } from '../pattern/cell-size.ts';
import { nearestIn } from '../pattern/colour.ts';
import { countBead } from '../pattern/counts.ts';
import { blockColours, findBlockSize } from '../pattern/pixel-picture.ts';
import type { Bead, ColorMap, PixelData } from '../pattern/types.ts';
import { byId } from '../shell/dom.ts';
import { setLoadingText } from '../shell/loading.ts';
import { createPace } from '../shell/pace.ts';
import { bandReader, type Picture, pictureSize } from '../shell/picture.ts';
import { services } from '../shell/services.ts';
import { openPicture } from './open-picture.ts';
import { showPattern } from './show.ts';
import { editor } from './state.ts';

/** Makes a picture that consists of single-coloured squares the current pattern, one bead a square. */
export function processPixelImage(file: File | null | undefined): Promise<void> {
  return openPicture(file, '正在读取像素图纸...', async (picture) => {
    const pattern = await readPattern(picture, chooseBlockSize(picture));
    return () => {
      services.clearKeystoneState?.();
      showPattern(pattern);
    };
  });
}

function chooseBlockSize(picture: Picture): number {
  const { width, height } = pictureSize(picture);
  // An empty field parses to NaN, which fails both comparisons below, so it leads to detection
  // just as 0 or 65 does.
  const typed = Number.parseInt(byId('debugBlockSize', HTMLInputElement).value, 10);
  const isTyped = typed >= 1 && typed <= 64;
  const size = isTyped
    ? typed
    : findBlockSize(width, height, () => bandReader(picture, height)(0, height).data);
  // Only whole blocks count: 100 pixels in blocks of 8 give 12, and the last 4 pixels are left
  // out.
  const grid = `${Math.floor(width / size)}×${Math.floor(height / size)}格`;
  const origin = isTyped ? '[手动]' : '[自动]';
  byId('debugInfo', HTMLElement).textContent = `→ ${grid} (${size}px/块) ${origin}`;
  setLoadingText(`检测: ${size}px/块 → ${grid} ${origin}`);
  console.info(`[pixel picture] ${width}×${height} in blocks of ${size}`);
  return size;
}

async function readPattern(picture: Picture, blockSize: number): Promise<PixelData> {
  const { width, height } = pictureSize(picture);
  const cols = Math.floor(width / blockSize);
  const rows = Math.floor(height / blockSize);
  const nearest = nearestIn(editor.activePalette);
  const readBand = bandReader(picture, blockSize);
  const pace = createPace();
  const colorMap: ColorMap = new Map();
  const pixelColors: (Bead | null)[][] = [];
  for (let gy = 0; gy < rows; gy++) {
    const colours = blockColours(readBand(gy * blockSize, (gy + 1) * blockSize), blockSize);
    // Each colour is one number, red in the highest byte: 0xC84545 splits into 200, 69 and 69. A
    // null block stays an empty cell and is not counted.
    const beads = colours.map((rgb) =>
      rgb === null ? null : nearest(rgb >> 16, (rgb >> 8) & 255, rgb & 255),
    );
    for (const bead of beads) if (bead) countBead(colorMap, bead);
    pixelColors.push(beads);
    await pace();
  }
  // imgW and imgH cover the whole blocks, imgSrcW and imgSrcH the full picture: 96 and 100 in the
  // example above.
  return {
    pixelColors,
    colorMap,
    cols,
    rows,
    cellSize: getCellSize(Math.max(cols, rows)),
    img: picture,
    imgW: cols * blockSize,
    imgH: rows * blockSize,
    imgSrcW: width,
    imgSrcH: height,
    blockSize,
    cellMods: new Set(),
  };
}

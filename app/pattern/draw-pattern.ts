import { clamp } from '../shell/clamp.ts';
import { readableCanvas } from '../shell/picture.ts';
import { isBright } from './colour.ts';
import { fillDisc, ROUND } from './round-bead.ts';
import type { PixelData, SampledColor } from './types.ts';

/** A pattern read from a pixel picture is drawn over that picture, in the picture's own pixels. */
export const showsPicture = (pattern: PixelData): boolean => pattern.img !== undefined;

/** Canvas pixels a cell. */
export const cellUnit = (pattern: PixelData): number =>
  (showsPicture(pattern) && pattern.blockSize) || pattern.cellSize;

export const cellKey = (gx: number, gy: number): string => `${gy}_${gx}`;

interface PhotoView {
  highlight: string | null;
  showGrid: boolean;
  showCodes: boolean;
  /** What the photo shows under each cell: empty slots are painted in it. */
  rawPixelColors: (SampledColor | null)[][];
  background: string;
}

const DIMMED = '#4e4e4e';

export function drawPhotoPattern(
  context: CanvasRenderingContext2D,
  pattern: PixelData,
  view: PhotoView,
): void {
  context.clearRect(0, 0, context.canvas.width, context.canvas.height);
  drawBackground(context, pattern, view.background);
  drawCells(context, pattern, view);
  if (view.highlight && pattern.cellSize >= 4) markHighlight(context, pattern, view.highlight);
  if (view.showGrid) drawGrid(context, pattern);
  if (view.showCodes && pattern.cellSize >= 6) drawCodes(context, pattern, view.rawPixelColors);
}

/** The pattern as beads on a white pegboard; where these would be too small, as plain squares. */
export function drawBeads(
  context: CanvasRenderingContext2D,
  pattern: PixelData,
  view: Pick<PhotoView, 'highlight' | 'showGrid'> & { areRound: boolean },
): void {
  const { width, height } = context.canvas;
  const fill = (operation: GlobalCompositeOperation, style: string | CanvasPattern | null) => {
    context.globalCompositeOperation = operation;
    context.fillStyle = style ?? BOARD;
    context.fillRect(0, 0, width, height);
  };
  context.clearRect(0, 0, width, height);
  drawCells(context, pattern, { ...view, rawPixelColors: [] });
  if (view.areRound) {
    // A bead's hole and surroundings, and a bare peg, look the same everywhere: one tile each, repeated.
    fill('source-atop', context.createPattern(beadTile(pattern.cellSize), 'repeat'));
    fill('destination-over', context.createPattern(pegTile(pattern.cellSize), 'repeat'));
    context.globalCompositeOperation = 'source-over';
    drawRims(context, pattern, view.highlight);
  } else fill('destination-over', BOARD);
  context.globalCompositeOperation = 'source-over';
  if (view.showGrid) drawGrid(context, pattern);
}

const BOARD = '#ffffff';
const PALE_FROM = 230;

/** Without a rim a white bead looks like a bare peg. */
function drawRims(context: CanvasRenderingContext2D, pattern: PixelData, highlight: string | null): void {
  const { cellSize: side, colorMap, pixelColors } = pattern;
  const pale = new Set(
    [...colorMap.keys()].filter((hex) => isBright(hex, PALE_FROM) && (!highlight || hex === highlight)),
  );
  if (!pale.size) return;
  const radius = ((ROUND.bead - 0.04) / 2) * side;
  context.beginPath();
  pixelColors.forEach((row, gy) => {
    row.forEach((bead, gx) => {
      if (!bead || !pale.has(bead.hex)) return;
      const [x, y] = [(gx + 0.5) * side, (gy + 0.5) * side];
      context.moveTo(x + radius, y);
      context.arc(x, y, radius, 0, 7);
    });
  });
  context.lineWidth = 0.04 * side;
  context.strokeStyle = 'rgba(27,43,36,0.28)';
  context.stroke();
}

function boardTile(side: number): CanvasRenderingContext2D {
  const tile = readableCanvas(side, side);
  tile.fillStyle = BOARD;
  tile.fillRect(0, 0, side, side);
  return tile;
}

function beadTile(side: number): HTMLCanvasElement {
  const tile = boardTile(side);
  tile.globalCompositeOperation = 'destination-out';
  fillDisc(tile, side, ROUND.bead, '#000000');
  tile.globalCompositeOperation = 'source-over';
  fillDisc(tile, side, ROUND.hole, ROUND.holeColour);
  return tile.canvas;
}

function pegTile(side: number): HTMLCanvasElement {
  const tile = boardTile(side);
  fillDisc(tile, side, ROUND.peg, '#d9e2d0');
  return tile.canvas;
}

/** Enlarged from one pixel a cell: many times quicker than a square for each. */
function drawCells(
  context: CanvasRenderingContext2D,
  pattern: PixelData,
  view: Pick<PhotoView, 'highlight' | 'rawPixelColors'>,
): void {
  const { cols, rows, cellSize } = pattern;
  context.imageSmoothingEnabled = false;
  context.drawImage(cellPicture(pattern, view), 0, 0, cols * cellSize, rows * cellSize);
}

/** The pattern as a picture of one pixel a cell, clear where no bead lies. */
export function cellPicture(
  { cols, rows, pixelColors }: PixelData,
  { highlight, rawPixelColors }: Pick<PhotoView, 'highlight' | 'rawPixelColors'> = {
    highlight: null,
    rawPixelColors: [],
  },
): HTMLCanvasElement {
  const cells = readableCanvas(cols, rows);
  const picture = cells.createImageData(cols, rows);
  const pixels = new DataView(picture.data.buffer);
  // Reading every cell's colour text anew would take most of the time.
  const known = new Map<string, number>();
  const pixelOf = (hex: string): number => {
    let pixel = known.get(hex);
    if (pixel === undefined) {
      pixel = (Number.parseInt(hex.slice(1), 16) << 8) | 255;
      known.set(hex, pixel);
    }
    return pixel;
  };
  pixelColors.forEach((row, gy) => {
    row.forEach((bead, gx) => {
      const isDimmed = bead && highlight && bead.hex !== highlight;
      const hex = isDimmed ? DIMMED : (bead ?? rawPixelColors[gy]?.[gx])?.hex;
      if (hex) pixels.setUint32((gy * cols + gx) * 4, pixelOf(hex));
    });
  });
  cells.putImageData(picture, 0, 0);
  return cells.canvas;
}

function drawBackground(context: CanvasRenderingContext2D, pattern: PixelData, background: string): void {
  const { cols, rows, cellSize } = pattern;
  const plain = { lightgray: '#d0d0d0', darkgray: '#444444', checker: '#c8c8c8' }[background] ?? '#ffffff';
  context.fillStyle = plain;
  context.fillRect(0, 0, context.canvas.width, context.canvas.height);
  if (background !== 'checker') return;
  context.fillStyle = '#e0e0e0';
  for (let gy = 0; gy < rows; gy++) {
    for (let gx = gy % 2; gx < cols; gx += 2) {
      context.fillRect(gx * cellSize, gy * cellSize, cellSize, cellSize);
    }
  }
}

/** Frames the cells of the highlighted colour and marks their corners. */
function markHighlight(context: CanvasRenderingContext2D, pattern: PixelData, hex: string): void {
  const { pixelColors, cellSize: size } = pattern;
  const ink = isBright(hex) ? '0,0,0' : '255,255,255';
  const corner = Math.max(1, Math.floor(size * 0.22));
  context.strokeStyle = `rgba(${ink},0.8)`;
  context.fillStyle = `rgba(${ink},0.55)`;
  context.lineWidth = Math.max(1.5, size * 0.15);
  pixelColors.forEach((row, gy) => {
    row.forEach((bead, gx) => {
      if (bead?.hex !== hex) return;
      const [x, y] = [gx * size, gy * size];
      context.strokeRect(x + 0.5, y + 0.5, size - 1, size - 1);
      for (const left of [x, x + size - corner]) {
        for (const top of [y, y + size - corner]) context.fillRect(left, top, corner, corner);
      }
    });
  });
}

function drawGrid(context: CanvasRenderingContext2D, pattern: PixelData): void {
  const { cellSize } = pattern;
  if (cellSize < 4) return;
  const [thin, section, every, width] =
    cellSize >= 8 ? [0.08, 0.18, 8, 2] : cellSize >= 6 ? [0.05, 0.12, 8, 2] : [0.05, 0.12, 16, 1];
  context.lineWidth = 1;
  context.strokeStyle = `rgba(0,0,0,${thin})`;
  strokeGrid(context, pattern, 1);
  context.lineWidth = width;
  context.strokeStyle = `rgba(0,0,0,${section})`;
  strokeGrid(context, pattern, every);
}

/** Lines along every so many cells. An offset of half a pixel makes thin ones sharp. */
export function strokeGrid(
  context: CanvasRenderingContext2D,
  { cols, rows, cellSize }: PixelData,
  every: number,
  offset = 0,
): void {
  context.beginPath();
  for (let gx = 0; gx <= cols; gx += every) {
    context.moveTo(gx * cellSize + offset, 0);
    context.lineTo(gx * cellSize + offset, rows * cellSize);
  }
  for (let gy = 0; gy <= rows; gy += every) {
    context.moveTo(0, gy * cellSize + offset);
    context.lineTo(cols * cellSize, gy * cellSize + offset);
  }
  context.stroke();
}

function drawCodes(
  context: CanvasRenderingContext2D,
  { pixelColors, cellSize }: PixelData,
  rawPixelColors: (SampledColor | null)[][],
): void {
  const size = clamp(cellSize * 0.6, 8, 14);
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  rawPixelColors.forEach((row, gy) => {
    row.forEach((sampled, gx) => {
      if (!sampled) return;
      const bead = pixelColors[gy][gx];
      context.font = bead ? `bold ${size}px monospace` : `${size + 4}px sans-serif`;
      context.fillStyle = bead ? '#000000' : 'rgba(255,0,0,0.6)';
      context.fillText(bead ? bead.name : '✕', (gx + 0.5) * cellSize, (gy + 0.5) * cellSize);
    });
  });
}

/** One edited cell, until the stroke ends and the whole pattern is drawn anew. */
export function paintCell(
  canvas: HTMLCanvasElement,
  pattern: PixelData,
  gx: number,
  gy: number,
  hex: string,
): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const unit = cellUnit(pattern);
  context.fillStyle = hex;
  context.fillRect(gx * unit, gy * unit, unit, unit);
  if (!showsPicture(pattern)) return;
  context.strokeStyle = PICTURE_GRID;
  context.lineWidth = pictureGridWidth(unit);
  context.strokeRect(gx * unit, gy * unit, unit, unit);
}

const PICTURE_GRID = 'rgba(128,128,128,0.45)';
const pictureGridWidth = (unit: number): number => Math.max(1, Math.floor(unit * 0.07));

/** The picture itself, with edited cells painted over it. */
export function drawPixelPicture(
  context: CanvasRenderingContext2D,
  pattern: PixelData,
  highlight: string | null,
): void {
  const { img, imgW = 0, imgH = 0, cellMods, pixelColors } = pattern;
  if (!img) return;
  const unit = cellUnit(pattern);
  context.imageSmoothingEnabled = false;
  context.clearRect(0, 0, context.canvas.width, context.canvas.height);
  context.drawImage(img, 0, 0, imgW, imgH, 0, 0, imgW, imgH);
  const fillCell = (gx: number, gy: number, style: string) => {
    context.fillStyle = style;
    context.fillRect(gx * unit, gy * unit, unit, unit);
  };
  context.strokeStyle = `rgba(${highlight && isBright(highlight) ? '0,0,0' : '255,255,255'},0.85)`;
  context.lineWidth = Math.max(1.5, unit * 0.12);
  pixelColors.forEach((row, gy) => {
    row.forEach((bead, gx) => {
      if (cellMods?.has(cellKey(gx, gy))) fillCell(gx, gy, bead?.hex ?? '#ffffff');
      if (!highlight || !bead) return;
      if (bead.hex !== highlight) fillCell(gx, gy, 'rgba(0,0,0,0.7)');
      else if (unit >= 4) {
        fillCell(gx, gy, bead.hex);
        context.strokeRect(gx * unit + 0.5, gy * unit + 0.5, unit - 1, unit - 1);
      }
    });
  });
  drawPictureGrid(context, unit, imgW, imgH);
}

/** Lines between the cells; none on the picture's edges. */
function drawPictureGrid(
  context: CanvasRenderingContext2D,
  unit: number,
  width: number,
  height: number,
): void {
  context.strokeStyle = PICTURE_GRID;
  context.lineWidth = pictureGridWidth(unit);
  context.beginPath();
  for (let x = unit; x < width; x += unit) {
    context.moveTo(x, 0);
    context.lineTo(x, height);
  }
  for (let y = unit; y < height; y += unit) {
    context.moveTo(0, y);
    context.lineTo(width, y);
  }
  context.stroke();
}

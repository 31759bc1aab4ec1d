export type GridType = 'mi' | 'tian' | 'kou' | 'hline' | 'vline';

export interface GridSheet {
  type: GridType;
  /** Columns of squares, or the number of lines. */
  columns: number;
  /** Lines have none. */
  rows: number;
  /** A factor on the usual width of the lines. */
  lineScale: number;
  colour: string;
}

const MARGIN = 60;
export const SHEET_WIDTH = 1240;
const LINE_SHEET_HEIGHT = 1754;
const INNER_WIDTH = SHEET_WIDTH - 2 * MARGIN;
const LINE_WIDTH = 3;

export const isLines = (type: GridType): boolean => type === 'hline' || type === 'vline';

/** Squares fill the width, and the height follows their rows. */
export const sheetHeight = ({ type, columns, rows }: GridSheet): number =>
  isLines(type) ? LINE_SHEET_HEIGHT : 2 * MARGIN + (INNER_WIDTH / columns) * rows;

export const lineWidth = ({ lineScale }: GridSheet): number => LINE_WIDTH * lineScale;

/** Draws the lines alone, in the sheet's own pixels, so that a preview can scale them without losing any. */
export function paintHelperGrid(context: CanvasRenderingContext2D, sheet: GridSheet, width: number): void {
  context.strokeStyle = sheet.colour;
  context.lineWidth = width;
  if (isLines(sheet.type)) paintLines(context, sheet);
  else paintSquares(context, sheet);
}

function paintLines(context: CanvasRenderingContext2D, sheet: GridSheet): void {
  const count = Math.max(2, sheet.columns);
  const right = SHEET_WIDTH - MARGIN;
  const bottom = sheetHeight(sheet) - MARGIN;
  context.beginPath();
  for (let line = 0; line < count; line++) {
    const share = line / (count - 1);
    if (sheet.type === 'hline') {
      const y = MARGIN + (bottom - MARGIN) * share;
      context.moveTo(MARGIN, y);
      context.lineTo(right, y);
    } else {
      const x = MARGIN + INNER_WIDTH * share;
      context.moveTo(x, MARGIN);
      context.lineTo(x, bottom);
    }
  }
  context.stroke();
}

const CENTRE_LINES = [
  [0.5, 0, 0.5, 1],
  [0, 0.5, 1, 0.5],
];
const DIAGONALS = [
  [0, 0, 1, 1],
  [1, 0, 0, 1],
];
/** What each kind of square shows faintly inside, as shares of its side. */
const DETAILS: Partial<Record<GridType, number[][]>> = {
  mi: [...CENTRE_LINES, ...DIAGONALS],
  tian: CENTRE_LINES,
};
const DETAIL_OPACITY = 0.45;

function paintSquares(context: CanvasRenderingContext2D, { type, columns, rows }: GridSheet): void {
  const side = INNER_WIDTH / columns;
  for (let square = 0; square < rows * columns; square++) {
    const left = MARGIN + (square % columns) * side;
    const top = MARGIN + Math.floor(square / columns) * side;
    context.globalAlpha = DETAIL_OPACITY;
    context.beginPath();
    for (const [fromX, fromY, toX, toY] of DETAILS[type] ?? []) {
      context.moveTo(left + fromX * side, top + fromY * side);
      context.lineTo(left + toX * side, top + toY * side);
    }
    context.stroke();
    context.globalAlpha = 1;
    context.strokeRect(left, top, side, side);
  }
}

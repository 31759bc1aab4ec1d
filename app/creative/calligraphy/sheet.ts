import type { CalligraphySheet } from '../../canvas/state.ts';

const LONG_SIDE = 1280;
const SHORT_SIDE = 720;
const MARGIN = 50;
const FONT_SHARE = 0.85;

export interface SheetSettings {
  /** Characters a line, a column when written downwards. */
  perLine: number;
  /** An empty cell to practise in beside each character. */
  withBlanks: boolean;
  gridColour: string;
  textColour: string;
}

interface SheetCell {
  x: number;
  y: number;
  /** Null in a cell to practise in. */
  character: string | null;
}

interface SheetLayout {
  width: number;
  height: number;
  /** Of a cell, in pixels. */
  side: number;
  cells: SheetCell[];
}

/** Where each character stands. Those that find no room are left out. */
export function layOutSheet(
  { text, dir, ltr }: Omit<CalligraphySheet, 'font'>,
  { perLine, withBlanks }: Pick<SheetSettings, 'perLine' | 'withBlanks'>,
): SheetLayout {
  const isVertical = dir === 'v';
  const width = isVertical ? SHORT_SIDE : LONG_SIDE;
  const height = isVertical ? LONG_SIDE : SHORT_SIDE;
  const side = (LONG_SIDE - 2 * MARGIN) / perLine;
  // Blank cells take the place of lines, the cells stay as large.
  const stride = withBlanks ? 2 : 1;
  const lines = Math.max(1, Math.floor((SHORT_SIDE - 2 * MARGIN) / (stride * side)));

  /** `along` counts within a line, `across` the lines with those of blank cells. */
  const place = (along: number, across: number) => {
    const column = isVertical ? across : along;
    const fromLeft = ltr === 'rtl' ? width - MARGIN - (column + 1) * side : MARGIN + column * side;
    return { x: fromLeft, y: MARGIN + (isVertical ? along : across) * side };
  };
  const characters = [...text.replace(/\s+/g, '')].slice(0, perLine * lines);
  const cells = characters.flatMap((character, position): SheetCell[] => {
    const along = position % perLine;
    const across = stride * Math.floor(position / perLine);
    const written = { ...place(along, across), character };
    return withBlanks ? [written, { ...place(along, across + 1), character: null }] : [written];
  });
  return { width, height, side, cells };
}

/** Draws a sheet on a canvas of its size. */
export function paintSheet(
  context: CanvasRenderingContext2D,
  { width, height, side, cells }: SheetLayout,
  { gridColour, textColour }: SheetSettings,
  { family, lowered = 0 }: { family: string; lowered?: number | undefined },
): void {
  const fontSize = Math.floor(FONT_SHARE * side);
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  context.strokeStyle = 'rgba(0, 100, 255, 0.6)';
  context.lineWidth = 6;
  context.strokeRect(MARGIN, MARGIN, width - 2 * MARGIN, height - 2 * MARGIN);

  context.fillStyle = textColour;
  context.strokeStyle = gridColour;
  context.lineWidth = 2;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.font = `${fontSize}px ${family}`;
  for (const { x, y, character } of cells) {
    drawCell(context, x, y, side);
    if (character) context.fillText(character, x + side / 2, y + side / 2 + lowered * fontSize);
  }
}

/** A 米字格: the square with its diagonals and centre lines, each a path of its own, so that crossings stay crisp. */
function drawCell(context: CanvasRenderingContext2D, x: number, y: number, side: number): void {
  const middle = side / 2;
  const lines = [
    [0, 0, side, side],
    [side, 0, 0, side],
    [middle, 0, middle, side],
    [0, middle, side, middle],
  ];
  context.strokeRect(x, y, side, side);
  for (const [fromX, fromY, toX, toY] of lines) {
    context.beginPath();
    context.moveTo(x + fromX, y + fromY);
    context.lineTo(x + toX, y + toY);
    context.stroke();
  }
}

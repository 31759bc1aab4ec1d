/*
 * Draws the legend card beside the board: the lit colour in the middle with its code and bead
 * count, and its neighbours above and below. `drawLegend` works out one unit, `k`, and sets the
 * text alignment and outline that the helpers rely on. The card comes first, since all else is
 * painted over it.
 */
import { type ColourStep, litColours, type ProjectorPageState } from '../state.ts';
import { FRAME_H } from './geometry.ts';

const SOFT_WHITE = 'rgba(255,255,255,0.85)';
const COUNT_WHITE = 'rgba(255,255,255,0.72)';
const SIDE_WHITE = 'rgba(255,255,255,0.6)';
const BOLD = { colour: '#ffffff', weight: 'bold' } as const;

/**
 * Rows are placed by their distance from here in units of `k`, so the legend grows evenly up and
 * down.
 */
const MIDDLE = FRAME_H / 2;

/** The part of the frame that the legend takes; `k` frame pixels are the unit of all that is drawn there. */
interface Column {
  context: CanvasRenderingContext2D;
  left: number;
  width: number;
  k: number;
}

/**
 * Names the colour to bead now, between its neighbours. Everything is divided by `boxScale`, the scale that the box will
 * apply, so that the legend keeps its size on the table.
 */
export function drawLegend(
  context: CanvasRenderingContext2D,
  page: ProjectorPageState,
  left: number,
  width: number,
  boxScale: number,
): void {
  // At size 100 and a box scale of 0.5, `k` is 1.33 / 0.5 = 2.67 frame pixels; the box halves that
  // to 1.33 again.
  const k = ((FRAME_H / 450) * (page.screen.legendSize / 100)) / boxScale;
  const column = { context, left, width, k };
  const { lit, before, after } = litColours(page);
  context.save();
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.lineWidth = pixels(1.5 * k, 1);
  context.strokeStyle = SOFT_WHITE;
  drawCard(column);
  if (lit) drawColour(column, lit);
  else drawAllLit(column);
  // With no colour lit, the count is that of the whole pattern.
  const count = lit?.count ?? page.totalCount;
  write(column, `共 ${count} 颗`, MIDDLE + 44 * k, { colour: COUNT_WHITE, size: pixels(11 * k, 8) });
  // At either end of the colours a neighbour may be missing, and its place stays empty.
  if (before) drawNeighbour(column, before, '上一个', MIDDLE - 96 * k);
  if (after) drawNeighbour(column, after, '下一个', MIDDLE + 92 * k);
  context.restore();
}

/**
 * Whole pixels, but no fewer than `least`, so small settings don't make text or lines vanish.
 */
const pixels = (size: number, least: number) => Math.max(least, Math.round(size));

function drawCard({ context, left, width, k }: Column): void {
  // Leaves at least 4 pixels above and below. At `k` 2.67 the card would be 667 high and is held
  // at 592.
  const height = Math.min(FRAME_H - 8, Math.round(250 * k));
  const gap = pixels(width * 0.05, 2);
  const top = Math.round((FRAME_H - height) / 2);
  context.beginPath();
  context.roundRect(left + gap, top, width - 2 * gap, height, pixels(10 * k, 4));
  context.fillStyle = 'rgba(20,20,20,0.92)';
  context.fill();
  context.stroke();
}

function drawColour(column: Column, { hex, code }: ColourStep): void {
  const { context, k } = column;
  const radius = Math.round(20 * k);
  fillDisc(column, MIDDLE - 8 * k, radius, hex);
  // A second, wider path leaves a light ring around the disc, so that dark colours stand out from
  // the card.
  traceDisc(column, MIDDLE - 8 * k, radius + 2 * k);
  context.stroke();
  write(column, code, MIDDLE + 26 * k, { ...BOLD, size: pixels(15 * k, 10) });
}

function drawAllLit(column: Column): void {
  const { context, k } = column;
  traceDisc(column, MIDDLE - 8 * k, Math.round(20 * k));
  context.stroke();
  write(column, '全', MIDDLE - 8 * k, { ...BOLD, size: pixels(15 * k, 10) });
  write(column, '全亮', MIDDLE + 26 * k, { ...BOLD, size: pixels(13 * k, 10) });
}

function drawNeighbour(column: Column, { hex, code }: ColourStep, label: string, y: number): void {
  const { k } = column;
  const radius = pixels(9 * k, 4);
  fillDisc(column, y, radius, hex);
  write(column, `${label} ${code}`, y + radius + 10 * k, { colour: SIDE_WHITE, size: pixels(10 * k, 8) });
}

/**
 * Only lays the path, centred across the column; the caller fills or strokes it. `beginPath` drops
 * the previous shape, which would otherwise be painted again.
 */
function traceDisc({ context, left, width }: Column, y: number, radius: number): void {
  context.beginPath();
  context.arc(left + width / 2, y, radius, 0, 2 * Math.PI);
}

function fillDisc(column: Column, y: number, radius: number, colour: string): void {
  traceDisc(column, y, radius);
  column.context.fillStyle = colour;
  column.context.fill();
}

function write(
  { context, left, width }: Column,
  text: string,
  y: number,
  { colour, size, weight = 'normal' }: { colour: string; size: number; weight?: string },
): void {
  context.fillStyle = colour;
  context.font = `${weight} ${size}px sans-serif`;
  // The last argument limits the width: a long code is squeezed to fit instead of running out of
  // the column.
  context.fillText(text, left + width / 2, y, width - 8);
}

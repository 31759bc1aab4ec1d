/*
 * Draws the beads of the pattern as light on the board's pegs. Each bead is placed on a peg and
 * given a light according to the colour in hand and those done; pegs of equal light are then
 * filled together. Holes are painted over the beads and grid lines over both, so this order must
 * stay.
 */
import type { Cell } from '../../pattern/types.ts';
import { isDone, litColours, type ProjectorPageState, type ScreenSettings } from '../state.ts';
import { brighten, scaleColour } from './colours.ts';
import { drawGridLines } from './lines.ts';
import { type Place, type ProjectedPattern, placement } from './placement.ts';
import { type Board, cellQuad, traceQuad, WHOLE_BOARD } from './warp.ts';

/**
 * Shares applied to colour channels: a hidden 255 becomes 64, while lifting #00ff00 by 0.35 gives
 * rgb(89,255,89).
 */
const HIDDEN_SHARE = 0.25;
const DONE_SHARE = 0.3;
const LIT_LIFT = 0.35;
const SQUARE_SHARE = 0.84;
const ROUND_SHARE = 0.9;

/** The pattern on its pegs. */
export function drawImageLayer(
  context: CanvasRenderingContext2D,
  board: Board,
  page: ProjectorPageState,
  pattern: ProjectedPattern,
): void {
  const place = placement(page, pattern);
  const beads = beadsByLight(board, page, pattern, place);

  // The clip keeps everything within the board's outline, warped or not. It would stay on the
  // context for later layers without the `restore` at the end.
  context.save();
  context.beginPath();
  traceQuad(context, board, WHOLE_BOARD);
  context.clip();
  // A share of the bead's size: 40 makes holes 0.4 as wide as their beads. They are painted in the
  // background colour, not erased.
  const hollow = page.screen.innerHollow / 100;
  for (const [colour, cells] of beads) {
    context.fillStyle = colour;
    fillBeads(context, board, page.screen, cells);
    context.fillStyle = page.screen.bgColor;
    if (hollow > 0) fillBeads(context, board, page.screen, cells, hollow);
  }
  drawGridLines(context, board, page.screen, pattern, place);
  context.restore();
}

/** The pegs of each light: one path for each is twice as quick as one for each bead. */
function beadsByLight(
  { cols, rows }: Board,
  page: ProjectorPageState,
  pattern: ProjectedPattern,
  place: Place,
): Map<string, Cell[]> {
  const paint = beadPaint(page);
  const beads = new Map<string, Cell[]>();
  for (let y = 0; y < pattern.rows; y++) {
    for (let x = 0; x < pattern.cols; x++) {
      const hex = pattern.grid[y]?.[x];
      if (!hex) continue;
      // The bead's middle is mapped, not its corner: after a turn or mirroring a corner would fall
      // on the border between pegs, and rounding down could choose the wrong one.
      const [column, row] = place(x + 0.5, y + 0.5).map(Math.floor);
      // Beads that fall beside the board are left out.
      if (column < 0 || row < 0 || column >= cols || row >= rows) continue;
      const light = paint(hex);
      // Keyed by the light, not the pattern's colour, so several colours hidden in `bgColor` share
      // one list.
      const cells = beads.get(light) ?? [];
      if (!cells.length) beads.set(light, cells);
      cells.push([column, row]);
    }
  }
  return beads;
}

/** The light that each colour gets. */
function beadPaint(page: ProjectorPageState): (hex: string) => string {
  const { colorMode, customColor, customHlOn, customHlColor, relativeHl, bgColor } = page.screen;
  const lit = litColours(page).lit?.hex.toLowerCase();
  const choose = (hex: string): string => {
    // With no colour lit, beads keep their own colour and the finished ones are dimmed. Otherwise
    // `white` and `custom` take precedence over the highlight colour.
    if (lit === undefined) return isDone(page, hex) ? scaleColour(hex, DONE_SHARE) : hex;
    if (hex.toLowerCase() !== lit) return relativeHl ? scaleColour(hex, HIDDEN_SHARE) : bgColor;
    if (colorMode === 'white') return '#ffffff';
    if (colorMode === 'custom') return customColor;
    return customHlOn ? customHlColor : brighten(hex, LIT_LIFT);
  };
  // Remembers choices for this frame only. `beadsByLight` asks for a new painter each time, so
  // changed settings take effect.
  const chosen = new Map<string, string>();
  return (hex) => {
    const paint = chosen.get(hex) ?? choose(hex);
    chosen.set(hex, paint);
    return paint;
  };
}

/** Beads, or with a `share` below 1 the holes in them. */
function fillBeads(
  context: CanvasRenderingContext2D,
  board: Board,
  { seamless, square, outerScale }: ScreenSettings,
  cells: readonly Cell[],
  share = 1,
): void {
  const { cell, left, top } = board;
  const outer = outerScale / 100;
  // Squares on an unwarped board are set in whole pixels. A warped board needs quads, whose edges
  // needn't be level.
  if (!board.warped && (seamless || square)) {
    const bead = wholePixels(cell * outer * (seamless ? 1 : SQUARE_SHARE));
    const side = wholePixels(bead * share);
    // Centres the bead in its cell, then the hole in the bead. With cell 5, full scale and
    // `square`, the bead is 4 pixels and its gap 0; a hole of share 0.5 is 2 pixels with gap 1.
    const gap = Math.floor((cell - bead) / 2) + Math.floor((bead - side) / 2);
    // One by one: a path of thousands of squares is slow in Safari.
    for (const [column, row] of cells)
      context.fillRect(left + column * cell + gap, top + row * cell + gap, side, side);
    return;
  }
  context.beginPath();
  if (board.warped) {
    const side = outer * share * (seamless ? 1 : square ? SQUARE_SHARE : ROUND_SHARE);
    for (const [column, row] of cells) traceQuad(context, board, cellQuad(board, column, row, side));
  } else {
    const radius = Math.max(0.5, cell * 0.42 * outer) * share;
    for (const [column, row] of cells) {
      const x = left + (column + 0.5) * cell;
      const y = top + (row + 0.5) * cell;
      // Starts a new subpath at the circle's edge; otherwise `arc` would join it to the previous
      // circle by a line.
      context.moveTo(x + radius, y);
      context.arc(x, y, radius, 0, 2 * Math.PI);
    }
  }
  context.fill();
}

/**
 * At least one pixel: a cell of 1 at 20 % would otherwise round to 0 and vanish.
 */
const wholePixels = (size: number) => Math.max(1, Math.round(size));

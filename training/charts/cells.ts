/*
 * Paints the inside of a chart and reports how its print came out, in shares of a cell. The codes'
 * font is fitted first and stays set on the shared context until they are drawn. Fields come next,
 * then codes, then grid lines, so each layer may cover the one before. Beads, codes and lines all
 * take their places from the same rounded edges, which keeps them aligned at fractional pitches.
 * The colour behind a code is worked out in one place, for painting as well as for the reported
 * contrast.
 */
import type { SKRSContext2D } from '@napi-rs/canvas';
import type { Rgb } from '../../lane/colour/lab.ts';
import { type Bead, BLACK, css, grey, lumaOf, mix, WHITE } from './colours.ts';
import { cssFont } from './fonts.ts';
import { inkOn, type Look, printedAs } from './look.ts';
import type { Pattern } from './pattern.ts';
import type { Box, Print } from './truth.ts';

/** Where column or row `index` starts when the grid starts at `start`: on a whole pixel, as apps draw. */
export const edge = (start: number, index: number, pitch: number): number =>
  Math.round(start + index * pitch);

/** The widest that codes get, as a share of their cell. */
const ROOM = 0.92;

/** Sets the codes' font, so that three characters fit into a cell, and says where its baseline is. */
function fitCode(ctx: SKRSContext2D, look: Look) {
  let size = look.codeSize * look.pitch;
  ctx.font = cssFont(look.face, size);
  ctx.letterSpacing = `${look.letterSpacing * size}px`;
  const width = ctx.measureText('M28').width;
  // At a pitch of 30 the limit is 27.6 pixels: if "M28" measures 30 at size 15, the size drops to
  // 13.8.
  if (width > ROOM * look.pitch) size *= (ROOM * look.pitch) / width;
  ctx.font = cssFont(look.face, size);
  const { actualBoundingBoxAscent: letterHeight } = ctx.measureText('H');
  // Centres capitals in the cell, counted from its top: with a pitch of 30 and letters 10 high,
  // the baseline is at 20 and they fill 10 to 20.
  return { letterHeight, digitWidth: ctx.measureText('8').width, baseline: (look.pitch + letterHeight) / 2 };
}

/** Draws beads, codes and grid lines; answers how the codes came out. */
export function drawCells(
  ctx: SKRSContext2D,
  look: Look,
  pattern: Pattern,
  x0: number,
  y0: number,
): Print | null {
  const { pitch } = look;
  const { letterHeight, digitWidth, baseline } = fitCode(ctx, look);
  ctx.textAlign = 'center';
  for (const [i, number] of pattern.entries()) {
    const box = boxOf(look, i, x0, y0);
    // A negative number marks an empty cell; any other is an index into the look's beads.
    if (number < 0) drawEmpty(ctx, look, box);
    else drawBead(ctx, look, look.beads[number].colour, box);
  }
  // After all beads: a code may reach over its own.
  if (look.printed) drawCodes(ctx, look, pattern, x0, y0, baseline);
  // Spacing stays on the context, so without this it would also stretch text written later.
  ctx.letterSpacing = '0px';
  if (look.lines) drawLines(ctx, look, look.lines, x0, y0);
  if (!look.printed) return null;
  return {
    letterHeight: letterHeight / pitch,
    digitWidth: digitWidth / pitch,
    blur: 0,
    smallestPitch: pitch,
    noise: 0,
    light: 1,
    contrast: new Map(
      look.beads.map(({ code, colour }) => {
        // Contrast is the difference in luma between the ink and what touches it: the outline
        // where there is one, else the ground.
        const ground = groundOf(colour, look);
        return [
          code,
          Math.abs(lumaOf(inkOn(ground, look)) - lumaOf(look.outline ? outlineOn(ground, look) : ground)),
        ];
      }),
    ),
  };
}

/**
 * Cells are numbered row by row. Sizes are differences between rounded edges, so neighbours meet
 * without gap or overlap: a pitch of 10.4 from 0 gives edges 0, 10, 21, 31 and widths 10, 11, 10.
 */
function boxOf({ cols, pitch }: Look, cell: number, x0: number, y0: number): Box {
  const [column, row] = [cell % cols, Math.floor(cell / cols)];
  const [x, y] = [edge(x0, column, pitch), edge(y0, row, pitch)];
  return { x, y, w: edge(x0, column + 1, pitch) - x, h: edge(y0, row + 1, pitch) - y };
}

/** What a code stands on. */
const groundOf = (colour: Rgb, { cell, middle }: Look): Rgb =>
  cell === 'ring' || cell === 'label' ? mix(colour, WHITE, middle.white) : colour;

const outlineOn = (ground: Rgb, look: Look): Rgb => (lumaOf(inkOn(ground, look)) > 128 ? BLACK : WHITE);

function drawCode(ctx: SKRSContext2D, look: Look, { code, colour }: Bead, x: number, baseline: number): void {
  const ground = groundOf(colour, look);
  const text = printedAs(code, look.padded);
  if (look.outline) {
    ctx.strokeStyle = css(outlineOn(ground, look));
    // A stroke lies half inside the letter, where the fill then covers it, so the width is doubled
    // to leave the full outline showing.
    ctx.lineWidth = 2 * look.outline * look.codeSize * look.pitch;
    ctx.lineJoin = 'round';
    ctx.strokeText(text, x, baseline);
  }
  ctx.fillStyle = css(inkOn(ground, look));
  ctx.fillText(text, x, baseline);
}

/** Prints the codes; they may run away from their beads. */
function drawCodes(
  ctx: SKRSContext2D,
  look: Look,
  pattern: Pattern,
  x0: number,
  y0: number,
  baseline: number,
) {
  const { cols, pitch, codeStep } = look;
  for (const [i, number] of pattern.entries()) {
    if (number < 0) continue;
    const { x, y, w } = boxOf(look, i, x0, y0);
    // A step of 1 keeps codes centred. With 1.01 and a pitch of 30, the code in column 50 stands
    // 15 pixels too far right, as the drift grows with each column.
    const centre = x + w / 2 + (codeStep.x - 1) * (i % cols) * pitch;
    const foot = y + baseline + (codeStep.y - 1) * Math.floor(i / cols) * pitch;
    drawCode(ctx, look, look.beads[number], centre, foot);
  }
}

function drawBead(ctx: SKRSContext2D, look: Look, colour: Rgb, { x, y, w, h }: Box): void {
  ctx.fillStyle = css(colour);
  if (look.cell === 'round' || look.cell === 'ring') {
    const disc = (radius: number) => {
      ctx.beginPath();
      ctx.arc(x + w / 2, y + h / 2, radius, 0, 2 * Math.PI);
      ctx.fill();
    };
    // Half a pixel less on each side keeps neighbouring discs from touching.
    disc(Math.min(w, h) / 2 - 0.5);
    if (look.cell === 'round') return;
    ctx.fillStyle = css(groundOf(colour, look));
    // The paler disc covers the middle, so the bead's full colour remains only as a ring around
    // the code.
    disc(look.middle.radius * Math.min(w, h));
    return;
  }
  if (look.cell === 'gutter') {
    // Wide gutters come with rounded corners.
    const free = Math.max(1, Math.round((look.pitch * look.gutter) / 2));
    // Each cell gives up its own half of the gutter, at least one pixel. A pitch of 30 and a
    // gutter of 0.2 free 3 pixels a side and round corners by 4; with 1 pixel free they stay
    // square.
    ctx.beginPath();
    ctx.roundRect(x + free, y + free, w - 2 * free, h - 2 * free, 2 * (free - 1));
    ctx.fill();
    return;
  }
  ctx.fillRect(x, y, w, h);
  if (look.cell === 'label') {
    ctx.fillStyle = css(groundOf(colour, look));
    const halfH = look.middle.radius * look.pitch;
    // The label is wider than high to hold the code, but never wider than the room for codes.
    const halfW = Math.min((ROOM / 2) * look.pitch, halfH + 0.45 * look.codeSize * look.pitch);
    ctx.fillRect(x + w / 2 - halfW, y + h / 2 - halfH, 2 * halfW, 2 * halfH);
  }
}

/**
 * Paper cells stay untouched, so whatever was painted beneath shows through.
 */
function drawEmpty(ctx: SKRSContext2D, { empty, pitch }: Look, { x, y, w, h }: Box): void {
  if (empty === 'paper') return;
  ctx.fillStyle = css(empty === 'grey' ? grey(228) : WHITE);
  ctx.fillRect(x, y, w, h);
  ctx.fillStyle = ctx.strokeStyle = css(grey(205));
  if (empty === 'checkers') {
    const half = Math.round(pitch / 2);
    ctx.fillRect(x, y, half, half);
    // The second square takes what the first leaves, so the two fill an odd cell exactly: 8 and 7
    // pixels of 15.
    ctx.fillRect(x + half, y + half, w - half, h - half);
  } else if (empty === 'dot') {
    ctx.beginPath();
    ctx.arc(x + w / 2, y + h / 2, pitch * 0.1, 0, 2 * Math.PI);
    ctx.fill();
  } else if (empty === 'peg') {
    ctx.lineWidth = Math.max(1, pitch * 0.05);
    ctx.beginPath();
    ctx.arc(x + w / 2, y + h / 2, pitch * 0.24, 0, 2 * Math.PI);
    ctx.stroke();
  } else if (empty === 'cross') {
    ctx.lineWidth = 1;
    ctx.beginPath();
    ctx.moveTo(x + 2, y + 2);
    ctx.lineTo(x + w - 2, y + h - 2);
    ctx.moveTo(x + w - 2, y + 2);
    ctx.lineTo(x + 2, y + h - 2);
    ctx.stroke();
  }
}

/** The centre of a line drawn over the edge between two cells, which lies half a pixel off for odd widths. */
export const lineCentre = (width: number): number => (width % 2) / 2;

function drawLines(
  ctx: SKRSContext2D,
  look: Look,
  lines: NonNullable<Look['lines']>,
  x0: number,
  y0: number,
) {
  const { cols, rows, pitch } = look;
  const width = edge(x0, cols, pitch) - x0;
  const height = edge(y0, rows, pitch) - y0;
  const { boldEvery, halfwayColour } = lines;
  const kindOf = (index: number, last: number) => {
    if (lines.framed && (index === 0 || index === last)) return 'bold';
    if (boldEvery > 0 && index % boldEvery === 0) return 'bold';
    return halfwayColour && index % boldEvery === boldEvery / 2 ? 'halfway' : 'thin';
  };
  const colours = { thin: lines.colour, halfway: halfwayColour ?? lines.colour, bold: lines.boldColour };
  // Thin lines first, so that bold ones aren't cut.
  for (const kind of ['thin', 'halfway', 'bold'] as const) {
    const thick = kind === 'thin' ? lines.width : lines.boldWidth;
    ctx.fillStyle = css(colours[kind]);
    for (let column = 0; column <= cols; column++) {
      if (kindOf(column, cols) !== kind) continue;
      ctx.fillRect(edge(x0, column, pitch) - Math.floor(thick / 2), y0, thick, height + 1);
    }
    for (let row = 0; row <= rows; row++) {
      if (kindOf(row, rows) !== kind) continue;
      ctx.fillRect(x0, edge(y0, row, pitch) - Math.floor(thick / 2), width + 1, thick);
    }
  }
}

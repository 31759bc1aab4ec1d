import type { SKRSContext2D } from '@napi-rs/canvas';
import { type Bead, css, grey, lumaOf, mix, WHITE } from './colours.ts';
import { cssFont } from './fonts.ts';
import { inkOn, type LegendKind, type Look, printedAs } from './look.ts';
import type { Random } from './random.ts';
import type { Box, LegendEntry } from './truth.ts';

export interface CountedBead extends Bead {
  count: number;
}

/** Sizes of one entry in pixels. The field is the coloured area; the rest of the entry is paper. */
interface EntryStyle {
  text: number;
  field: { w: number; h: number };
  /** From one entry to the next. */
  stepX: number;
  stepY: number;
  radius: number;
  outlined: boolean;
  prefix: string;
}

export interface PlannedLegend {
  height: number;
  /** Draws the legend with its top-left corner there. */
  draw(ctx: SKRSContext2D, x: number, y: number): LegendEntry[];
}

function chooseEntryStyle(random: Random, ctx: SKRSContext2D, look: Look): EntryStyle {
  const kind = look.legend;
  const text = look.legendText;
  ctx.font = cssFont(look.face, text);
  const width = (sample: string) => ctx.measureText(sample).width;
  const h = Math.round(text * (kind === 'chips' ? random.between(1.3, 1.7) : random.between(1.5, 2.4)));
  const code = width('M28');
  const w = {
    none: 0,
    blocks: Math.max(h, code + text * random.between(0.4, 1.4)),
    bars: Math.max(h, code + text * 0.3),
    wide: Math.max(2.1 * h, 1.5 * h + width('8888') + text * random.between(0.4, 1)),
    badges: 2 * Math.max(code, width('8888')) + text * random.between(0.8, 1.6),
    capsules: width('M28 (8888)') + h * random.between(0.5, 1),
    chips: width('M28(8888)') + h * random.between(0.4, 0.8),
    list: h,
  }[kind];
  const gap = kind === 'bars' ? 0 : text * random.between(0.4, 1.4);
  const beside = kind === 'list' ? width('M28 × 8888') + text * 0.5 : 0;
  const below = kind === 'blocks' ? text * random.between(1.2, 1.5) : 0;
  const field = { w: Math.round(w), h };
  return {
    text,
    field,
    stepX: Math.round(field.w + beside + gap),
    stepY: Math.round(h + below + (kind === 'bars' ? 0 : Math.max(4, gap * 0.7))),
    radius: cornerRadius(random, kind, h),
    outlined: kind === 'badges' || random.chance(0.3),
    prefix: random.pick(['x', 'x', '×', '']),
  };
}

function cornerRadius(random: Random, kind: LegendKind, h: number): number {
  if (kind === 'capsules') return h / 2;
  if (kind === 'chips') return h * random.between(0.2, 0.5);
  return kind !== 'bars' && random.chance(0.35) ? h * random.between(0.08, 0.25) : 0;
}

export function planLegend(
  random: Random,
  ctx: SKRSContext2D,
  look: Look,
  beads: readonly CountedBead[],
  width: number,
): PlannedLegend {
  if (look.legend === 'none' || !beads.length) return { height: 0, draw: () => [] };
  const style = chooseEntryStyle(random, ctx, look);
  const perRow = Math.max(1, Math.floor((width + style.stepX - style.field.w) / style.stepX));
  return {
    height: Math.ceil(beads.length / perRow) * style.stepY,
    draw: (target, x, y) =>
      beads.map((bead, i) => {
        const box: Box = {
          x: x + (i % perRow) * style.stepX,
          y: y + Math.floor(i / perRow) * style.stepY,
          ...style.field,
        };
        const glyphs = drawEntry(target, look, style, bead, box);
        // Of a badge only the half with the code has the bead's colour.
        const coloured = look.legend === 'badges' ? { ...box, w: box.w / 2 } : box;
        return { code: bead.code, count: bead.count, colour: bead.colour, box: coloured, glyphs };
      }),
  };
}

/** Answers where the code's characters stand, as `LegendEntry` has it. */
function drawEntry(ctx: SKRSContext2D, look: Look, style: EntryStyle, bead: CountedBead, box: Box): number[] {
  const { x, y, w, h } = box;
  drawField(ctx, style, bead, box);
  ctx.font = cssFont(look.face, style.text);
  ctx.textAlign = 'left';
  const baseline = y + h / 2 + ctx.measureText('H').actualBoundingBoxAscent / 2;
  const code = printedAs(bead.code, look.padded);
  const quantity = String(bead.count);
  const ink = css(inkOn(bead.colour, { ...look, inkStrength: 1 }));
  const write = (text: string, left: number, colour = ink) => {
    ctx.fillStyle = colour;
    ctx.fillText(text, left, baseline);
    return left;
  };
  const around = (centre: number, text: string) => centre - ctx.measureText(text).width / 2;

  let start: number;
  if (look.legend === 'capsules' || look.legend === 'chips') {
    const text = `${code}${look.legend === 'chips' ? '' : ' '}(${quantity})`;
    start = write(text, around(x + w / 2, text));
  } else if (look.legend === 'list') {
    start = write(`${code} ${style.prefix}${quantity}`, x + w + style.text * 0.5, css(look.text));
  } else if (look.legend === 'wide') {
    start = write(code, x + h * 0.2);
    write(quantity, around(x + (w + 1.5 * h) / 2, quantity));
  } else if (look.legend === 'badges') {
    ctx.fillStyle = css(WHITE);
    ctx.fillRect(x + w / 2, y + 1, w / 2 - Math.max(1, style.radius), h - 2);
    start = write(code, around(x + w / 4, code));
    write(quantity, around(x + w * 0.73, quantity), css(look.text));
  } else start = write(code, around(x + w / 2, code));
  const glyphs = [...`${code} `].map((_, i) => start + ctx.measureText(code.slice(0, i)).width);

  if (look.legend === 'blocks') {
    ctx.textAlign = 'center';
    ctx.fillStyle = css(look.text);
    ctx.font = cssFont(look.face, style.text * 0.85);
    ctx.fillText(style.prefix + quantity, x + w / 2, y + h + style.text);
  }
  return glyphs;
}

function drawField(ctx: SKRSContext2D, style: EntryStyle, { colour }: Bead, { x, y, w, h }: Box): void {
  ctx.beginPath();
  ctx.roundRect(x, y, w, h, style.radius);
  ctx.fillStyle = css(colour);
  ctx.fill();
  if (!style.outlined) return;
  ctx.lineWidth = 1;
  ctx.strokeStyle = css(lumaOf(colour) > 225 ? grey(170) : mix(colour, grey(90), 0.5));
  ctx.beginPath();
  ctx.roundRect(x + 0.5, y + 0.5, w - 1, h - 1, style.radius);
  ctx.stroke();
}

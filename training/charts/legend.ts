import type { SKRSContext2D } from '@napi-rs/canvas';
import { type Bead, css, grey, lumaOf, mix, WHITE } from './colours.ts';
import { cssFont } from './fonts.ts';
import {
  type CountedBead,
  glyphPlaces,
  type Layout,
  type PlannedLegend,
  type Room,
} from './legends/layout.ts';
import { LAYOUTS } from './legends/layouts.ts';
import { inkOn, type LaidOutLegend, type LegendKind, type Look, printedAs } from './look.ts';
import type { Random } from './random.ts';
import type { Box } from './truth.ts';

type FieldKind = Exclude<LegendKind, LaidOutLegend>;

/** Where an entry's quantity stands. */
type Quantity =
  | 'below'
  /** On the block, right of the code. */
  | 'right'
  /** Behind the code, in brackets. */
  | 'brackets'
  /** On a bright half of the block. */
  | 'half'
  /** On a white band along the block's lower edge. */
  | 'band'
  /** On the paper right of the block. */
  | 'beside'
  /** At the far end of the entry's column. */
  | 'far'
  | 'none';

/** Sizes of one entry in pixels. The field is the coloured area; the rest of the entry is paper. */
interface EntryStyle {
  text: number;
  quantity: Quantity;
  field: { w: number; h: number };
  /** From one entry to the next. */
  stepX: number;
  stepY: number;
  radius: number;
  outlined: boolean;
  /** What stands before and behind a quantity. */
  prefix: string;
  unit: string;
}

function chooseQuantity(random: Random, kind: FieldKind): Quantity {
  if (kind === 'chips') return random.pick(['brackets', 'brackets', 'band', 'below']);
  if (kind === 'bars') return random.pick(['none', 'below', 'band']);
  if (kind === 'spots') return random.pick(['below', 'beside']);
  const fixed = {
    none: 'none',
    blocks: 'below',
    wide: 'right',
    capsules: 'brackets',
    badges: 'half',
  } as const;
  return kind === 'list' ? 'beside' : kind === 'table' ? 'far' : fixed[kind];
}

function chooseEntryStyle(random: Random, ctx: SKRSContext2D, look: Look, kind: FieldKind): EntryStyle {
  const text = look.legendText;
  ctx.font = cssFont(look.face, text);
  const width = (sample: string) => ctx.measureText(sample).width;
  const quantity = chooseQuantity(random, kind);
  const flat = kind === 'chips' ? random.between(1.3, 1.7) : random.between(1.5, 2.4);
  const code = width('M28');
  const spot = code + text * random.between(0.5, 1.1);
  const band = quantity === 'band' ? 1.15 * text : 0;
  const h = Math.round((kind === 'spots' ? spot : text * flat) + band);
  const w = {
    none: 0,
    blocks: Math.max(h, code + text * random.between(0.4, 1.4)),
    bars: Math.max(h, width('8888') + text * 0.3),
    wide: Math.max(2.1 * h, 1.5 * h + width('8888') + text * random.between(0.4, 1)),
    badges: 2 * Math.max(code, width('8888')) + text * random.between(0.8, 1.6),
    capsules: width('M28 (8888)') + h * random.between(0.5, 1),
    chips: width(quantity === 'brackets' ? 'M28(8888)' : '8888') + h * random.between(0.4, 0.8),
    list: h,
    spots: h,
    table: h,
  }[kind];
  const gap = kind === 'bars' ? 0 : text * random.between(0.4, 1.4);
  const unit = random.weighted({ '': 16, 颗: 2, ' 颗': 1, 粒: 1, ' pcs': 1 });
  const besides = {
    beside: width((kind === 'list' ? 'M28 × 8888' : '× 8888') + unit) + text * 0.5,
    far: width(`M28 × 8888${unit}`) + text * random.between(3, 9),
  };
  const beside = quantity === 'beside' || quantity === 'far' ? besides[quantity] : 0;
  const below = quantity === 'below' ? text * random.between(1.2, 1.5) : 0;
  const field = { w: Math.round(w), h };
  return {
    text,
    quantity,
    field,
    stepX: Math.round(field.w + beside + gap),
    stepY: Math.round(h + below + (kind === 'bars' && !below ? 0 : Math.max(4, gap * 0.7))),
    radius: cornerRadius(random, kind, h),
    outlined: kind === 'badges' || random.chance(0.3),
    prefix: random.pick(['x', 'x', '×', '']),
    unit,
  };
}

function cornerRadius(random: Random, kind: FieldKind, h: number): number {
  if (kind === 'capsules' || kind === 'spots') return h / 2;
  if (kind === 'chips') return h * random.between(0.2, 0.5);
  return kind !== 'bars' && random.chance(0.35) ? h * random.between(0.08, 0.25) : 0;
}

/** How many entries stand side by side: as many as fit, or as few as a column beside the grid allows. */
function chooseColumns(look: Look, { stepX, stepY }: EntryStyle, count: number, room: Room): number {
  const most = Math.max(1, Math.floor(room.w / stepX));
  return look.legendPlace === 'beside' ? Math.min(most, Math.ceil((count * stepY) / room.h)) : most;
}

const hasLayout = (kind: LegendKind): kind is LaidOutLegend => kind in LAYOUTS;

export const planLegend: Layout = (random, ctx, look, beads, room): PlannedLegend => {
  const kind = look.legend;
  if (kind === 'none' || !beads.length) return { width: 0, height: 0, draw: () => [] };
  if (hasLayout(kind)) return LAYOUTS[kind](random, ctx, look, beads, room);
  const style = chooseEntryStyle(random, ctx, look, kind);
  const perRow = chooseColumns(look, style, beads.length, room);
  const rows = Math.ceil(beads.length / perRow);
  const hasNote = random.chance(0.25);
  const heading = random.chance(0.2) ? random.pick(HEADINGS) : null;
  const headed = heading ? 2 * style.text : 0;
  return {
    width: perRow * style.stepX + style.text,
    height: headed + rows * style.stepY + (hasNote ? 2 * style.text : 0),
    draw: (target, x, top) => {
      const y = top + headed;
      if (heading) {
        target.font = cssFont(look.face, style.text * 1.1);
        target.fillStyle = css(look.text);
        target.textAlign = 'left';
        target.fillText(heading, x, top + style.text);
      }
      if (hasNote) drawNote(random, target, look, x, y + rows * style.stepY + style.text);
      return beads.map((bead, i) => {
        const box: Box = {
          x: x + (i % perRow) * style.stepX,
          y: y + Math.floor(i / perRow) * style.stepY,
          ...style.field,
        };
        const glyphs = drawEntry(target, look, style, bead, box);
        // Of a badge only the half with the code has the bead's colour, of others all above the white band.
        const coloured = {
          ...box,
          w: style.quantity === 'half' ? box.w / 2 : box.w,
          h: style.quantity === 'band' ? box.h - 1.15 * style.text : box.h,
        };
        const { code, count, colour } = bead;
        return { code, count, counted: style.quantity !== 'none', colour, box: coloured, glyphs };
      });
    },
  };
};

const HEADINGS = ['颜色清单', '用量统计', '色号 数量', '图例', 'Colors', 'Color list'];

/** What pages say under their legends; none of it is a colour. */
function drawNote(random: Random, ctx: SKRSContext2D, look: Look, x: number, y: number): void {
  ctx.font = cssFont(look.face, look.legendText * random.between(0.6, 1));
  ctx.fillStyle = css(mix(look.text, look.paper, random.between(0, 0.6)));
  ctx.textAlign = 'left';
  const notes = [
    'x',
    '·',
    '第 1 页 / 共 2 页',
    'A4 × 1',
    `2026-0${random.whole(1, 9)}-1${random.whole(0, 9)}`,
    '图纸仅供个人使用',
  ];
  ctx.fillText(random.pick(notes), x + random.between(0, 300), y + look.legendText * 0.8);
}

/** An entry while its texts are written. */
interface Writing {
  ctx: SKRSContext2D;
  look: Look;
  style: EntryStyle;
  box: Box;
  code: string;
  /** The quantity alone, and with what stands before and behind it. */
  quantity: string;
  counted: string;
  paperInk: string;
  /** Writes on the entry's line of text unless another one is given, and answers where that began. */
  write(words: string, left: number, colour?: string, line?: number): number;
  /** Where words begin that have their middle there. */
  around(centre: number, words: string): number;
}

/** Answers where the code's characters stand, as `LegendEntry` has it. */
function drawEntry(ctx: SKRSContext2D, look: Look, style: EntryStyle, bead: CountedBead, box: Box): number[] {
  const { y, h } = box;
  const { text } = style;
  drawField(ctx, style, bead, box);
  ctx.font = cssFont(look.face, text);
  ctx.textAlign = 'left';
  const ascent = ctx.measureText('H').actualBoundingBoxAscent;
  const baseline = y + (style.quantity === 'band' ? h - 1.15 * text : h) / 2 + ascent / 2;
  const quantity = String(bead.count);
  const ink = css(inkOn(bead.colour, { ...look, inkStrength: 1 }));
  const writing: Writing = {
    ctx,
    look,
    style,
    box,
    code: printedAs(bead.code, look.padded),
    quantity,
    counted: style.prefix + quantity + style.unit,
    paperInk: css(look.text),
    write: (words, left, colour = ink, line = baseline) => {
      ctx.fillStyle = colour;
      ctx.fillText(words, left, line);
      return left;
    },
    around: (centre, words) => centre - ctx.measureText(words).width / 2,
  };
  const start = writeLine(writing);
  const glyphs = glyphPlaces(ctx, writing.code, start);
  writeElsewhere(writing);
  return glyphs;
}

/** Writes the code, with the quantity where it stands on the same line; answers where the code begins. */
function writeLine(writing: Writing): number {
  const { ctx, look, style, box, code, quantity, counted, paperInk, write, around } = writing;
  const { x, y, w, h } = box;
  const { text } = style;
  if (style.quantity === 'brackets') {
    const words = `${code}${look.legend === 'chips' ? '' : ' '}(${quantity})`;
    return write(words, around(x + w / 2, words));
  }
  if (look.legend === 'list') return write(`${code} ${counted}`, x + w + text * 0.5, paperInk);
  if (look.legend === 'table') {
    write(counted, x + style.stepX - text - ctx.measureText(counted).width, paperInk);
    return write(code, x + w + text * 0.5, paperInk);
  }
  if (style.quantity === 'right') {
    write(quantity, around(x + (w + 1.5 * h) / 2, quantity));
    return write(code, x + h * 0.2);
  }
  if (style.quantity === 'half') {
    ctx.fillStyle = css(WHITE);
    ctx.fillRect(x + w / 2, y + 1, w / 2 - Math.max(1, style.radius), h - 2);
    write(quantity, around(x + w * 0.73, quantity), paperInk);
    return write(code, around(x + w / 4, code));
  }
  return write(code, around(x + w / 2, code));
}

/** Writes the quantity where it stands beside the block, below it or on a band of its own. */
function writeElsewhere({
  ctx,
  look,
  style,
  box,
  quantity,
  counted,
  paperInk,
  write,
  around,
}: Writing): void {
  const { x, y, w, h } = box;
  const { text } = style;
  if (style.quantity === 'beside' && look.legend === 'spots') {
    write(counted, x + w + text * 0.4, paperInk);
  } else if (style.quantity === 'band') {
    ctx.fillStyle = css(WHITE);
    ctx.fillRect(x + 1, y + h - 1.15 * text, w - 2, 1.15 * text - 1);
    ctx.font = cssFont(look.face, text * 0.9);
    write(quantity, around(x + w / 2, quantity), paperInk, y + h - 0.25 * text);
  } else if (style.quantity === 'below') {
    ctx.font = cssFont(look.face, text * 0.85);
    write(counted, around(x + w / 2, counted), paperInk, y + h + text);
  }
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

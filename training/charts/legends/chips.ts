import type { SKRSContext2D } from '@napi-rs/canvas';
import { css, grey, WHITE } from '../colours.ts';
import { cssFont } from '../fonts.ts';
import { inkOn, type Look, printedAs } from '../look.ts';
import type { Random } from '../random.ts';
import type { LegendEntry } from '../truth.ts';
import { type CountedBead, glyphPlaces, inRows, type Layout } from './layout.ts';

/** A chip's sizes in pixels, and what stands where. */
interface Style {
  text: number;
  chip: { w: number; h: number };
  step: { w: number; h: number };
  radius: number;
  /** The words on the chip. */
  words(code: string, quantity: string): string;
  /** Draws what stands beside the chip; the pen is set to dark print, its baseline for capitals centred at 0. */
  besides?(ctx: SKRSContext2D, quantity: string, x: number, y: number): void;
}

type Measure = (words: string) => number;

/** Chips under the grid, in its width, their print often too small for anything else on the page. */
const layoutOf =
  (chooseStyle: (random: Random, look: Look, width: Measure, text: number) => Style): Layout =>
  (random, ctx, look, beads) => {
    // Apps fit their legend to the page, so its print gets smaller the more colours there are.
    const text = Math.round(look.legendText * random.between(0.5, 0.7));
    ctx.font = cssFont(look.face, text);
    const style = chooseStyle(random, look, (words) => ctx.measureText(words).width, text);
    const room = { w: look.cols * look.pitch, h: 0 };
    return inRows(beads, room, style.step, (target, bead, x, y) => drawChip(target, look, style, bead, x, y));
  };

function drawChip(ctx: SKRSContext2D, look: Look, style: Style, bead: CountedBead, x: number, y: number) {
  const { chip, text, radius } = style;
  const { colour, count } = bead;
  ctx.beginPath();
  ctx.roundRect(x, y, chip.w, chip.h, radius);
  ctx.fillStyle = css(colour);
  ctx.fill();
  ctx.font = cssFont(look.face, text);
  ctx.textAlign = 'left';
  const ascent = ctx.measureText('H').actualBoundingBoxAscent;
  const code = printedAs(bead.code, look.padded);
  const words = style.words(code, String(count));
  const start = x + (chip.w - ctx.measureText(words).width) / 2;
  ctx.fillStyle = css(inkOn(colour, { ...look, inkStrength: 1 }));
  ctx.fillText(words, start, y + (chip.h + ascent) / 2);
  ctx.fillStyle = css(grey(60));
  style.besides?.(ctx, String(count), x, y + ascent / 2);
  return {
    code: bead.code,
    count,
    counted: true,
    colour,
    box: { x, y, ...chip },
    glyphs: glyphPlaces(ctx, code, start),
  };
}

const onlyCode = (code: string) => code;
const withBrackets = (code: string, quantity: string) => `${code}(${quantity})`;

/** Some colours have several chips, each with a part of their beads. */
const shared =
  (layout: Layout): Layout =>
  (random, ctx, look, beads, room) => {
    const parts = beads.flatMap((bead) => {
      if (bead.count < 10 || random.chance(0.6)) return [bead];
      const first = random.whole(1, bead.count - 1);
      return [
        { ...bead, count: first },
        { ...bead, count: bead.count - first },
      ];
    });
    const plan = layout(random, ctx, look, parts, room);
    return { ...plan, draw: (target, x, y) => addUp(plan.draw(target, x, y)) };
  };

function addUp(chips: readonly LegendEntry[]): LegendEntry[] {
  const entries = new Map<string, LegendEntry>();
  for (const chip of chips) {
    const known = entries.get(chip.code);
    entries.set(chip.code, known ? { ...known, count: known.count + chip.count } : chip);
  }
  return [...entries.values()];
}

const SINGLE = {
  /** Pills with code and quantity, "A5(36)". */
  'chip-capsules': layoutOf((random, { pitch }, width, text) => {
    const h = Math.round(Math.max(0.7 * pitch, text * random.between(1.5, 2)));
    const w = Math.round(Math.max(1.4 * pitch, width('M28(8888)') + 0.7 * h));
    const step = { w: w + random.whole(4, 10), h: h + random.whole(4, 10) };
    return { text, chip: { w, h }, step, radius: h / 2, words: withBrackets };
  }),
  /** The quantity on the paper right of the chip. */
  'chip-beside': layoutOf((random, { pitch }, width, text) => {
    const h = Math.round(Math.max(0.7 * pitch, text * random.between(1.4, 2)));
    const w = Math.round(Math.max(1.3 * pitch, width('M28') + random.between(0.8, 1.4) * text));
    const gap = random.whole(4, 7);
    return {
      text,
      chip: { w, h },
      step: { w: Math.round(w + 2 * gap + width('8888')), h: h + random.whole(5, 12) },
      radius: h * random.between(0.1, 0.4),
      words: onlyCode,
      besides: (ctx, quantity, x, y) => ctx.fillText(quantity, x + w + gap, y + h / 2),
    };
  }),
  /** The quantity on a white band right under the chip. */
  'chip-band': layoutOf((random, { pitch }, width, text) => {
    const h = Math.round(Math.max(0.8 * pitch, text * random.between(1.5, 2)));
    const w = Math.round(Math.max(1.4 * pitch, width('x8888') + text));
    const band = Math.round(Math.max(12, text * random.between(1.3, 1.7)));
    const prefix = random.pick(['', '', 'x']);
    return {
      text,
      chip: { w, h },
      step: { w: w + random.whole(4, 12), h: h + band + random.whole(5, 12) },
      radius: random.chance(0.5) ? 0 : h * 0.2,
      words: onlyCode,
      besides: (ctx, quantity, x, y) => {
        const ink = ctx.fillStyle;
        ctx.fillStyle = css(WHITE);
        ctx.fillRect(x, y - ctx.measureText('H').actualBoundingBoxAscent / 2 + h, w, band);
        ctx.fillStyle = ink;
        const words = prefix + quantity;
        ctx.fillText(words, x + (w - ctx.measureText(words).width) / 2, y + h + band / 2);
      },
    };
  }),
  /** An empty band under the chip, and the quantity in a line of its own below that. */
  'chip-line': layoutOf((random, { pitch }, width, text) => {
    const h = Math.round(Math.max(pitch, text * random.between(2, 2.6)));
    const w = Math.round(Math.max(1.6 * pitch, width('x8888') + 1.5 * text));
    const band = random.whole(11, 18);
    return {
      text,
      chip: { w, h },
      step: { w: w + random.whole(4, 12), h: Math.round(h + band + 2.4 * text) },
      radius: random.chance(0.5) ? 0 : h * 0.2,
      words: onlyCode,
      besides: (ctx, quantity, x, y) => {
        const words = `x${quantity}`;
        ctx.fillText(words, x + (w - ctx.measureText(words).width) / 2, y + h + band + text / 2);
      },
    };
  }),
} satisfies Record<string, Layout>;

/** Legends printed as rows of colour chips. */
export const CHIPS = { ...SINGLE, 'chip-shared': shared(SINGLE['chip-band']) };

/*
 * Builds the layouts for legends that look like app exports, each entry a coloured field with a
 * bead's code and its count. Each layout pairs `layoutOf` with a chooser that draws random sizes
 * once per legend and returns a `Style`. `inRows` then places the entries, and `drawEntry` fills
 * each field and hands the style's `write` a pen bound to that entry. `write` answers where the
 * code begins, from which the places of the code's characters are worked out for the returned
 * entry.
 */
import type { SKRSContext2D } from '@napi-rs/canvas';
import { css, WHITE } from '../colours.ts';
import { cssFont } from '../fonts.ts';
import { inkOn, type Look, printedAs } from '../look.ts';
import type { Random } from '../random.ts';
import { type CountedBead, glyphPlaces, inRows, type Layout } from './layout.ts';

/** How an app draws one colour of its legend. Lengths are pixels. */
interface Style {
  text: number;
  /**
   * The field is also the entry's reported box; whatever is written beside or below it must fit
   * into `besides`, or it runs into the next entry.
   */
  field: { w: number; h: number };
  /** Paper right of the field and below it. */
  besides: { w: number; h: number };
  radius: number;
  /** Answers where the code begins. */
  write(pen: Pen, code: string, quantity: string): number;
}

/** Writes on one entry, whose field begins at 0, 0. */
interface Pen {
  /**
   * Pixels at the entry's own font size. `middle` below is the height at which capitals are
   * centred, not their baseline.
   */
  width(words: string): number;
  onField(words: string, left: number, middle: number): void;
  onPaper(words: string, left: number, middle: number): void;
  fill(x: number, y: number, w: number, h: number): void;
}

/**
 * Choosers get this in font heights, not pixels, so they multiply by their text size: 2.5 at a
 * text of 12 is 30 pixels.
 */
type Measure = Pen['width'];

const layoutOf =
  (chooseStyle: (random: Random, text: number, width: Measure, look: Look) => Style): Layout =>
  (random, ctx, look, beads, room) => {
    // The font must be set before a chooser measures. Dividing by its size makes the widths hold
    // for smaller print too, which `app-bars` needs.
    ctx.font = cssFont(look.face, look.legendText);
    const atFullSize = (words: string) => ctx.measureText(words).width / look.legendText;
    const style = chooseStyle(random, look.legendText, atFullSize, look);
    const { field, besides } = style;
    const step = { w: field.w + besides.w, h: field.h + besides.h };
    return inRows(beads, room, step, (target, bead, x, y) => drawEntry(target, look, style, bead, x, y));
  };

function drawEntry(ctx: SKRSContext2D, look: Look, style: Style, bead: CountedBead, x: number, y: number) {
  const { colour, count } = bead;
  const { field, text, radius } = style;
  ctx.beginPath();
  ctx.roundRect(x, y, field.w, field.h, radius);
  ctx.fillStyle = css(colour);
  ctx.fill();
  ctx.font = cssFont(look.face, text);
  ctx.textAlign = 'left';
  // The baseline lies half a capital's height below the wanted middle: with an ascent of 14 and a
  // middle at 20, it is at 27.
  const ascent = ctx.measureText('H').actualBoundingBoxAscent;
  const writeIn = (ink: string) => (words: string, left: number, middle: number) => {
    ctx.fillStyle = ink;
    ctx.fillText(words, x + left, y + middle + ascent / 2);
  };
  // Only the print is padded, A5 to A05; the returned entry keeps the bead's own code.
  const code = printedAs(bead.code, look.padded);
  const start = style.write(
    {
      width: (words) => ctx.measureText(words).width,
      onField: writeIn(css(inkOn(colour, { ...look, inkStrength: 1 }))),
      onPaper: writeIn(css(look.text)),
      // This leaves the pen white, which does no harm because both writers set their ink before
      // each text.
      fill: (left, top, w, h) => {
        ctx.fillStyle = css(WHITE);
        ctx.fillRect(x + left, y + top, w, h);
      },
    },
    code,
    String(count),
  );
  // The character places are measured with the font set above, so `write` must not change it. They
  // follow the printed code, padding included.
  return {
    code: bead.code,
    count,
    counted: true,
    colour,
    box: { x, y, ...field },
    glyphs: glyphPlaces(ctx, code, x + start),
  };
}

/** Writes in the middle of a stretch of the entry. */
function centred(write: Pen['onField'], pen: Pen, words: string, from: number, to: number, middle: number) {
  // From 0 to 60, words 20 wide begin at 20. Words wider than the stretch stick out equally at
  // both ends.
  const left = (from + to - pen.width(words)) / 2;
  write(words, left, middle);
  return left;
}

/** A badge with its code, and the quantity in a white box right of it. */
const boxes = layoutOf((random, text, width) => {
  const field = {
    w: Math.round(text * (width('M28') + random.between(0.5, 1.2))),
    h: Math.round(text * random.between(1.5, 2.4)),
  };
  const box = Math.round(text * (width('8888') + random.between(0.6, 1.2)));
  const gap = Math.round(text * random.between(0.5, 1.2));
  return {
    text,
    field,
    besides: { w: box + gap, h: gap },
    radius: random.chance(0.5) ? 0 : text * 0.2,
    // The white box comes first, since it would cover a quantity written before it. The code comes
    // last because its left edge is the answer.
    write: (pen, code, quantity) => {
      const middle = field.h / 2;
      pen.fill(field.w, 0, box, field.h);
      centred(pen.onPaper, pen, quantity, field.w, field.w + box, middle);
      return centred(pen.onField, pen, code, 0, field.w, middle);
    },
  };
});

/** Legends as pattern apps export them. */
export const APP_EXPORTS = {
  'app-boxes': boxes,
  /** The same with nothing but greys, which no colour tells from paper and print. */
  'app-greys': boxes,
  /** Code above quantity, both on the block. */
  'app-stacked': layoutOf((random, text, width) => {
    const field = {
      w: Math.round(text * (width('8888') + random.between(0.5, 1.4))),
      h: Math.round(text * random.between(2.7, 3.3)),
    };
    const gap = Math.round(text * random.between(0.3, 0.9));
    return {
      text,
      field,
      besides: { w: gap, h: gap },
      radius: random.chance(0.5) ? 0 : text * 0.3,
      write: (pen, code, quantity) => {
        // The field is at least about 2.7 text heights high, so middles at 0.27 and 0.74 lie some
        // 1.27 text heights apart and the two lines stay clear of each other.
        centred(pen.onField, pen, quantity, 0, field.w, field.h * 0.74);
        return centred(pen.onField, pen, code, 0, field.w, field.h * 0.27);
      },
    };
  }),
  /** A plain swatch, code and quantity in one line below it. */
  'app-swatches': layoutOf((random, text, width) => {
    const apart = Math.max(9, text * random.between(0.5, 0.8));
    // Room for a code of three characters, a quantity of four digits and the space between them.
    const line = text * width('M288888') + apart;
    const field = { w: Math.round(line), h: Math.round(text * random.between(1.8, 2.6)) };
    return {
      text,
      field,
      besides: { w: Math.round(text * random.between(0.7, 1.4)), h: Math.round(text * 2) },
      radius: random.chance(0.5) ? 0 : text * 0.3,
      write: (pen, code, quantity) => {
        const middle = field.h + 0.9 * text;
        // Code, space and quantity are centred as one: in a field of 100, with 50 of print and 10
        // between, the code begins at 20.
        const left = (field.w - pen.width(code + quantity) - apart) / 2;
        pen.onPaper(code, left, middle);
        pen.onPaper(quantity, left + pen.width(code) + apart, middle);
        return left;
      },
    };
  }),
  /** Rows of flat little bars, hardly apart: the code at the left, behind it the quantity in brackets. */
  'app-bars': layoutOf((random, most, width) => {
    // Bars keep small print even where the page's legend text is large.
    const text = Math.min(most, random.whole(10, 12));
    // Each part asks for the width at which it fits its own share, and the larger wins. At a text
    // of 10, widths of 1.8 and 2.2 ask for 45 and 38.6, so the bar gets 47 and the code's 18
    // pixels fit its 19.7. The limit of 60 comes last and can squeeze this.
    const field = {
      w: Math.min(60, Math.ceil(text * Math.max(width('M28') / 0.4, width('(888)') / 0.57) + 2)),
      h: Math.round(text * random.between(1.2, 1.45)),
    };
    const end = 0.42 * field.w;
    return {
      text,
      field,
      besides: { w: random.whole(2, 6), h: random.whole(3, 8) },
      radius: random.chance(0.5) ? 0 : 2,
      write: (pen, code, quantity) => {
        centred(pen.onField, pen, `(${quantity})`, end, field.w, field.h / 2);
        return centred(pen.onField, pen, code, 0, end, field.h / 2);
      },
    };
  }),
  /** Wide blocks with code and quantity. */
  'app-big': layoutOf((random, text, width, { pitch }) => {
    // The widest of three claims wins: at a pitch of 30 the block is at least 78 wide, even if its
    // print needs less.
    const field = {
      w: Math.round(Math.max(60, 2.6 * pitch, text * (width('M28(8888)') + random.between(0.6, 1.6)))),
      h: Math.round(Math.max(24, text * random.between(1.6, 2.6))),
    };
    const gap = Math.round(text * random.between(0.3, 0.9));
    return {
      text,
      field,
      besides: { w: gap, h: gap },
      radius: random.chance(0.5) ? 0 : text * 0.3,
      // The code opens the joined words, so their left edge is the code's too.
      write: (pen, code, quantity) =>
        centred(pen.onField, pen, `${code}(${quantity})`, 0, field.w, field.h / 2),
    };
  }),
  /** Wide blocks with nothing but the code, a row of quantities right under them. */
  'app-under': layoutOf((random, text, width, { pitch }) => {
    const field = {
      w: Math.round(Math.max(60, 2.6 * pitch, text * (width('M28') + random.between(1, 3)))),
      h: Math.round(Math.max(24, text * random.between(1.6, 2.6))),
    };
    return {
      text,
      field,
      besides: {
        w: Math.round(text * random.between(0.3, 0.9)),
        h: Math.round(text * random.between(1.6, 2.2)),
      },
      radius: random.chance(0.5) ? 0 : text * 0.3,
      write: (pen, code, quantity) => {
        // Below the field at least 1.6 text heights are kept free, so a line centred at 0.75 stays
        // clear of the next row.
        centred(pen.onPaper, pen, quantity, 0, field.w, field.h + 0.75 * text);
        return centred(pen.onField, pen, code, 0, field.w, field.h / 2);
      },
    };
  }),
} satisfies Record<string, Layout>;

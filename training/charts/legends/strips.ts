/*
 * Lays out two legends without rounded corners: joined bars that span the page, and high blocks
 * with their quantity far below. Both settle sizes while planning, and the callback given to
 * `inRows` sets font, alignment and ink anew for each entry, since planning may leave another font
 * behind.
 */
import { css, lumaOf } from '../colours.ts';
import { cssFont } from '../fonts.ts';
import { inkOn, printedAs } from '../look.ts';
import { byCode, glyphPlaces, inRows, type Layout } from './layout.ts';

/** Rows of joined bars across the page, by letter and number: the code at the left, its quantity at the right. */
const colourBars: Layout = (random, ctx, look, beads, room) => {
  // So many colours stand in a row that their print fits.
  const perRow = Math.ceil(beads.length / Math.ceil(beads.length / random.whole(8, 14)));
  // Rows are evened out first: 27 beads at 8 a row need 4 rows, so 7 stand in each and the last
  // has 6. Rounding down keeps the row within the page.
  const width = Math.floor(room.w / perRow);
  // Measures at size 100 and scales: if the sample is 400 wide there, a share of 0.8 of an 80
  // pixel bar gives a text of 16.
  const fitting = (share: number) => {
    ctx.font = cssFont(look.face, 100);
    return (100 * share * width) / ctx.measureText('M28(888)').width;
  };
  // The lower limit wins over fitting, so in very narrow bars code and quantity can meet.
  const text = Math.max(9, Math.min(look.legendText, fitting(random.between(0.7, 0.86))));
  const height = Math.round(Math.max(8, text * random.between(1.3, 2.2)));
  const gap = Math.round(text * random.between(0.5, 1.2));
  const air = Math.max(2, 0.05 * width);
  const hasWhiteBar = random.chance(0.2);
  const step = { w: width, h: height + gap };
  // The room is cut to whole bars, as the pixels lost in rounding could otherwise add up to one
  // more bar per row.
  return inRows(byCode(beads), { ...room, w: perRow * width }, step, (target, bead, x, y) => {
    const { code, count } = bead;
    // The entry reports this replaced colour, so it agrees with what is drawn.
    const colour = hasWhiteBar && lumaOf(bead.colour) > 215 ? ([255, 255, 255] as const) : bead.colour;
    target.fillStyle = css(colour);
    target.fillRect(x, y, width, height);
    target.font = cssFont(look.face, text);
    target.textAlign = 'left';
    const words = printedAs(code, look.padded);
    const quantity = `(${count})`;
    const baseline = y + (height + target.measureText('H').actualBoundingBoxAscent) / 2;
    target.fillStyle = css(inkOn(colour, { ...look, inkStrength: 1 }));
    target.fillText(words, x + air, baseline);
    target.fillText(quantity, x + width - air - target.measureText(quantity).width, baseline);
    const glyphs = glyphPlaces(target, words, x + air);
    return { code, count, counted: true, colour, box: { x, y, w: width, h: height }, glyphs };
  });
};

/** High blocks with their code, and the quantity as plain text well below them. */
const distantText: Layout = (random, ctx, look, beads, room) => {
  const text = look.legendText;
  ctx.font = cssFont(look.face, text);
  const block = {
    w: Math.round(ctx.measureText('M28').width + text * random.between(0.6, 1.6)),
    h: Math.round(Math.max(40, text * random.between(1.8, 3))),
  };
  const below = Math.round(random.between(2, 1.6 * block.h));
  // The step includes the random distance `below`, so the quantity stays in its own entry's share
  // of the page.
  const step = {
    w: block.w + Math.round(text * random.between(0.5, 1.2)),
    h: block.h + below + Math.round(text * random.between(1.8, 2.6)),
  };
  const prefix = random.pick(['', '', 'x']);
  return inRows(beads, room, step, (target, { code, count, colour }, x, y) => {
    target.fillStyle = css(colour);
    target.fillRect(x, y, block.w, block.h);
    target.font = cssFont(look.face, text);
    target.textAlign = 'left';
    const ascent = target.measureText('H').actualBoundingBoxAscent;
    const centred = (words: string) => x + (block.w - target.measureText(words).width) / 2;
    const words = printedAs(code, look.padded);
    target.fillStyle = css(inkOn(colour, { ...look, inkStrength: 1 }));
    target.fillText(words, centred(words), y + (block.h + ascent) / 2);
    target.fillStyle = css(look.text);
    // `below` ends at the top of the capitals; adding the ascent gives the baseline.
    target.fillText(prefix + count, centred(prefix + count), y + block.h + below + ascent);
    const glyphs = glyphPlaces(target, words, centred(words));
    return { code, count, counted: true, colour, box: { x, y, ...block }, glyphs };
  });
};

export const STRIPS = {
  'bar-rows': colourBars,
  'text-below': distantText,
} satisfies Record<string, Layout>;

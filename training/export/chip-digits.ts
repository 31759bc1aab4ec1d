/*
 * Cuts digits out of drawn chip legends with the engine's own cutters and labels them from the
 * known entries. Capsules carry the quantity on the chip itself; the other layouts print it on
 * paper beside or below, so a window is worked out from the chip's box and searched there. Both
 * paths end in the same naming step, which drops a cut whose glyph count doesn't fit the text.
 */
import { testContext } from '../../lane/core/testing.ts';
import { boxSize, type PixelBox } from '../../lane/glyph/ink.ts';
import type { CellPatch, PixelImage } from '../../lane/image/types.ts';
import { bodyColour } from '../../lane/legend/chips/body.ts';
import { cutCapsuleDigits } from '../../lane/legend/chips/capsule-digits.ts';
import { digitCellOf, findPaperDigits } from '../../lane/legend/chips/paper-digits.ts';
import type { LegendEntry } from '../charts/truth.ts';
import { cellRecord } from './cell-record.ts';
import { type ChipLayout, drawChips } from './chip-sheet.ts';
import { stream } from './stream.ts';

const ctx = testContext();

/** Where each layout prints its quantities, seen from a chip; none on the chip itself. */
const PAPER: Record<ChipLayout, ((chip: PixelBox) => PixelBox) | null> = {
  'chip-capsules': null,
  'chip-beside': ({ x1, y0, y1 }) => ({ x0: x1 + 1, x1: x1 + 2 * (y1 - y0), y0, y1 }),
  'chip-band': ({ x0, x1, y0, y1 }) => ({ x0, x1, y0: y1 + 2, y1: y1 + Math.round(0.8 * (y1 - y0)) }),
  'chip-line': ({ x0, x1, y0, y1 }) => ({ x0, x1, y0: y1 + 8, y1: y1 + Math.round(1.3 * (y1 - y0)) }),
};

/** The glyphs cut out of print, with the characters that they are; none when they aren't one for each. */
function named(cells: readonly CellPatch[], text: string): Uint8Array[] {
  if (cells.length !== text.length) return [];
  return cells.map((cell, i) =>
    /\d/.test(text[i])
      ? cellRecord(cell, { kind: 'digit', number: Number(text[i]) })
      : cellRecord(cell, { kind: 'off-lattice' }),
  );
}

function digitsOn(picture: PixelImage, chip: PixelBox, text: string): Uint8Array[] {
  // A chip that can't be cut counts as no cells, which then fails the length check and gives no
  // records.
  const digits = cutCapsuleDigits(ctx, picture, chip, bodyColour(picture, chip)) ?? [];
  return named(
    digits.map(({ cell }) => cell),
    text,
  );
}

function digitsOnPaper(picture: PixelImage, window: PixelBox, { count }: LegendEntry): Uint8Array[] {
  const { w, h } = picture;
  // Windows start at or beyond the chip's own edges and grow right and down, so only those two
  // sides are clipped. In a picture 150 wide, a window ending at 160 is cut to 149. One left with
  // 8 pixels or fewer either way isn't searched.
  const inside = { ...window, x1: Math.min(w - 1, window.x1), y1: Math.min(h - 1, window.y1) };
  const print = boxSize(inside).w > 8 && boxSize(inside).h > 8 ? findPaperDigits(picture, inside) : null;
  if (!print) return [];
  const cells = print.digits.map((digit) => digitCellOf(print, digit));
  // The two texts differ by one character, so at most one of them yields records: two glyphs fit
  // "12", three fit "x12", whose x is labelled 'off-lattice'.
  return [...named(cells, String(count)), ...named(cells, `x${count}`)];
}

await stream((random, faces) => {
  const layout = random.weighted({
    'chip-capsules': 40,
    'chip-beside': 20,
    'chip-band': 20,
    'chip-line': 20,
  });
  const paperOf = PAPER[layout];
  const { picture, chips } = drawChips(random, faces, layout);
  return chips.flatMap(({ box, entry }) => {
    if (!paperOf) return digitsOn(picture, box, String(entry.count));
    // Letters are to be read as no digit.
    const code = random.chance(0.3) ? digitsOn(picture, box, entry.code) : [];
    return [...code, ...digitsOnPaper(picture, paperOf(box), entry)];
  });
});

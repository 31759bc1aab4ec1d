import { boxSize } from '../../lane/glyph/ink.ts';
import { letterbox } from '../../lane/legend/block-crops.ts';
import { bodyColour } from '../../lane/legend/chips/body.ts';
import { drawChips } from './chip-sheet.ts';
import { stream } from './stream.ts';

/** Larger chips are read digit by digit. */
const HIGHEST = 24;
const NONE = 10;

/** The digits for hundreds, tens and units; a number that is too long has none. */
function placesOf(count: number): number[] {
  const digits = [...String(count)].map(Number);
  return digits.length > 3 ? [NONE, NONE, NONE] : [...Array(3 - digits.length).fill(NONE), ...digits];
}

await stream((random, faces) => {
  const { picture, chips } = drawChips(random, faces, 'chip-capsules');
  return chips
    .filter(({ box }) => boxSize(box).h <= HIGHEST)
    .map(({ box, entry }) => {
      const crop = letterbox(picture, box, bodyColour(picture, box));
      const record = new Uint8Array(3 + crop.length);
      record.set(placesOf(entry.count));
      record.set(crop, 3);
      return record;
    });
});

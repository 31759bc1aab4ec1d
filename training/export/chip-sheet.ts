/*
 * Draws a sheet of chips on plain paper, passes it through wear, then looks for the chips with the
 * engine's strip finder. The returned boxes are the found ones, with their small errors, while the
 * entries come from the truth that went through the same wear. Chips that aren't found, or match
 * no entry, are missing from the result.
 */
import { createCanvas } from '@napi-rs/canvas';
import { testContext } from '../../lane/core/testing.ts';
import type { PixelBox } from '../../lane/glyph/ink.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import { chipStripFind } from '../../lane/legend/chips/find-strip.ts';
import { BEADS, css } from '../charts/colours.ts';
import type { Face } from '../charts/fonts.ts';
import { CHIPS } from '../charts/legends/chips.ts';
import { chooseLook } from '../charts/look.ts';
import { pixelsOf } from '../charts/pixels.ts';
import type { Random } from '../charts/random.ts';
import type { LegendEntry } from '../charts/truth.ts';
import { passAround } from '../charts/wear.ts';

export type ChipLayout = keyof typeof CHIPS;

const MARGIN = 60;
const ctx = testContext();

/** As many numbers of one digit as of two or three, and few longer ones. */
function chooseCount(random: Random): number {
  const digits = random.weighted({ 1: 30, 2: 33, 3: 33, 4: 4 });
  // Weighting by length first keeps short counts common: 1 gives the range 1 to 9, and 3 gives 100
  // to 999. An even draw up to 9999 would be mostly four digits.
  return random.whole(10 ** (Number(digits) - 1), 10 ** Number(digits) - 1);
}

/** A legend of chips by itself, as it reaches the engine, and its chips where the engine finds them. */
export function drawChips(
  random: Random,
  faces: readonly Face[],
  layout: ChipLayout,
): { picture: PixelImage; chips: { box: PixelBox; entry: LegendEntry }[] } {
  const look = chooseLook(random, faces, {
    cols: 30,
    pitch: random.whole(14, 40),
    legendText: random.whole(16, 30),
  });
  const beads = Array.from({ length: 24 }, () => ({ ...random.pick(BEADS), count: chooseCount(random) }));
  const measure = createCanvas(1, 1).getContext('2d');
  // The plan needs a context to measure text before the sheet's size is known, so a canvas of one
  // pixel serves for that. Its width and height then size the real page, with the margin on all
  // sides.
  const plan = CHIPS[layout](random, measure, look, beads, { w: 0, h: 0 });
  const page = createCanvas(plan.width + 2 * MARGIN, plan.height + 2 * MARGIN).getContext('2d');
  page.fillStyle = css(look.paper);
  page.fillRect(0, 0, page.canvas.width, page.canvas.height);
  const legend = plan.draw(page, MARGIN, MARGIN);

  const { pitch } = look;
  const lattice = { originX: 0, originY: 0, pitchX: pitch, pitchY: pitch, cols: 1, rows: 1 };
  const rulers = { left: false, right: false, top: false, bottom: false, every: 1 };
  const truth = {
    lattice,
    codes: [],
    padded: look.padded,
    print: null,
    legend,
    rulers,
    title: null,
    tags: [],
  };
  // Wear takes picture and truth together. From here on boxes and pitch must be read from what it
  // returns, since those drawn above may no longer fit the picture.
  const sent = passAround(random, { picture: pixelsOf(page), truth }, random.size(0.7, 1.25));
  const { picture } = sent;
  // The stand-alone legend has a lattice of one cell, so its columns are stretched to span the
  // picture: 600 pixels at a pitch of 20 make 30. The value may be fractional.
  const wide = { ...sent.truth.lattice, cols: picture.w / sent.truth.lattice.pitchX };
  const strip = chipStripFind(ctx, picture, wide, [0, picture.h - 1]);
  const boxes = (strip?.rows ?? []).flatMap(({ by0, by1, chips }) =>
    chips.map(([x0, x1]): PixelBox => ({ x0, x1, y0: by0, y1: by1 })),
  );
  const chips = boxes.flatMap((box) => {
    const entry = sent.truth.legend.find(({ box: { x, y, w, h } }) => {
      const [middleX, middleY] = [x + w / 2, y + h / 2];
      // Here the entry's middle must lie in the found box, so a box over several chips can still
      // match one; the width limit below then rejects it.
      return middleX > box.x0 && middleX < box.x1 && middleY > box.y0 && middleY < box.y1;
    });
    // Chips that lie together are nobody's.
    return entry && box.x1 - box.x0 < 1.2 * entry.box.w ? [{ box, entry }] : [];
  });
  return { picture, chips };
}

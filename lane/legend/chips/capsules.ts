import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { FloatTensor, ModelSession } from '../../core/sessions.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { gaps, upperMedian } from '../../math/numeric.ts';
import { letterbox } from '../block-crops.ts';
import { bodyColour, nearestBead, SAME_BEAD } from './body.ts';
import { cutCapsuleDigits } from './capsule-digits.ts';
import { type Chip, type ChipRow, type ChipStrip, holdsInk } from './find-strip.ts';
import { type ChipQuantity, type PrintedDigit, rankDigits, readDigits } from './quantity.ts';

export interface CapsuleModels {
  /** Reads single digits. */
  digit: ModelSession | null;
  /** Reads the quantity of a whole chip at once. */
  whole: ModelSession | null;
}

export interface Capsule {
  code: string;
  body: Rgb;
  box: PixelBox;
}

/** The chips of a strip by their colour's code: small print is less legible. */
export const capsulesOf = (ctx: EngineContext, image: PixelImage, { rows }: ChipStrip): Capsule[] =>
  rows.flatMap((row) =>
    withEnds(ctx, image, row).flatMap(([x0, x1]) => nameCapsule(image, { x0, x1, y0: row.by0, y1: row.by1 })),
  );

/**
 * Reads the quantities printed in brackets on chips, behind the code. Chips so low that digits can't be told apart are
 * read whole.
 */
export async function readCapsuleQuantities(
  ctx: EngineContext,
  image: PixelImage,
  strip: ChipStrip,
  { digit, whole }: CapsuleModels,
): Promise<ChipQuantity[]> {
  const capsules = capsulesOf(ctx, image, strip);
  const isLow = ({ box }: Capsule) => whole !== null && boxSize(box).h <= ctx.setting('CHIP_QTY64_MAXH');
  const low = capsules.filter(isLow);
  const readWhole = whole ? await readWholeChips(whole, image, low) : [];
  if (!digit) return readWhole;

  const cut = capsules
    .filter((capsule) => !isLow(capsule))
    .flatMap((capsule) => {
      const digits = cutCapsuleDigits(ctx, image, capsule.box, capsule.body);
      return digits ? [{ capsule, digits }] : [];
    });
  const read = await readDigits(
    digit,
    cut.flatMap(({ digits }) => digits.map(({ cell }) => cell)),
  );
  let at = 0;
  const readCut = cut.map(({ capsule: { code, body }, digits }): ChipQuantity => {
    const own = digits.map(({ isCut }) => ({ ...read[at++], isCut }));
    return { code, body, digits: own, by: 'glyphs' };
  });
  return [...readWhole, ...readCut];
}

/** A pale chip at either end of a row is known only by the others' rhythm and its print. */
function withEnds({ setting }: EngineContext, image: PixelImage, { by0, by1, chips }: ChipRow): Chip[] {
  if (!setting('CHIP_STRIP_EXT') || chips.length < 3) return chips;
  const step = upperMedian(gaps(chips.map(([x0]) => x0)));
  const width = upperMedian(chips.map(([x0, x1]) => x1 - x0));
  const slotAt = (start: number): Chip => [start, start + width, 1];
  const isChip = (slot: Chip) =>
    step > 0 && slot[0] >= 0 && slot[1] < image.w && holdsInk(image, slot, by0, by1);
  const ends = [
    slotAt(Math.round(chips[0][0] - step)),
    slotAt(Math.round(chips[chips.length - 1][0] + step)),
  ];
  return [...chips, ...ends.filter(isChip)].sort((a, b) => a[0] - b[0]);
}

function nameCapsule(image: PixelImage, box: PixelBox): Capsule[] {
  const { w, h } = boxSize(box);
  const body = bodyColour(image, box);
  const bead = nearestBead(body);
  return w < 12 || h < 6 || !bead || bead.distance > SAME_BEAD ? [] : [{ code: bead.code, body, box }];
}

/** Besides the ten digits, the places before the last one know "no digit here". */
const WITH_NONE = 11;

async function readWholeChips(
  model: ModelSession,
  image: PixelImage,
  capsules: readonly Capsule[],
): Promise<ChipQuantity[]> {
  if (!capsules.length) return [];
  const crops = capsules.map(({ box, body }) => letterbox(image, box, body));
  const { q0, q1, q2 } = await model.run({ img: pixelByPixel(crops) });
  return capsules.map(({ code, body }, i) => {
    const hundreds = placeOf(q0.data, i);
    const tens = placeOf(q1.data, i);
    const digits = [rankDigits(q2.data, i * 10)];
    if (!tens.isNone || !hundreds.isNone) digits.unshift(tens.digit);
    if (!hundreds.isNone) digits.unshift(hundreds.digit);
    return { code, body, digits, by: 'whole' };
  });
}

function placeOf(scores: Float32Array, chip: number): { digit: PrintedDigit; isNone: boolean } {
  const start = chip * WITH_NONE;
  const digit = rankDigits(scores, start, WITH_NONE);
  return { digit, isNone: scores[start + 10] > scores[start + digit.digit] };
}

/** This model alone takes the pixels as they come, R, G and B side by side, though its tensor is shaped like planes. */
function pixelByPixel(crops: readonly CellPatch[]): FloatTensor {
  const data = new Float32Array(crops.length * 64 * 64 * 3);
  for (const [i, crop] of crops.entries())
    data.set(
      Float32Array.from(crop, (byte) => byte / 255),
      i * crop.length,
    );
  return { data, dims: [crops.length, 3, 64, 64] };
}

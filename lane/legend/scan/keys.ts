/*
 * Merges the items read from a legend into one quantity for each code. Each item's code first
 * passes a colour check in acceptedCode, which may keep it, swap it for the code of the nearest
 * bead or drop the item. Items with a quantity then go into the legend, where the largest wins;
 * those without go through withoutQuantity, which turns them into rejects or discards them. The
 * usual block area is worked out before the loop, because the items without a quantity are judged
 * by it.
 */
import { gateDistance } from '../../colour/gate-distance.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { LegendItem } from './items.ts';
import type { LegendScanOptions } from './state.ts';
import { tightened, untinted } from './watermark.ts';

/** A block with a code but no quantity. */
export interface Unquantified {
  code: string;
  /**
   * The colour as measured, not the one passed through `seen` for the comparison with the bead.
   */
  cc: Rgb;
  bx: [x0: number, y0: number, x1: number, y1: number];
  /** How many of five shifted readings found the code again. */
  agree: number;
  hiMono: boolean;
}

export interface Keys {
  legend: Record<string, number>;
  /** Keys that nothing but junk brought. */
  junk: string[];
  /**
   * A code can stand here more than once, and also in `legend`, since the two are filled
   * independently.
   */
  unquantified: Unquantified[];
  /**
   * Counts codes, not blocks; null when `supportDE` is unset or 0.
   */
  support: { nSup: number; nTot: number; rate: number } | null;
}

const areaOf = (box: PixelBox): number => boxSize(box).w * boxSize(box).h;

/** Makes the legend of what was read: every code with its largest quantity. */
export function collectKeys(
  ctx: EngineContext,
  image: PixelImage,
  items: readonly LegendItem[],
  options: LegendScanOptions,
): Keys {
  const { setting } = ctx;
  const seen = untinted(ctx, options);
  const legend: Record<string, number> = {};
  const clean = new Set<string>();
  const unquantified: Unquantified[] = [];
  const supported = new Map<string, boolean>();
  const whole = items.filter(({ quantity }) => quantity !== null);
  // Stays 0 with fewer than three quantified blocks, which turns off the size and near-white
  // checks in withoutQuantity.
  const usualArea = whole.length >= 3 ? upperMedian(whole.map(({ block }) => areaOf(block))) : 0;
  for (const item of items) {
    const code = acceptedCode(item, seen(item.colour), options);
    if (!code) continue;
    if (item.quantity === null) {
      // The limit is the one that withoutQuantity applies, so a giant that is left as found is
      // rejected there; cutting it down is its one way to be kept.
      const isGiant = options.wm && usualArea > 0 && areaOf(item.block) > setting('LEG_NQ_RHI') * usualArea;
      const others = items.filter((other) => other !== item).map(({ block }) => block);
      const block = isGiant ? standingAlone(ctx, image, item, others, usualArea) : asFound(item);
      // The accepted code replaces the item's own, as the colour may have named another, and the
      // colour goes through `seen` anew because cutting the box down can change it.
      const reject = withoutQuantity(ctx, block, { ...item, code }, seen(block.colour), usualArea);
      if (reject) unquantified.push(reject);
      continue;
    }
    // Readings of 12 and 40 for one code give 40; a quantity of 0 still makes a key.
    legend[code] = Math.max(legend[code] ?? 0, item.quantity);
    if (!item.isJunk) clean.add(code);
    const bead = MARD.get(code);
    const isNear = bead !== undefined && gateDistance(item.colour, bead) <= (options.supportDE ?? 0);
    // The first quantified block of a code settles its support; later ones don't change it.
    if (options.supportDE && !supported.has(code)) supported.set(code, isNear);
  }
  const nSup = [...supported.values()].filter(Boolean).length;
  const rate = supported.size ? nSup / supported.size : 0;
  return {
    legend,
    junk: Object.keys(legend).filter((code) => !clean.has(code)),
    unquantified,
    support: options.supportDE ? { nSup, nTot: supported.size, rate } : null,
  };
}

/** The item's code, unless its block's colour rules that out; then the one that the colour names, if that is wished. */
function acceptedCode(
  { code, confirmed, isPromoted }: LegendItem,
  colour: Rgb,
  { protDE, colorRecover, colorRecoverMargin }: LegendScanOptions,
): string | null {
  // A code that MARD doesn't have gives no bead to compare with, so it passes unchecked.
  const bead = MARD.get(code);
  const isRuledOut =
    protDE && bead && gateDistance(colour, bead) > protDE && confirmed !== code && !isPromoted;
  if (!isRuledOut) return code;
  const nearest = colorRecover ? nearestTwo(MARD, (other) => gateDistance(colour, other)) : null;
  if (!nearest || !colorRecover || nearest.distance > colorRecover) return null;
  // A clear lead over the runner-up is needed: with the fallback margin of 4, distances 3 and 8
  // name the nearest bead, 3 and 6 name none.
  return nearest.second - nearest.distance >= (colorRecoverMargin || 4) ? nearest.code : null;
}

interface MeasuredBlock {
  box: PixelBox;
  colour: Rgb;
  /** The box was cut down to the block, so its colour was measured where the block is. */
  isTightened: boolean;
}

const asFound = ({ block, colour }: LegendItem): MeasuredBlock => ({
  box: block,
  colour,
  isTightened: false,
});

/** A giant block without what a watermark joined to it. */
function standingAlone(
  { setting }: EngineContext,
  image: PixelImage,
  item: LegendItem,
  others: readonly PixelBox[],
  usualArea: number,
): MeasuredBlock {
  const mayBeJoined = setting('LEG_WMFIX') && boxSize(item.block).h >= 60;
  const part = mayBeJoined ? tightened(image, item.block, others, usualArea) : null;
  return part ? { ...part, isTightened: true } : asFound(item);
}

function withoutQuantity(
  { setting }: EngineContext,
  { box, colour, isTightened }: MeasuredBlock,
  { code, isPromoted }: LegendItem,
  seen: Rgb,
  usualArea: number,
): Unquantified | null {
  const bead = MARD.get(code);
  if (!setting('LEG_NULLQTY') || !bead || gateDistance(seen, bead) > setting('LEG_NULLQTY_DE')) return null;
  if (usualArea > 0) {
    const share = areaOf(box) / usualArea;
    if (share < setting('LEG_NQ_RLO') || share > setting('LEG_NQ_RHI')) return null;
    // Near-white is refused unless the box was cut down, since otherwise the colour may be that of
    // the paper around the block.
    if (!isTightened && isNearWhite(colour)) return null;
  }
  const { x0, y0, x1, y1 } = box;
  return { code, cc: colour, bx: [x0, y0, x1, y1], agree: 0, hiMono: isPromoted ?? false };
}

import { gateDistance } from '../../colour/gate-distance.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { COMMON_MARD, MARD, nearestTwo } from '../../colour/mard.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import { pixelsIn } from '../../image/box-pixels.ts';
import type { PixelImage } from '../../image/types.ts';
import { countEach } from '../../math/group.ts';
import { meanColour } from './block-colour.ts';
import type { GridColours } from './grid-colours.ts';
import type { LegendItem } from './items.ts';
import type { Candidate } from './state.ts';

/** What corrections of a legend's codes go by. */
export interface Evidence {
  ctx: EngineContext;
  items: readonly LegendItem[];
  grid: GridColours;
  /** Per item its block's colour as far as it can be trusted. */
  colours: readonly Rgb[];
  /** How many items with a quantity carry a code. */
  claims: Map<string, number>;
  /** Items whose colour proves their code. */
  proven: ReadonlySet<LegendItem>;
}

/** The share of blocks that have their code's colour: how well a legend was read. 0 for one without known codes. */
export function measureTrust(items: readonly LegendItem[]): number {
  const known = items.filter(({ code }) => MARD.has(code));
  const matching = known.filter(({ code, colour }) => colourDistance(colour, MARD.get(code) as Rgb) <= 15);
  return known.length ? matching.length / known.length : 0;
}

/** Print without a block may be printed in the bead's own dark colour. */
export function colourTextSlots(image: PixelImage, items: readonly LegendItem[]): void {
  const { rgb } = image;
  for (const item of items) {
    if (item.block.slot !== 'text') continue;
    const pixels = pixelsIn(image, item.block);
    const dark = pixels.filter((pixel) => rgb[3 * pixel] + rgb[3 * pixel + 1] + rgb[3 * pixel + 2] < 240);
    if (dark.length && dark.length >= 0.35 * pixels.length) {
      item.colour = meanColour(image, dark);
      item.block.colour = item.colour;
    }
  }
}

export function gatherEvidence(
  ctx: EngineContext,
  image: PixelImage,
  items: readonly LegendItem[],
  grid: GridColours,
): Evidence {
  const colours = items.map(({ block, colour }) => brightColour(image, block) ?? colour);
  const claims = countEach(items.map(({ code, quantity }) => (quantity === null ? null : code)));
  const proven = new Set(items.filter(({ code }, i) => provesCode(ctx, code, colours[i])));
  return { ctx, items, grid, colours, claims, proven };
}

/** A pale block's colour without its print; null for blocks that aren't pale. */
function brightColour(image: PixelImage, { pixels, slot }: Candidate): Rgb | null {
  if (!pixels.length || slot === 'text') return null;
  const { rgb } = image;
  const bright = pixels.filter((pixel) => {
    const sum = rgb[3 * pixel] + rgb[3 * pixel + 1] + rgb[3 * pixel + 2];
    return sum > 630 && sum < 760;
  });
  return bright.length && bright.length >= 0.3 * pixels.length ? meanColour(image, bright) : null;
}

function provesCode({ setting }: EngineContext, code: string, colour: Rgb): boolean {
  if (isNearWhite(colour)) return false;
  const nearest = nearestTwo(COMMON_MARD, (bead) => gateDistance(colour, bead));
  if (!nearest) return false;
  const { distance, second } = nearest;
  if (nearest.code === code && distance <= 4 && second - distance >= 6) return true;
  const own = MARD.get(code);
  if (!setting('SCAN_PROT_TIE') || !own) return false;
  const off = gateDistance(colour, own);
  return off <= 4 && off - distance <= 0.5;
}

/** Gives an item another code. */
export function move({ claims }: Evidence, item: LegendItem, code: string): void {
  release(claims, item.code);
  item.movedFrom = item.code;
  item.code = code;
  claims.set(code, 1);
}

export function release(claims: Map<string, number>, code: string): void {
  const count = claims.get(code) ?? 0;
  if (count > 0) claims.set(code, count - 1);
}

export const isClaimed = ({ claims }: Evidence, code: string): boolean => (claims.get(code) ?? 0) > 0;

/** A misread code usually keeps its letter or its number. */
export const sharesHead = (a: string, b: string): boolean =>
  a[0] === b[0] || Number(a.slice(1)) === Number(b.slice(1));

import { countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { nearestTwo } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { LegendState } from '../../legend/legend.ts';
import type { ReadCells } from '../redecode.ts';
import { isMeasured, isWhite } from './anchors.ts';

/** A code takes at most this share of its declared quantity from others. */
const MOST_FED = 0.6;
const CLEARLY_NEARER = 30;
const COLOURFUL = 25;
const DARK = 400;
const SAME_HUE = 30;
/** A code that comes back has at least so many cells, or it was none. */
const FEWEST_RESTORED = 10;

/** The key as it may become; it counts only when all of it makes sense. */
export interface Purified {
  /** Quantities by code in normal form, in the key's order. */
  keys: Map<string, number | null>;
  anchors: Map<string, Rgb>;
  /** Codes of the chart's own key that had got lost, and come back where beads have their colour. */
  restored: Set<string>;
  /** Codes that took over a group of cells under another, misread code. */
  claimed: Set<string>;
}

/** Gives codes with far fewer cells than their key declares those that have their colour. */
export function feedStarving(
  ctx: EngineContext,
  cells: ReadCells,
  legend: LegendState,
  pure: Purified,
): void {
  const { setting } = ctx;
  if (!setting('LEG_STARVE') || !legend.read || (legend.trust ?? 0) < setting('STARVE_SUP')) return;
  for (const [code, quantity] of legend.read) {
    const anchor = pure.anchors.get(code);
    const count = countCells(cells.codes).get(code) ?? 0;
    const isHungry = quantity !== null && count < setting('STARVE_HUNGRY') * quantity;
    if (!isHungry || !anchor || isWhite(anchor) || !pure.keys.has(code) || !isMeasured(legend, code))
      continue;
    const before = new Map(
      fromOthers(ctx, cells, pure, { code, anchor, most: Math.ceil(MOST_FED * quantity) }),
    );
    const room = quantity - (countCells(cells.codes).get(code) ?? 0);
    for (const [i, was] of fromEmpty(ctx, cells, pure, { code, anchor, most: room })) before.set(i, was);
    if (!pure.restored.has(code) || !before.size || before.size >= FEWEST_RESTORED) continue;
    for (const [i, was] of before) cells.codes[i] = was;
  }
}

interface Hungry {
  code: string;
  anchor: Rgb;
  /** Cells it may take. */
  most: number;
}

/** What each fed cell held before. */
type Fed = [cell: number, was: string | null][];

function fromOthers(
  { setting }: EngineContext,
  { codes, colours }: ReadCells,
  pure: Purified,
  hungry: Hungry,
): Fed {
  const { code, anchor, most } = hungry;
  const fed: Fed = [];
  for (const [i, was] of codes.entries()) {
    if (fed.length >= most) break;
    const colour = colours[i];
    const apart = colourDistance(colour, anchor);
    if ((was && codeKey(was) === code) || apart > setting('STARVE_R')) continue;
    const home = was ? pure.anchors.get(codeKey(was)) : undefined;
    if (home && colourDistance(colour, home) < apart + CLEARLY_NEARER) continue;
    const isTold = home && Math.min(hueStrength(home), hueStrength(anchor)) >= COLOURFUL;
    if (setting('STARVE_CHROMA') && isTold && hueDistance(colour, anchor) >= hueDistance(colour, home))
      continue;
    fed.push([i, was]);
    codes[i] = code;
  }
  return fed;
}

/** Dark beads are often taken for shadows: empty cells a little further off may be theirs too. */
function fromEmpty(
  { setting }: EngineContext,
  { codes, colours }: ReadCells,
  pure: Purified,
  hungry: Hungry,
): Fed {
  const { code, anchor, most } = hungry;
  const isDark = anchor[0] + anchor[1] + anchor[2] <= DARK;
  if (!setting('STARVE_EXT') || !isDark || most <= 0) return [];
  const others = [...pure.anchors].filter(([other]) => other !== code && pure.keys.has(other));
  const candidates = codes.flatMap((was, i) => {
    const apart = colourDistance(colours[i], anchor);
    if (was !== null || apart <= setting('STARVE_R') || apart > setting('STARVE_R2')) return [];
    const other = nearestTwo(others, (colour) => colourDistance(colour, colours[i]));
    if (other && other.distance < apart + 3) return [];
    const isOther = hueStrength(anchor) >= COLOURFUL && hueDistance(colours[i], anchor) > SAME_HUE;
    return setting('STARVE_CHROMA') && isOther ? [] : [{ i, apart }];
  });
  return candidates
    .sort((one, other) => one.apart - other.apart)
    .slice(0, most)
    .map(({ i }) => {
      codes[i] = code;
      return [i, null];
    });
}

const hueOf = ([red, green, blue]: Rgb): [number, number] => [green - red, blue - red];
const hueStrength = (colour: Rgb): number => Math.max(...hueOf(colour).map(Math.abs));
function hueDistance(one: Rgb, other: Rgb): number {
  const [first, second] = [hueOf(one), hueOf(other)];
  return Math.hypot(first[0] - second[0], first[1] - second[1]);
}

import { ciede2000, hexToRgb, rgbToLab } from '../../lane/colour/lab.ts';
import type { PaletteEntry } from './types.ts';

/** However light both colours are, a CIEDE2000 difference is at least their step in lightness divided by this. */
const MOST_LIGHTNESS_WEIGHT = 1.75;

type Match = (red: number, green: number, blue: number) => PaletteEntry;

/**
 * The nearest colour of a pool by CIEDE2000; of equally near ones the earliest in the pool.
 * Remembers its answers, so keep one for a run over many cells and let it go afterwards.
 */
export function nearestIn(pool: readonly PaletteEntry[]): Match {
  const byLightness = pool
    .map((entry, position) => ({ entry, position }))
    .sort((a, b) => lightness(a) - lightness(b));
  const known = new Map<number, PaletteEntry>();

  return (red, green, blue) => {
    const key = (red << 16) | (green << 8) | blue;
    const remembered = known.get(key);
    if (remembered) return remembered;

    const wanted = rgbToLab(red, green, blue);
    let best = byLightness[0];
    let distance = Number.POSITIVE_INFINITY;
    const outOfReach = (at: number) =>
      Math.abs(lightness(byLightness[at]) - wanted[0]) > distance * MOST_LIGHTNESS_WEIGHT;
    const consider = (at: number) => {
      const candidate = byLightness[at];
      const difference = ciede2000(wanted, candidate.entry.lab);
      if (difference < distance || (difference === distance && candidate.position < best.position)) {
        best = candidate;
        distance = difference;
      }
    };

    // From the colour's own lightness outwards, so that the reach shrinks early.
    let up = firstAtLeast(byLightness, wanted[0]);
    let down = up - 1;
    while (up < byLightness.length || down >= 0) {
      if (up < byLightness.length) {
        if (outOfReach(up)) up = byLightness.length;
        else consider(up++);
      }
      if (down >= 0) {
        if (outOfReach(down)) down = -1;
        else consider(down--);
      }
    }
    known.set(key, best.entry);
    return best.entry;
  };
}

type Placed = { entry: PaletteEntry; position: number };
const lightness = (placed: Placed): number => placed.entry.lab[0];

function firstAtLeast(sorted: Placed[], wanted: number): number {
  let low = 0;
  let high = sorted.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (lightness(sorted[middle]) < wanted) low = middle + 1;
    else high = middle;
  }
  return low;
}

export function findInPool(
  red: number,
  green: number,
  blue: number,
  pool: readonly PaletteEntry[],
): PaletteEntry {
  return nearestIn(pool)(red, green, blue);
}

/** Perceived brightness of a colour, 0 to 255. */
export function luma(red: number, green: number, blue: number): number {
  return 0.299 * red + 0.587 * green + 0.114 * blue;
}

/** Whether dark marks read better on a colour than light ones. */
export const isBright = (hex: string, from = 150): boolean => luma(...hexToRgb(hex)) > from;

const DARK_INK = '#1f2328';

/** The colour of print that reads on a bead. */
export const inkOn = (hex: string, brightFrom?: number): string =>
  isBright(hex, brightFrom) ? DARK_INK : '#ffffff';

/**
 * A colour text from outside as "#RRGGBB"; null when it is anything else. Styles are made of these texts, and some that
 * browsers take for colours have them call a server.
 */
export function readHex(text: unknown): string | null {
  if (typeof text !== 'string' || !/^#([\da-f]{3}|[\da-f]{6})$/i.test(text)) return null;
  return text.length === 7 ? text : text.replace(/[\da-f]/gi, '$&$&');
}

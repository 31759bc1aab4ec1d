import { colourDistance, hexToRgb, type Lab, labToRgb, rgbToHex } from '../../lane/colour/lab.ts';
import { findInPool } from './colour.ts';
import { BRAND_PALETTES, type Brand } from './palettes.ts';
import type { PaletteEntry } from './types.ts';

/** The brand's colours cut down to `targetSize` that lie as far apart as possible, or filled up with colours between them. */
export function buildActivePalette(brand: Brand, targetSize: number): PaletteEntry[] {
  const all = BRAND_PALETTES[brand] ?? BRAND_PALETTES.mard;
  if (targetSize > all.length) return extendPalette(sortByHue(all), targetSize, all);

  const selection = chooseApart(all, targetSize);
  // Pure white and black carry most pictures: they stay, in the places chosen first.
  ['#FFFFFF', '#000000'].forEach((hex, place) => {
    const pure = all.find((entry) => entry.hex === hex);
    if (pure && !selection.includes(pure)) selection[place] = pure;
  });
  return sortByHue(selection);
}

/** Farthest-point selection in Lab, starting from the pool's first colour. */
function chooseApart(pool: readonly PaletteEntry[], count: number): PaletteEntry[] {
  if (count >= pool.length) return [...pool];
  const selection = [pool[0]];
  const nearestChosen = pool.map(() => Number.POSITIVE_INFINITY);
  while (selection.length < count) {
    const newest = selection[selection.length - 1].lab;
    let farthest = 0;
    pool.forEach((entry, position) => {
      nearestChosen[position] = Math.min(nearestChosen[position], colourDistance(entry.lab, newest));
      if (nearestChosen[position] > nearestChosen[farthest]) farthest = position;
    });
    selection.push(pool[farthest]);
  }
  return selection;
}

function sortByHue(colours: readonly PaletteEntry[]): PaletteEntry[] {
  const hue = ({ hex }: PaletteEntry): number => {
    const [red, green, blue] = hexToRgb(hex);
    return Math.atan2(Math.sqrt(3) * (green - blue), 2 * red - green - blue);
  };
  return [...colours].sort((a, b) => hue(a) - hue(b));
}

/** Adds the colours half-way between neighbours, named after the brand's nearest bead and a "*", until there are enough. */
function extendPalette(
  colours: PaletteEntry[],
  size: number,
  brand: readonly PaletteEntry[],
): PaletteEntry[] {
  const known = new Set(colours.map((entry) => entry.hex));
  let list = colours;
  for (let pass = 0; pass < 4 && list.length < size; pass++) {
    let missing = size - list.length;
    list = list.flatMap((entry, position) => {
      const next = list[position + 1];
      if (!next || missing === 0) return [entry];
      const middle = entry.lab.map((value, axis) => (value + next.lab[axis]) / 2) as unknown as Lab;
      const [red, green, blue] = labToRgb(middle);
      const hex = rgbToHex(red, green, blue);
      if (known.has(hex)) return [entry];
      known.add(hex);
      missing--;
      return [entry, { name: `${findInPool(red, green, blue, brand).name}*`, hex, lab: middle }];
    });
  }
  return list;
}

import { ciede2000, hexToRgb, type Lab, rgbToLab } from '../../lane/colour/lab.ts';
import { markCell } from './edit.ts';
import type { Bead, ColorEntry, ColorMap, PixelData } from './types.ts';

const labOf = ({ lab, hex }: ColorEntry): Lab => lab ?? rgbToLab(...hexToRgb(hex));

/** The colour nearest to `from`; of equally near ones the first that entered the pattern. */
export function nearestOther(colorMap: ColorMap, from: ColorEntry): ColorEntry | null {
  const lab = labOf(from);
  let nearest: ColorEntry | null = null;
  let distance = Number.POSITIVE_INFINITY;
  for (const candidate of colorMap.values()) {
    if (candidate === from) continue;
    const difference = ciede2000(lab, labOf(candidate));
    if (difference < distance) [nearest, distance] = [candidate, difference];
  }
  return nearest;
}

/**
 * Gives every bead of one colour another colour, which may be new to the pattern, or another bead of the same colour.
 */
export function recolour(pattern: PixelData, fromHex: string, to: Bead): void {
  const isSameColour = to.hex === fromHex;
  const target = (!isSameColour && pattern.colorMap.get(to.hex)) || { ...to, count: 0 };
  pattern.colorMap.set(to.hex, target);
  pattern.pixelColors.forEach((row, gy) => {
    row.forEach((bead, gx) => {
      if (bead?.hex !== fromHex) return;
      row[gx] = target;
      target.count++;
      markCell(pattern, gx, gy);
    });
  });
  if (!isSameColour) pattern.colorMap.delete(fromHex);
}

/** The colours with fewer beads than `threshold`, rarest first. */
export function rareColours(colorMap: ColorMap, threshold: number): ColorEntry[] {
  return [...colorMap.values()]
    .filter(({ count }) => count < threshold)
    .sort((one, other) => one.count - other.count);
}

import { ciede2000, hexToRgb, type Lab, rgbToLab } from '../../lane/colour/lab.ts';
import type { Cell, PixelData } from './types.ts';

/** A sky or a wall becomes beads of several colours, which differ by less than this from each other. */
const ALIKE = 12;

/** The beads around a cell that hang together and look much like its own. */
export function areaAround({ pixelColors, colorMap }: PixelData, [x, y]: Cell): Cell[] {
  const own = pixelColors[y][x];
  if (!own) return [];
  const labOf = (hex: string): Lab => rgbToLab(...hexToRgb(hex));
  const isAlike = (hex: string) => ciede2000(labOf(hex), labOf(own.hex)) < ALIKE;
  const alike = new Set([...colorMap.keys()].filter(isAlike));

  const area: Cell[] = [];
  const seen = new Set<string>();
  const waiting: Cell[] = [[x, y]];
  for (let cell = waiting.pop(); cell; cell = waiting.pop()) {
    const [gx, gy] = cell;
    if (seen.has(`${gx},${gy}`) || !alike.has(pixelColors[gy]?.[gx]?.hex ?? '')) continue;
    seen.add(`${gx},${gy}`);
    area.push(cell);
    waiting.push([gx - 1, gy], [gx + 1, gy], [gx, gy - 1], [gx, gy + 1]);
  }
  return area;
}

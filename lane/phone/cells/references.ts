import { normCode } from '../../colour/codes.ts';
import { colourDistance, type Lab, type Rgb, rgbToLab } from '../../colour/lab.ts';
import type { PixelImage } from '../../image/types.ts';
import type { Key } from '../key.ts';
import { inPicture } from '../legend/audit-window.ts';
import { swatchAbove, swatchAround } from '../legend/swatches.ts';
import type { LegendAudit } from '../legend/types.ts';

/** Two codes this near to each other can't be told apart by colour. */
const SAME = 3;
const ALIKE = 8;

/** The colours that cells are compared with, by code; null where the legend shows too few of them. */
export function referencesOf(
  image: PixelImage,
  { declared, colours }: Pick<Key, 'declared' | 'colours'>,
  legend: LegendAudit | null,
): Map<string, Lab> | null {
  const found = new Map<string, Lab>();
  const isTaken = (lab: Lab) => [...found.values()].some((other) => colourDistance(lab, other) < SAME);
  const inOrder = [...colours.keys()].sort();
  for (const code of [
    ...inOrder.filter((code) => declared.has(code)),
    ...inOrder.filter((code) => !declared.has(code)),
  ]) {
    const lab = rgbToLab(...(colours.get(code) as Rgb));
    if (!isTaken(lab)) found.set(code, lab);
  }
  for (const code of declared.keys()) {
    const colour = found.has(code) ? null : colourInLegend(image, legend, code);
    if (colour) found.set(code, rgbToLab(...colour));
  }
  const labs = [...found.values()];
  const areAlike = labs.every((one) => labs.every((other) => colourDistance(one, other) < ALIKE));
  return found.size < Math.max(4, 0.6 * declared.size) || areAlike ? null : found;
}

function colourInLegend(image: PixelImage, legend: LegendAudit | null, code: string): Rgb | null {
  const pair = Object.entries(legend?.pairs ?? {}).find(([name]) => normCode(name) === code)?.[1];
  if (!pair) return null;
  const box = pair.cbox ?? pair.box;
  const measured = pair.swM ?? pair.sw ?? pair.swA;
  if (measured || !box || !legend?.corner) return measured ?? null;
  const place = inPicture(legend.corner, box);
  return swatchAround(image, place) ?? swatchAbove(image, place);
}

import { nearestOther, rareColours, recolour } from '../pattern/merge.ts';
import type { PixelData } from '../pattern/types.ts';
import { edit } from './edit.ts';
import { editor } from './state.ts';

/** Gives a colour's beads the nearest other colour of the pattern. The last colour stays. */
export function mergeColour(fromHex: string): void {
  edit(intoNearest(fromHex));
}

/** Merges every colour with fewer beads than `threshold`, each as an undo step of its own. */
export function mergeAllBelowThreshold(threshold: number): void {
  const { colorMap } = editor.currentPixelData ?? {};
  if (colorMap) edit(...rareColours(colorMap, threshold).map(({ hex }) => intoNearest(hex)));
}

const intoNearest = (fromHex: string) => (pattern: PixelData) => {
  const from = pattern.colorMap.get(fromHex);
  const target = from && nearestOther(pattern.colorMap, from);
  if (target) recolour(pattern, fromHex, target);
};

/** Gives a colour's beads another colour of the pattern or of the palette in use. */
export function replaceColour(fromHex: string, toHex: string): void {
  const { colorMap } = editor.currentPixelData ?? {};
  const to = colorMap?.get(toHex) ?? editor.activePalette.find(({ hex }) => hex === toHex);
  if (to && fromHex !== toHex && colorMap?.has(fromHex)) edit((pattern) => recolour(pattern, fromHex, to));
}

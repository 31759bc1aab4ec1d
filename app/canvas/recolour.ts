import { nearestOther, rareColours, recolour } from '../pattern/merge.ts';
import type { PixelData } from '../pattern/types.ts';
import { showRecolouring } from './canvas.ts';
import { editor } from './state.ts';
import { saveSnapshot } from './undo.ts';

/** Gives a colour's beads the nearest other colour of the pattern. The last colour stays. */
export function mergeColors(fromHex: string): void {
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  mergeIntoNearest(pattern, fromHex);
  showRecolouring();
}

/** Merges every colour with fewer beads than `threshold`, each as an undo step of its own. */
export function mergeAllBelowThreshold(threshold: number): void {
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  for (const { hex } of rareColours(pattern.colorMap, threshold)) mergeIntoNearest(pattern, hex);
  showRecolouring();
}

function mergeIntoNearest(pattern: PixelData, fromHex: string): void {
  saveSnapshot();
  const from = pattern.colorMap.get(fromHex);
  const target = from && nearestOther(pattern.colorMap, from);
  if (target) recolour(pattern, fromHex, target);
}

/** Gives a colour's beads another colour of the pattern or of the palette in use. */
export function replaceColors(fromHex: string, toHex: string): void {
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  saveSnapshot();
  const to = pattern.colorMap.get(toHex) ?? editor.activePalette.find(({ hex }) => hex === toHex);
  if (!to || fromHex === toHex || !pattern.colorMap.has(fromHex)) return;
  recolour(pattern, fromHex, to);
  showRecolouring();
}

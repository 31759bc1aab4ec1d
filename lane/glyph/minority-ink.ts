import { type InkMask, otsuLevel } from './ink.ts';

export interface LevelSides {
  /** Brightness up to this belongs to the dark side. */
  threshold: number;
  /** Print is lighter than its ground. */
  isLight: boolean;
  /** The print's share of the pixels. */
  share: number;
}

/** Parts brightness levels of 0 to 255 in two sides; print is the one with fewer pixels. */
export function partLevels(levels: ArrayLike<number>): LevelSides {
  const counts = new Uint32Array(256);
  for (let i = 0; i < levels.length; i++) counts[Math.floor(levels[i])]++;
  const threshold = otsuLevel(counts);
  let bright = 0;
  for (let i = 0; i < levels.length; i++) if (levels[i] > threshold) bright++;
  const share = bright / levels.length;
  return share < 0.5 ? { threshold, isLight: true, share } : { threshold, isLight: false, share: 1 - share };
}

/** A window's print, light on dark or dark on light, from its brightness levels row by row. */
export function minorityInk(levels: ArrayLike<number>, w: number): InkMask & LevelSides {
  const sides = partLevels(levels);
  const { threshold, isLight } = sides;
  const ink = new Uint8Array(levels.length);
  for (let i = 0; i < ink.length; i++) ink[i] = Number(levels[i] > threshold === isLight);
  return { ink, w, h: levels.length / w, ...sides };
}

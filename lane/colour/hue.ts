import { PALETTES } from '../palettes.ts';
import { normCode } from './codes.ts';
import { hexToRgb, type Rgb } from './lab.ts';

/** Greyer colours have no hue to speak of. */
const MIN_SPREAD = 24;

/** The hue in degrees; null for a colour near grey. */
export function hueDegrees([red, green, blue]: Rgb): number | null {
  const brightest = Math.max(red, green, blue);
  const spread = brightest - Math.min(red, green, blue);
  if (spread < MIN_SPREAD) return null;
  let sixth: number;
  if (brightest === red) sixth = (green - blue) / spread;
  else if (brightest === green) sixth = (blue - red) / spread + 2;
  else sixth = (red - green) / spread + 4;
  return (60 * sixth + 360) % 360;
}

const PALETTE_HUES = new Map(
  PALETTES.mard.flatMap(({ name, hex }) => {
    const code = normCode(name);
    const hue = hueDegrees(hexToRgb(hex));
    return code && hue !== null ? [[code, hue] as const] : [];
  }),
);

/** The hue of a bead colour by its code in normal form. */
export const hueDegreesOf = (code: string): number | null => PALETTE_HUES.get(code) ?? null;

/** How far a colour's hue lies from a code's, 0 to 180 degrees; null when either is near grey and can't be judged. */
export function hueApart(anchor: Rgb, codeName: string): number | null {
  const first = hueDegrees(anchor);
  const second = hueDegreesOf(codeName);
  if (first === null || second === null) return null;
  const distance = Math.abs(first - second);
  return distance > 180 ? 360 - distance : distance;
}

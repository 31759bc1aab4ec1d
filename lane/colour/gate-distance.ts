import { colourDistance, type Lab, labFromXyz, linear, type Rgb } from './lab.ts';

/**
 * Lab for colour gates. Its matrix is rounded to four places and must stay so: the gates' thresholds were set on it.
 * CIEDE2000 comparisons take `rgbToLab`, and neither conversion may stand in for the other.
 */
export function gateLab(red: number, green: number, blue: number): Lab {
  const r = linear(red);
  const g = linear(green);
  const b = linear(blue);
  return labFromXyz(
    (0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047,
    0.2126 * r + 0.7152 * g + 0.0722 * b,
    (0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883,
  );
}

/** How far two colours lie apart for a colour gate. */
export const gateDistance = (first: Rgb, second: Rgb): number =>
  colourDistance(gateLab(...first), gateLab(...second));

export type Rgb = readonly [red: number, green: number, blue: number];
export type Lab = readonly [lightness: number, a: number, b: number];

/** The straight way between two colours of one space; differences that people see take `ciede2000`. */
export function colourDistance(first: Rgb | Lab, second: Rgb | Lab): number {
  const [x, y, z] = [first[0] - second[0], first[1] - second[1], first[2] - second[2]];
  // The function for this takes ten times as long.
  return Math.sqrt(x * x + y * y + z * z);
}

/** "#RRGGBB" as channels 0 to 255; the text is taken to be well-formed. */
export function hexToRgb(hex: string): Rgb {
  const value = Number.parseInt(hex.slice(1, 7), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

export function rgbToHex(red: number, green: number, blue: number): string {
  return `#${((red << 16) | (green << 8) | blue).toString(16).padStart(6, '0').toUpperCase()}`;
}

export const linear = (channel: number): number => {
  const share = channel / 255;
  return share > 0.04045 ? ((share + 0.055) / 1.055) ** 2.4 : share / 12.92;
};
// Rounded constants, not the exact fractions of the current CIE definition: stored thresholds rest on them.
const labCurve = (t: number): number => (t > 0.008856 ? t ** (1 / 3) : 7.787 * t + 16 / 116);

/** Lab from X, Y and Z, each over its white point. */
export function labFromXyz(x: number, y: number, z: number): Lab {
  const [fx, fy, fz] = [labCurve(x), labCurve(y), labCurve(z)];
  return [116 * fy - 16, 500 * (fx - fy), 200 * (fy - fz)];
}

/** sRGB channels 0 to 255 as CIE Lab (D65). Every CIEDE2000 comparison uses this conversion. */
export function rgbToLab(red: number, green: number, blue: number): Lab {
  const r = linear(red);
  const g = linear(green);
  const b = linear(blue);
  return labFromXyz(
    (0.4124564 * r + 0.3575761 * g + 0.1804375 * b) / 0.95047,
    0.2126729 * r + 0.7151522 * g + 0.072175 * b,
    (0.0193339 * r + 0.119192 * g + 0.9503041 * b) / 1.08883,
  );
}

const sRgbChannel = (light: number): number => {
  const share = light > 0.0031308 ? 1.055 * light ** (1 / 2.4) - 0.055 : 12.92 * light;
  return Math.min(255, Math.max(0, Math.round(share * 255)));
};
const fromLabCurve = (f: number): number => (f ** 3 > 0.008856 ? f ** 3 : (f - 16 / 116) / 7.787);

/** The nearest whole sRGB channels; colours outside sRGB are clamped to it. */
export function labToRgb([lightness, a, b]: Lab): Rgb {
  const middle = (lightness + 16) / 116;
  const x = 0.95047 * fromLabCurve(middle + a / 500);
  const y = fromLabCurve(middle);
  const z = 1.08883 * fromLabCurve(middle - b / 200);
  return [
    sRgbChannel(3.2404542 * x - 1.5371385 * y - 0.4985314 * z),
    sRgbChannel(-0.969266 * x + 1.8760108 * y + 0.041556 * z),
    sRgbChannel(0.0556434 * x - 0.2040259 * y + 1.0572252 * z),
  ];
}

const DEGREE = Math.PI / 180;
const POW25_7 = 25 ** 7;
/** Much quicker than the power operator, and the most frequent sum of all. */
const toThe7th = (x: number): number => x * x * x * (x * x * x) * x;
const length = (x: number, y: number): number => Math.sqrt(x * x + y * y);
const hueAngle = (b: number, a: number): number => {
  const angle = Math.atan2(b, a) / DEGREE;
  return angle < 0 ? angle + 360 : angle;
};

/** The CIEDE2000 colour difference (ISO/CIE 11664-6) with all weights 1. */
export function ciede2000(first: Lab, second: Lab): number {
  const [l1, a1, b1] = first;
  const [l2, a2, b2] = second;
  const meanChromaRaw7 = toThe7th((length(a1, b1) + length(a2, b2)) / 2);
  const stretch = 1.5 - 0.5 * Math.sqrt(meanChromaRaw7 / (meanChromaRaw7 + POW25_7));
  const c1 = length(a1 * stretch, b1);
  const c2 = length(a2 * stretch, b2);
  const h1 = hueAngle(b1, a1 * stretch);
  const h2 = hueAngle(b2, a2 * stretch);

  let hueStep = 0;
  let meanHue = h1 + h2;
  if (c1 * c2 !== 0) {
    hueStep = h2 - h1;
    if (Math.abs(hueStep) <= 180) meanHue /= 2;
    else {
      meanHue = (meanHue + (meanHue < 360 ? 360 : -360)) / 2;
      hueStep += hueStep > 180 ? -360 : 360;
    }
  }
  const hueDifference = 2 * Math.sqrt(c1 * c2) * Math.sin((hueStep / 2) * DEGREE);

  const fromMiddle = ((l1 + l2) / 2 - 50) ** 2;
  const meanChroma = (c1 + c2) / 2;
  const hueWeight =
    1 -
    0.17 * Math.cos((meanHue - 30) * DEGREE) +
    0.24 * Math.cos(2 * meanHue * DEGREE) +
    0.32 * Math.cos((3 * meanHue + 6) * DEGREE) -
    0.2 * Math.cos((4 * meanHue - 63) * DEGREE);
  const lightness = (l2 - l1) / (1 + (0.015 * fromMiddle) / Math.sqrt(20 + fromMiddle));
  const chroma = (c2 - c1) / (1 + 0.045 * meanChroma);
  const hue = hueDifference / (1 + 0.015 * meanChroma * hueWeight);
  const meanChroma7 = toThe7th(meanChroma);
  const rotation =
    -2 *
    Math.sqrt(meanChroma7 / (meanChroma7 + POW25_7)) *
    Math.sin(60 * Math.exp(-(((meanHue - 275) / 25) ** 2)) * DEGREE);
  return Math.sqrt(lightness ** 2 + chroma ** 2 + hue ** 2 + rotation * chroma * hue);
}

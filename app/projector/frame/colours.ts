import { hexToRgb, type Rgb } from '../../../lane/colour/lab.ts';

/** Channels of "#RGB" or "#RRGGBB"; black for any other text. */
function hex2rgb(hex: string): Rgb {
  const short = /^#([\da-f])([\da-f])([\da-f])$/i.exec(hex);
  if (short)
    return hexToRgb(
      `#${short
        .slice(1)
        .map((digit) => digit + digit)
        .join('')}`,
    );
  return /^#[\da-f]{6}$/i.test(hex) ? hexToRgb(hex) : [0, 0, 0];
}

export function scaleColor(hex: string, factor: number): string {
  return `rgb(${hex2rgb(hex).map((channel) => Math.round(channel * factor))})`;
}

/** The colour, that share of the way towards white. */
export function brighten(hex: string, share: number): string {
  return `rgb(${hex2rgb(hex).map((channel) => Math.round(channel + (255 - channel) * share))})`;
}

import { hexToRgb, type Rgb } from '../../../lane/colour/lab.ts';

/** Channels of "#RGB" or "#RRGGBB"; black for any other text. */
function hex2rgb(hex: string): Rgb {
  const long = hex.replace(/^#(.)(.)(.)$/, '#$1$1$2$2$3$3');
  return /^#[\da-f]{6}$/i.test(long) ? hexToRgb(long) : [0, 0, 0];
}

export function scaleColour(hex: string, factor: number): string {
  return `rgb(${hex2rgb(hex).map((channel) => Math.round(channel * factor))})`;
}

/** The colour, that share of the way towards white. */
export function brighten(hex: string, share: number): string {
  return `rgb(${hex2rgb(hex).map((channel) => Math.round(channel + (255 - channel) * share))})`;
}

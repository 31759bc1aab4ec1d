import { normCode } from '../../lane/colour/codes.ts';
import { hexToRgb, type Rgb } from '../../lane/colour/lab.ts';
import { luma601 } from '../../lane/image/luma.ts';
import { PALETTES } from '../../lane/palettes.ts';

export interface Bead {
  /** Normal form: "H2". */
  code: string;
  colour: Rgb;
}

export const WHITE: Rgb = [255, 255, 255];
export const BLACK: Rgb = [0, 0, 0];

export const grey = (level: number): Rgb => [level, level, level];
export const css = (colour: Rgb, opacity = 1): string =>
  `rgba(${colour.map(Math.round).join(', ')}, ${opacity})`;
export const lumaOf = ([red, green, blue]: Rgb): number => luma601(red, green, blue);

export const mix = (from: Rgb, to: Rgb, share: number): Rgb =>
  [0, 1, 2].map((i) => from[i] + (to[i] - from[i]) * share) as unknown as Rgb;

/** The beads that charts are printed with, all but those whose code isn't a letter and a number. */
export const BEADS: readonly Bead[] = PALETTES.mard
  .filter(({ name }) => normCode(name))
  .map(({ name, hex }) => ({ code: name, colour: hexToRgb(hex) }));

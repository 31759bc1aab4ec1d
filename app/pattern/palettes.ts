import { hexToRgb, rgbToLab } from '../../lane/colour/lab.ts';
import { BEAD_COLOURS, type BeadColour, type Brand } from '../../lane/palettes.ts';
import type { PaletteEntry } from './types.ts';

export type { Brand };

const withLab = ({ name, hex }: BeadColour): PaletteEntry => ({
  name,
  hex,
  lab: rgbToLab(...hexToRgb(hex)),
});

export const BRAND_PALETTES: Record<Brand, PaletteEntry[]> = {
  perler: BEAD_COLOURS.perler.map(withLab),
  hama: BEAD_COLOURS.hama.map(withLab),
  artkal: BEAD_COLOURS.artkal.map(withLab),
  mard: BEAD_COLOURS.mard.map(withLab),
};

/** The brand that has most of these colours. */
export function brandOf(colours: Iterable<string>): Brand {
  const wanted = new Set(colours);
  const known = (brand: Brand) => BRAND_PALETTES[brand].filter(({ hex }) => wanted.has(hex)).length;
  return BRANDS.reduce((best, brand) => (known(brand) > known(best) ? brand : best));
}

/** Charts are printed in the first one's codes. */
const BRANDS = ['mard', 'perler', 'hama', 'artkal'] as const;

/** The default palette, and the list of codes that printed charts use. */
export const MARD_PALETTE = BRAND_PALETTES.mard;

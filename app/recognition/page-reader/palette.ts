import { colourDistance, hexToRgb, type Rgb } from '../../../lane/colour/lab.ts';
import { luma601 } from '../../../lane/image/luma.ts';
import { BEAD_COLOURS } from '../../../lane/palettes.ts';

export interface ChartBead {
  name: string;
  rgb: Rgb;
  luma: number;
}

/** Charts are printed in these codes, whatever palette the user has chosen for photos. */
export const CHART_BEADS: ChartBead[] = BEAD_COLOURS.mard.map(({ name, hex }) => {
  const rgb = hexToRgb(hex);
  return { name, rgb, luma: luma601(...rgb) };
});

const byName = new Map(CHART_BEADS.map((bead) => [bead.name, bead]));
export const chartBead = (name: string | null | undefined): ChartBead | undefined =>
  name ? byName.get(name) : undefined;

/** The nearest of some things by colour; of equally near ones the first. */
export function nearest<Thing>(things: Iterable<Thing>, colourOf: (thing: Thing) => Rgb, colour: Rgb) {
  let best: { thing: Thing; distance: number } | null = null;
  for (const thing of things) {
    const distance = colourDistance(colourOf(thing), colour);
    if (!best || distance < best.distance) best = { thing, distance };
  }
  return best;
}

import beadColours from './bead-colours.json' with { type: 'json' };

export type Brand = keyof typeof beadColours;
export type BeadColour = { readonly name: string; readonly hex: string };

const inTableOrder = (table: Record<string, string>): BeadColour[] =>
  Object.entries(table).map(([name, hex]) => ({ name, hex }));

/** Every brand's beads in the brand's own order, as the screens show them. */
export const BEAD_COLOURS: Record<Brand, BeadColour[]> = {
  perler: inTableOrder(beadColours.perler),
  hama: inTableOrder(beadColours.hama),
  artkal: inTableOrder(beadColours.artkal),
  mard: inTableOrder(beadColours.mard),
};

/** The same beads for the recognition engine: charts print C6 in ZG6's blue, not in the blue of the bead. */
export const PALETTES: Record<Brand, BeadColour[]> = {
  ...BEAD_COLOURS,
  mard: BEAD_COLOURS.mard.map((bead) => (bead.name === 'C6' ? { name: 'C6', hex: '#94BFE2' } : bead)),
};

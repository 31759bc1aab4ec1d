import { bucketsOf } from '../../cells/buckets.ts';
import type { CellCodes } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { LegendState } from '../../legend/legend.ts';
import { upperMedian } from '../../math/numeric.ts';
import { recount } from '../recount.ts';

const WHITE = 235;
export const isWhite = (colour: Rgb): boolean => Math.min(...colour) >= WHITE;

/** The colour by which the cells of a key's code are known. */
export interface Anchor {
  colour: Rgb;
  /** The bead's own, not one measured on the chart. */
  isBead: boolean;
}

/** Fewer colours than this say nothing about which one a cell has. */
export const FEWEST_ANCHORS = 4;

const MEASURED = ['legend', 'strip-embed'];
export const isMeasured = ({ origins }: LegendState, code: string): boolean =>
  MEASURED.includes(origins?.get(code) ?? '');

/** Colours that were measured on the key count before those of the beads, for codes that the key itself had. */
export function anchorsOf(legend: LegendState): Map<string, Anchor> {
  const anchors = new Map<string, Anchor>();
  for (const key of Object.keys(legend.declared ?? {})) {
    const code = codeKey(key);
    const block = legend.blockOf?.[code];
    const bead = MARD.get(code);
    const colour = (isMeasured(legend, code) && block) || bead || block;
    if (colour && !anchors.has(code))
      anchors.set(code, { colour, isBead: colour === bead && colour !== block });
  }
  return anchors;
}

const NEAR = 30;
const ENOUGH = 30;

const middle = (colours: readonly Rgb[]): Rgb => [
  upperMedian(colours.map(([red]) => red)),
  upperMedian(colours.map(([, green]) => green)),
  upperMedian(colours.map(([, , blue]) => blue)),
];

/** The colour in the middle of some cells'; null when they are too few to tell. */
export const commonColour = (colours: readonly Rgb[], enough = ENOUGH): Rgb | null =>
  colours.length < enough ? null : middle(colours);

/** Moves the beads' own colours by what lamplight, a screen or a printer did to all of the chart. */
export function followCast(anchors: Map<string, Anchor>, codes: CellCodes, colours: readonly Rgb[]): void {
  const casts = codes.flatMap((code, i): Rgb[] => {
    const anchor = code && anchors.get(codeKey(code))?.colour;
    if (!anchor || colourDistance(anchor, colours[i]) >= NEAR) return [];
    return [[anchor[0] - colours[i][0], anchor[1] - colours[i][1], anchor[2] - colours[i][2]]];
  });
  const cast = commonColour(casts);
  if (!cast) return;
  for (const anchor of anchors.values()) {
    const [red, green, blue] = anchor.colour;
    if (anchor.isBead) anchor.colour = [red - cast[0], green - cast[1], blue - cast[2]];
  }
}

/** Takes the colours that codes really have on this chart, where they have cells enough: light falls unevenly. */
export function followCells(anchors: Map<string, Anchor>, codes: CellCodes, colours: readonly Rgb[]): void {
  for (const { code, cells, colour } of bucketsOf(codes, colours).values()) {
    const anchor = anchors.get(code);
    if (anchor && cells.length >= ENOUGH) anchor.colour = colour;
  }
}

/** Brings the key's quantities up to the grid's counts, but for those that were printed. */
export function recountUnprinted({ declared, printed, trusted }: LegendState, codes: CellCodes): void {
  if (declared) recount(declared, codes, (code) => !printed.has(code) && !trusted.has(code));
}

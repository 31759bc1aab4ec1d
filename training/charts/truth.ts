import type { GridGeometry, PixelImage } from '../../lane/image/types.ts';
import type { Rgb } from './colours.ts';

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface LegendEntry {
  /** Normal form, as in `codes`. */
  code: string;
  count: number;
  colour: Rgb;
  /** The coloured field with the code, in pixels of the picture. */
  box: Box;
}

/** What a chart really shows; every place is in pixels of its picture. */
export interface ChartTruth {
  /** The centres of the outer grid lines, counted from pixel edges: the first pixel reaches from 0 to 1. */
  lattice: GridGeometry;
  /** Row by row the bead of each cell in normal form ("H2"), null where there is none. */
  codes: (string | null)[];
  /** Numbers below 10 are printed with two digits ("H02"). */
  padded: boolean;
  /** Whether codes are printed in the cells at all. */
  printed: boolean;
  /** Height of the capital letters in the cells. */
  letterHeight: number;
  legend: LegendEntry[];
  rulers: { left: boolean; right: boolean; top: boolean; bottom: boolean };
  /** The title's text and the bead total in it, if it names one. */
  title: { text: string; total: number | null } | null;
  /** What kind of chart it is, for figures by kind: "no-lines", "photo", "legend-capsules" … */
  tags: string[];
}

export interface Chart {
  picture: PixelImage;
  truth: ChartTruth;
}

import type { Rgb } from '../../lane/colour/lab.ts';
import type { GridGeometry } from '../../lane/geometry/lattice.ts';
import type { PixelImage } from '../../lane/image/types.ts';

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
  /** Whether the count stands beside the code. */
  counted: boolean;
  colour: Rgb;
  /** The coloured field with the code, in pixels of the picture. */
  box: Box;
  /** Where each character of the code begins, and where the last one ends. */
  glyphs: number[];
}

/** Lengths are shares of a cell, so that they outlast a change of size. */
export interface Print {
  letterHeight: number;
  digitWidth: number;
  blur: number;
  /** Pixels that a cell had when the picture was at its smallest. */
  smallestPitch: number;
  /** The camera's noise, and how much light of 1 it got. */
  noise: number;
  light: number;
  /** How much brighter or darker than its bead each code is printed, 0 to 255. */
  contrast: ReadonlyMap<string, number>;
}

/** From 1 on a person can read a code as printed; below 0.8 it's guesswork. */
export function legibility(print: Print, code: string): number {
  const { letterHeight, digitWidth, blur, smallestPitch, noise, light, contrast } = print;
  const large = Math.min((letterHeight * smallestPitch) / 6.2, (digitWidth * smallestPitch) / 3.6);
  const sharp = (0.145 * letterHeight) / Math.max(blur, 0.001);
  const clear = ((contrast.get(code) ?? 0) * light) / (28 + 3.5 * noise);
  return Math.min(large, sharp, clear);
}

/** What a chart really shows; every place is in pixels of its picture. */
export interface ChartTruth {
  /** The centres of the outer grid lines, counted from pixel edges: the first pixel reaches from 0 to 1. */
  lattice: GridGeometry;
  /** Row by row the bead of each cell in normal form ("H2"), null where there is none. */
  codes: (string | null)[];
  /** Numbers below 10 are printed with two digits ("H02"). */
  padded: boolean;
  /** How the codes in the cells were printed and what became of them; null on charts without codes. */
  print: Print | null;
  legend: LegendEntry[];
  /** Which sides carry cell numbers, and in every how many cells one stands; 0 where they don't simply count up. */
  rulers: { left: boolean; right: boolean; top: boolean; bottom: boolean; every: number };
  /** The title's text and the bead total in it, if it names one. */
  title: { text: string; total: number | null } | null;
  /** What kind of chart it is, for figures by kind: "no-lines", "photo", "legend-capsules" … */
  tags: string[];
}

export interface Chart {
  picture: PixelImage;
  truth: ChartTruth;
}

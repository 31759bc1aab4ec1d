import type { Rgb } from '../colour/lab.ts';

/** The chart's key in the form that all later stages use. Codes are in normal form, in the legend's order. */
export interface Key {
  codes: Set<string>;
  /** Quantities that were printed and read, or follow from the title. */
  declared: Map<string, number>;
  sum: number;
  /** Reference colours: measured, else the palette's. */
  colours: Map<string, Rgb>;
  /** Codes without a legible quantity; a code that stands twice in the legend can stand twice here. */
  unverified: string[];
  /** The quantities add up to more beads than the title names. */
  isSuspect: boolean;
}

export const emptyKey = (): Key => ({
  codes: new Set(),
  declared: new Map(),
  sum: 0,
  colours: new Map(),
  unverified: [],
  isSuspect: false,
});

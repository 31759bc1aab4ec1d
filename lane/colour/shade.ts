import type { Rgb } from './lab.ts';

/** How far a colour is from grey. */
export const chromaOf = (colour: Rgb): number => Math.max(...colour) - Math.min(...colour);

/** Whether a colour is too near to paper's to tell anything. */
export const isNearWhite = (colour: Rgb, level = 235): boolean => colour.every((channel) => channel > level);

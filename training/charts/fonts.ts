import { fileURLToPath } from 'node:url';
import { GlobalFonts } from '@napi-rs/canvas';

/** One weight of a font family, as the canvas names it. */
export interface Face {
  family: string;
  weight: number;
}

/** Titles and watermarks are Chinese; a face without those characters falls back to one of these. */
const CHINESE = '"Noto Sans CJK SC", "WenQuanYi Micro Hei", sans-serif';

export const cssFont = ({ family, weight }: Face, size: number): string =>
  `${weight} ${size}px "${family}", ${CHINESE}`;

/** Never trained on, so that what is measured with them holds for the fonts of charts nobody has seen yet. */
const HELD_OUT = /manrope|comic|free ?sans/i;

const file = (path: string): string => fileURLToPath(import.meta.resolve(`@fontsource/${path}`));

/** Registers a font file under a name of its own, since files often disagree about family and weight. */
export function registerFace(path: string, family: string, weight: number): Face {
  const name = `${family} ${weight}`;
  if (!GlobalFonts.has(name)) GlobalFonts.registerFromPath(path, name);
  return { family: name, weight: 400 };
}

/** The faces of test and benchmark charts. */
export function heldOutFaces(): Face[] {
  return [
    ...[500, 700, 800].map((weight) =>
      registerFace(file(`manrope/files/manrope-latin-${weight}-normal.woff2`), 'Manrope', weight),
    ),
    registerFace(file('comic-neue/files/comic-neue-latin-700-normal.woff2'), 'Comic Neue', 700),
  ];
}

export const mayTrain = (name: string): boolean => !HELD_OUT.test(name);

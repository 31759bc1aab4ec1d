import type { Rgb } from '../../colour/lab.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { CellPatch } from '../../image/types.ts';

/** One colour of a strip, cut out for the model. Boxes are pixels of the strip. */
export interface StripItem {
  /** The badge or bar. */
  box: PixelBox;
  /** All that is printed on it, in one stretch or, where code and quantity stand far apart, in two. */
  print: PixelBox[];
  /** Its parts; null where they run into each other. */
  parts: PrintParts | null;
  /** Its colour beside the print. */
  colour: Rgb;
  /** The row of bars that it stands in. */
  row: number;
}

/** Code and quantity, cut out piece by piece. */
export interface PrintParts {
  /** Where the code stands. */
  glyph: PixelBox;
  code: CellPatch;
  /** The code with print too faint to count as ink at first; null where there is none. */
  faintCode: CellPatch | null;
  /** How many pieces of such print stand right of the code. */
  faintParts: number;
  digits: CellPatch[];
}

/** Decoded pixels: R, G, B bytes, row by row from the top, no gaps. */
export interface PixelImage {
  rgb: Uint8Array;
  w: number;
  h: number;
}

/** The picture that the engine works on; every coordinate of the engine is a pixel of it. */
export interface RgbImage extends PixelImage {
  /** Working size over uploaded size, at most 1. */
  scale: number;
}

/** A chart's lattice in working-image pixels. Cell (c, r) starts at `originX + c * pitchX`, `originY + r * pitchY`. */
export interface GridGeometry {
  /** Top-left corner of the first cell; negative when the image's edge cuts it. */
  originX: number;
  originY: number;
  pitchX: number;
  pitchY: number;
  cols: number;
  rows: number;
  /** Codes are so small that this share of a cell is left off on each side where they are read. */
  codeMargin?: number;
  /** Codes stand so far from their cells' middle, in shares of a cell. */
  codeShift?: readonly [right: number, down: number];
  /** Codes stand so much closer or wider than their beads: by that share of a cell more from one to the next, both ways. */
  codeDrift?: readonly [right: number, down: number];
  /** Where grid lines lie modulo the pitch. */
  phaseX?: number;
  phaseY?: number;
  /** A printed ruler gave the lattice. */
  rulerFixed?: boolean;
  /** Print around the chart, such as its rulers' digits, says how many columns and rows it has. */
  rocrFixed?: boolean;
  /** The search for it left no doubt where the grid begins and ends. */
  isSure?: boolean;
  /** The chart ends where the boundary model surely saw it do, and so do its lines unless it was photographed. */
  isAgreed?: boolean;
  /** What the boundary model took for the grid, before lines and beads corrected it. */
  modelled?: GridGeometry;
  /** How surely each column and row of a photograph belongs to the chart, by that model. */
  lineScores?: Readonly<Record<'X' | 'Y', LineScores>>;
  /** The origin was moved by `dy` to where codes read clearer: by `m` on average, before by `base`. */
  oycalibAdopt?: { dy: number; base: number; m: number };
}

/** Scores above 0 speak for a line of cells; the first one starts at `origin`. */
export interface LineScores {
  origin: number;
  pitch: number;
  scores: Float32Array;
}

/** One cell of a chart, or one glyph, as R, G, B bytes: 32 × 32 pixels, or 64 × 64 for the models that look twice. */
export type CellPatch = Uint8Array;

export type Point = [x: number, y: number];
/** Says where a point of one picture lies in another, such as a photograph's before it was straightened. */
export type Move = (x: number, y: number) => Point;

/** A picture before it was straightened or turned, and where each point of the new one lay in it. */
export interface TakenPicture extends PixelImage {
  at: Move;
}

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

/** One cell of a chart, or one glyph, as R, G, B bytes: 32 × 32 pixels, or 64 × 64 for the models that look twice. */
export type CellPatch = Uint8Array;

export type Point = [x: number, y: number];
/** Says where a point of one picture lies in another, such as a photograph's before it was straightened. */
export type Move = (x: number, y: number) => Point;

/** A picture before it was straightened or turned, and where each point of the new one lay in it. */
export interface TakenPicture extends PixelImage {
  at: Move;
}

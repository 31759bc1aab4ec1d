import type { Lab } from '../../lane/colour/lab.ts';
import type { Homography } from '../shell/homography.ts';
import type { Picture } from '../shell/picture.ts';

/** One bead. A cell may be shared with the palette: an edit puts another cell into the slot, never changes this one. */
export interface Bead {
  readonly name: string;
  /** "#RRGGBB": the colour's key in colour maps, highlights, merges and beading steps. */
  readonly hex: string;
  readonly lab?: Lab;
}

export interface PaletteEntry extends Bead {
  readonly lab: Lab;
}

export interface ColorEntry extends Bead {
  count: number;
}

/** A place on a pattern or a board, column before row. What is measured in pixels is a `Point`. */
export type Cell = readonly [x: number, y: number];

/** Colours by hex, in the order in which they entered the pattern; that order breaks ties in lists and merges. */
export type ColorMap = Map<string, ColorEntry>;

/** Where a recognised chart's cells lie in the chart's picture, in picture pixels. */
export interface ChartSource {
  /** The picture's address, or the picture itself. */
  img: string | Picture;
  firstX: number;
  firstY: number;
  cell: number;
  /** The map from columns and rows to the picture. A photograph's cells don't lie straight below each other. */
  places: Homography;
}

/** The current bead pattern. */
export interface PixelData {
  /** Row by row; null where no bead lies. */
  pixelColors: (Bead | null)[][];
  colorMap: ColorMap;
  cols: number;
  rows: number;
  /** Canvas pixels a cell, unless the pattern shows its own picture. */
  cellSize: number;

  /** Only patterns read from a pixel picture: the picture, of which `imgW` × `imgH` pixels are in use. */
  img?: Picture;
  imgW?: number;
  imgH?: number;
  imgSrcW?: number;
  imgSrcH?: number;
  /** Picture pixels a cell. */
  blockSize?: number;
  /** Cells edited since the picture was read, as "row_column". */
  cellMods?: Set<string>;

  /** Only patterns read from a chart. */
  chart?: ChartSource | null;
  /** Cells (row × `cols` + column) that the reader found inked but could not read. */
  unread?: Set<number>;
  unreadN?: number;
  /** Unread cells that the user has confirmed to be empty. */
  reviewedBlank?: Set<number>;
}

/** The mean colour of the photo under one cell. */
export interface SampledColor {
  r: number;
  g: number;
  b: number;
  hex: string;
}

import { PERLER_COLORS } from '../pattern/palettes.ts';
import type { PaletteEntry, PixelData, SampledColor } from '../pattern/types.ts';
import type { Picture } from '../shell/picture.ts';

/** A calligraphy practice sheet. */
export interface CalligraphySheet {
  text: string;
  dir: 'h' | 'v';
  ltr: 'ltr' | 'rtl';
  font: string;
}

/** A picture loaded into the photo filters, with the pixels that take part. */
export interface FilterPicture {
  w: number;
  h: number;
  validPositions: [x: number, y: number][];
  allPixels: [red: number, green: number, blue: number][];
  sd: Uint8ClampedArray;
  originalSd: Uint8ClampedArray;
  pixelMap?: number[];
  sorted?: number[];
}

export type FilterKind = 'fourcolor' | 'line' | 'bw' | 'original';

export const FOUR_COLORS = ['#2B2B2B', '#5566A8', '#C84545', '#FFFFFF'] as const;

/** What the canvas holds, shared by all screens that work on it. */
export const editor = {
  currentPixelData: null as PixelData | null,
  /** The picture from which the pattern is converted again when a setting changes; null when there is none. */
  sourceImage: null as Picture | null,
  rawPixelColors: [] as (SampledColor | null)[][],
  highlightedColor: null as string | null,
  /** Cells on the pattern's long side. */
  currentGridSize: 32,
  currentMode: null as 'perler' | 'fourcolor' | 'calligraphy' | null,
  /** Set while the canvas holds a calligraphy sheet that came back from the drawings without its parameters. */
  perlerRestoredMode: '' as '' | 'calligraphy',
  isPixelMode: false,
  showGrid: true,
  showDebugColors: false,
  /** Clock time before which entries to the editor ignore taps, so that a double tap opens one thing. */
  cooldownUntil: 0,
  activePalette: [...PERLER_COLORS] as PaletteEntry[],

  calliState: null as CalligraphySheet | null,
  activeFilter: 'fourcolor' as FilterKind | null,
  lastFilterData: null as FilterPicture | null,
  fourColorActiveColors: [...FOUR_COLORS] as string[],
  fourColorHighlight: null as 0 | 1 | 2 | 3 | null,
  cfRendering: 0,
};

export function getCurrentPixelData(): PixelData | null {
  return editor.currentPixelData;
}

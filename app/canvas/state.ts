import { MARD_PALETTE } from '../pattern/palettes.ts';
import type { PaletteEntry, PixelData, SampledColor } from '../pattern/types.ts';
import type { Picture } from '../shell/picture.ts';

/** A calligraphy practice sheet. */
export interface CalligraphySheet {
  text: string;
  dir: 'h' | 'v';
  ltr: 'ltr' | 'rtl';
  font: string;
}

/** A photo that is loaded for drawing: RGBA, row by row, at most 800 pixels a side. */
export interface FilterPicture {
  width: number;
  height: number;
  data: Uint8ClampedArray<ArrayBuffer>;
}

export type FlatKind = 'fourcolor' | 'fill';
export type Look = 'line' | 'bw' | FlatKind | 'original';

/** The loaded photo in a few flat colours, to be painted one after the other. */
interface FlatPicture {
  /** Of each pixel; null until the photo is divided. */
  slots: Uint8Array | null;
  /** By slot, darkest first. */
  colours: string[];
  /** The slot that is shown in colour while all others are grey; null for the whole picture. */
  selected: number | null;
}

/** What is kept of a drawing: how it was drawn, of which photo, and its picture as it was saved. */
export interface SavedLook {
  look: Look;
  photo: Picture | FilterPicture | null;
  colours: readonly string[];
  picture: Picture;
}

export const FOUR_COLOURS = ['#2B2B2B', '#5566A8', '#C84545', '#FFFFFF'] as const;

/** The values of the editor's selects. */
export interface ConversionChoices {
  size: string;
  brand: string;
  palette: string;
}

/** What the canvas holds, shared by all screens that work on it. */
export const editor = {
  currentPixelData: null as PixelData | null,
  /**
   * Each state of a pattern has a number of its own, which undo brings back. Work that isn't saved yet, and a beading
   * that can go on, are known by it.
   */
  version: 0,
  /** The state that is saved, or that nobody has put work into. */
  savedVersion: 0,
  /** What the pattern in hand was converted with. */
  conversion: { size: '32', brand: 'mard', palette: '295' } as ConversionChoices,
  /** Its size and palette. Those below are already the next pattern's while that is being converted. */
  madeWith: { currentGridSize: 32, activePalette: MARD_PALETTE as PaletteEntry[] },
  /** The picture from which the pattern is converted again when a setting changes; null when there is none. */
  sourceImage: null as Picture | null,
  rawPixelColors: [] as (SampledColor | null)[][],
  highlightedColour: null as string | null,
  /** Cells on the pattern's long side. */
  currentGridSize: 32,
  currentMode: null as 'perler' | 'fourcolor' | 'calligraphy' | null,
  isPixelMode: false,
  showGrid: true,
  showDebugColors: false,
  /** Clock time before which entries to the editor ignore taps, so that a double tap opens one thing. */
  cooldownUntil: 0,
  activePalette: [...MARD_PALETTE] as PaletteEntry[],

  /** The calligraphy sheet made last; null for one of which only the picture is left. */
  sheet: null as CalligraphySheet | null,
  /** How the loaded photo is drawn. */
  look: 'fourcolor' as Look,
  filterPicture: null as FilterPicture | null,
  flats: {
    fourcolor: { slots: null, colours: [...FOUR_COLOURS], selected: null },
    fill: { slots: null, colours: [], selected: null },
  } as Record<FlatKind, FlatPicture>,
};

let latestVersion = 0;

/** The pattern in hand has a new state; only people's work needs to be saved. */
export function markChanged({ isWork }: { isWork: boolean }): void {
  editor.version = ++latestVersion;
  if (!isWork) editor.savedVersion = editor.version;
}

export const hasUnsavedWork = (): boolean =>
  editor.currentPixelData !== null && editor.version !== editor.savedVersion;

export function getCurrentPixelData(): PixelData | null {
  return editor.currentPixelData;
}

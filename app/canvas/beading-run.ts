import type { ColorEntry } from '../pattern/types.ts';
import { services } from '../shell/services.ts';

/** Where the pattern sits on the pegboard: top left, top centre, top right or in the middle. */
export type AnchorPos = 'tl' | 'tc' | 'tr' | 'mid';

/** The pattern that is being beaded, as the guide shows it. */
export interface BeadingSession {
  /**
   * Rows of colours, null where no bead lies. The guide works on these very rows: while it shows the pattern mirrored,
   * they are mirrored too.
   */
  pixelGrid: (string | null)[][];
  /** By colour, in the order of first beads. */
  colorMap: Map<string, ColorEntry>;
  cols: number;
  rows: number;
  anchorPos: AnchorPos;
  /** Pegs on a side of the square board. */
  boardSize: number;
}

/** How far a beading has come, as it is saved. Marks and block numbers are those of the view, mirrored or not. */
export interface BeadingProgress {
  v: 1;
  savedAt: number;
  colorDone: Record<string, 1>;
  /** By "column,row". */
  markedCells: Record<string, 1>;
  timerSec: number;
  blockOn: boolean;
  /** Cells; 0 keeps the guide's own start value. */
  blockW: number;
  blockH: number;
  /** The end from which each row of blocks is walked. Blocks are numbered from 0 in walking order. */
  blockDir: 'left' | 'right';
  /** -1 when no block is selected. */
  blockCurrent: number;
  blockDone: Record<string, 1>;
  mirrored: boolean;
  showColorCode: boolean;
  /** 0 off, 1 along rows, 2 down columns. */
  countMode: 0 | 1 | 2;
}

export interface BeadingOptions {
  /** Pegs on a side of the board; without it the pattern's larger side. */
  boardSize?: number | undefined;
  anchorPos?: AnchorPos | undefined;
  /** A saved drawing goes on where it was left, and later saves go into it. */
  resume?: { progress: BeadingProgress | null; ts: string | null };
}

/** What the guide, its neighbours on either side and the drawings hand each other. */
export const beadingRun = {
  beadingSession: null as BeadingSession | null,
  /** The drawing that this run is saved in; null until its first save. */
  bdDrawingTs: null as string | null,
  /** The way back leads to the photo page. */
  bdFromPhoto: false,
};

/** From a finished pattern to its beads: by way of the consumption page, where there is one. */
export function startBeading(): void {
  if (services.openBeadConfirm) services.openBeadConfirm();
  else services.openBeadingPage?.();
}

/** The way back from the beads or their plan: to the photo page when it led here, else to the clean home. */
export function leaveBeading(): void {
  const isFromPhoto = beadingRun.bdFromPhoto;
  beadingRun.bdFromPhoto = false;
  if (isFromPhoto && services.reopenPhotoPage) services.reopenPhotoPage();
  else services.exitEditorToHome?.(false);
}

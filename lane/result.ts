import type { CellCodes } from './cells/cell-codes.ts';
import type { Rgb } from './colour/lab.ts';
import type { Legend, LegendSource } from './legend/legend.ts';

export interface Answered {
  imageW: number;
  imageH: number;
  ms: number;
}

/** Where a chart's cells lie. Lengths are pixels of the working image; the uploaded picture's are those divided by `scale`. */
export interface FoundChart extends Answered {
  ok: true;
  cols: number;
  rows: number;
  originX: number;
  originY: number;
  pitchX: number;
  pitchY: number;
}

/** What corrections changed, by the names that readers of the answer know, and the stages that report it. */
export const CORRECTIONS = {
  constrained: 'redecode',
  legendRemap: 'remap',
  inkFix: 'ink',
  alignWithKey: 'align',
  colorRecount: 'recount',
  phantom: 'phantom',
  xcv: 'carb',
  colorArb: 'arbitration',
  legendQtyPp: 'text-review',
};

export type Corrections = Partial<Record<keyof typeof CORRECTIONS, object>>;

/** A chart as read. */
export interface ReadChart extends FoundChart, Corrections {
  /** Photographs only: where the leaning lattice has its corners, [x, y], clockwise from the top left. */
  corners?: [number, number][];
  /** Row by row a bead code, or null for an empty cell. */
  grid: CellCodes;
  /** Cells with something printed in them. */
  filled: number;
  /** The paper's colour and the cells emptied on a watermarked chart. */
  wmBlank?: { base: Rgb; blanks: number };
  /** Rows cut off below the grid; false where there is no grid. */
  legendTrimmed: number | false;
  edgeCleared: number;
  /** Quantities by code, as the chart's key declares them or as counted in the grid; null when neither was had. */
  legend: Legend | null;
  /** The colours of the key's blocks, as measured. */
  blockOf?: Record<string, Rgb>;
  /** What the legend's reader tells about it. */
  legendDbg: LegendSource | string | null;
  /** Codes whose quantity was counted, or can't be right. */
  legendUnverified?: string[];
  /** Codes whose quantity was printed and read. */
  legendQtyOcr?: string[];
  /** Who defines the chart's key, when it isn't its legend. */
  route: string | null;
  /** How codes were grouped by colour, when the chart was too coarse to read them one by one. */
  consensus?: object;
  /** Whether a person had better check the result against the picture. */
  lowConfidence: boolean;
  /** The lattice was first found at half its pitch, and the chart read again at the full one. */
  pitch2xFixed?: true;
  scale: number;
}

/** Why a chart can't be read. */
export type Reason =
  | { reason: 'locate_failed' }
  | { reason: 'grid_too_large'; maxGrid: number }
  | { reason: 'grid_too_large'; cols: number; rows: number; maxCells: number };

type Refusal = Answered & { ok: false } & Reason;

export type RecognitionResult = ReadChart | Refusal;

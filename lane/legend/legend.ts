import { codeKey } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import type { GridStats } from './scan/grid-colours.ts';
import type { BlockLegend } from './scan/scan.ts';

/** Quantities by bead code; null where a chart names a code without a legible quantity. */
export type Legend = Record<string, number | null>;

/** What a reader tells about the legend that it made. Later stages act by its marks. */
export interface LegendSource {
  /** Keys, and a word for each item that was looked at. */
  nc?: number;
  items?: string;
  /** It was read line by line. */
  lines?: true;
  /** Who made it, when neither that reader nor the one of blocks did. */
  route?: string;
  /** The quantities were counted in the grid … */
  gridSynth?: boolean;
  /** … whose cells a specialist had read … */
  routedSynth?: true;
  /** … or they took the place of this legend … */
  ocrLegend?: Legend;
  /** … or of those quantities that declared too many beads. */
  sumGuard?: true;
  /** An app exported it; `AppLegendSource` tells the rest. */
  app?: true;
  big?: true;
  gfill?: string[];
  cib?: number;
}

/** What a run knows of its chart's key. */
export interface LegendState {
  /** Nothing on the page names any of the grid's beads. */
  isAbsent: boolean;
  declared: Legend | null;
  source: LegendSource | string | null;
  /** Codes whose quantity was counted, or can't be right. */
  unverified: Set<string>;
  /** Codes whose quantity was printed and read. */
  printed: Set<string>;
  /** Printed quantities that no count of the grid may replace. */
  trusted: Set<string>;
  /** Quantities read on chips of codes that the key lacks; they join it when no stage moves cells to its codes any more. */
  orphans: ReadonlyMap<string, number>;
  /** Per code the stage that brought it first. */
  origins: Map<string, string> | null;
  /** The colours of the key's blocks, as measured. */
  blockOf: Record<string, Rgb> | null;
  /** What was read of the key's blocks, for stages that weigh it against the grid. */
  scan: BlockLegend | null;
  /** The codes that the key itself declared, with what it said of them, before any stage added some. */
  read: ReadonlyMap<string, number | null> | null;
  /** The share of the key's blocks that had their code's colour; null when no block was measured. */
  trust: number | null;
  /** How often and in which colour the grid showed its codes when the key was read. */
  stats: GridStats | null;
}

export const emptyLegend = (keepsOrigins: boolean): LegendState => ({
  isAbsent: false,
  declared: null,
  source: null,
  unverified: new Set(),
  printed: new Set(),
  trusted: new Set(),
  orphans: new Map(),
  origins: keepsOrigins ? new Map() : null,
  blockOf: null,
  scan: null,
  read: null,
  trust: null,
  stats: null,
});

/** What the key's reader tells about it; nothing when that is but a name. */
export const marksOf = ({ source }: Pick<LegendState, 'source'>): LegendSource =>
  typeof source === 'object' && source ? source : {};

/** Takes a code out of the key, with all that was known of its quantity. */
export function dropKey({ declared, unverified, printed, trusted }: LegendState, key: string): void {
  if (declared) delete declared[key];
  for (const codes of [unverified, printed, trusted]) codes.delete(codeKey(key));
}

import type { SideTiming } from '../rulers/ruler-run.ts';

/** How a candidate did, as the answer tells it. */
export interface SelectorRow {
  tag: string;
  rows: number;
  cols: number;
  ring: number;
  dCells: number;
}

/** What the phone's line finder said, rounded, and the candidates that were measured. */
export interface LinesReport {
  pitchY: number;
  pitchX: number;
  phaseY: number;
  phaseX: number;
  sY: number;
  sX: number;
  pool?: string;
  meas?: string;
}

/** How long the reading of the rulers took, and how it was done. */
export interface RulerProfile {
  lineModelMs?: number;
  anchorReadMs?: number;
  sides: SideTiming[];
  fullWidthFit?: boolean;
}

import type { Rgb } from '../colour/lab.ts';
import type { FoundChart, ReadChart } from '../result.ts';
import type { LegendProfile } from './legend/types.ts';
import type { LinesReport, RulerProfile, SelectorRow } from './reports.ts';

/** Whoever merges answers of several versions tells them apart by this. */
export const LANE_VERSION = 550;

interface Settled extends FoundChart {
  /** Null for a code without a legible quantity. */
  legend: Record<string, number | null>;
  /** Reference colours by code. */
  blockOf: Record<string, Rgb>;
  legendUnverified?: string[];
  /** Codes whose quantity was printed and read. */
  legendQtyOcr: string[];
  legendGapVerified?: string[];
  selector: readonly SelectorRow[];
  lines: LinesReport | null;
  laneVer: typeof LANE_VERSION;
  scale?: number;
}

/** Lattice and key of a chart, for a phone that reads the cells itself. Lengths are pixels of the working picture. */
export interface LanePrepareResult extends Settled {
  prepareOnly: true;
  /** The lattice rests on printed numbers, read nearly all or confirmed along both axes. */
  partialGeometryVerified: boolean;
  swatches?: Record<string, Rgb>;
  declaredSum: number;
  titleTotal?: number;
  legendQtySuspect?: true;
  geometry: {
    tag: string;
    ring: number;
    source?: 'line_seeded_numeric_rulers';
    rulerEdges?: number;
    weakRulerReadsSkipped?: number;
    opposingRulerReadsSkipped?: number;
    rulerProfile?: RulerProfile | null;
  };
  route: 'vozazo';

  // For people who look into a reading
  legendSrc: 'audit' | 'selfread';
  legendRaw: { audit: Record<string, number | null> | null; selfread: Record<string, number | null> | null };
  legendAttempts?: readonly object[];
  titleTxt?: string;
  legendProfile: LegendProfile | null;
  legendSelfDbg?: object;
  headerProbeDbg?: object;
}

/** How the grid's counts compare with what the key declares. */
export interface ConservationReport {
  declaredSum: number;
  readSum: number;
  diffSum: number;
  perKey: Record<string, { d: number; r: number; ok: boolean }>;
  consistent: boolean;
}

/** A chart whose cells the engine read as well. */
export interface LaneFullResult
  extends Settled,
    Pick<ReadChart, 'grid' | 'filled' | 'lowConfidence' | 'legendTrimmed' | 'edgeCleared'> {
  blankN: number;
  /** The first cells in which something is printed that nobody could read. */
  unread: number[];
  unreadN: number;
  conservation: ConservationReport;
  colorRead?: { fixed: number; overruled: number; ms: number };
  colorDiag: { bridge: boolean; err?: string };
  geometry: { tag: string; ring: number };
  route: 'swmatch' | 'swmatch·择优' | 'vozazo';
}

export type LaneAnswer = LanePrepareResult | LaneFullResult;

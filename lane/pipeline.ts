import { createEngine } from './engine.ts';
import { nodeHost } from './node/host.ts';

/** The engine as a server's process uses it. How a picture becomes a chart stands in `driver/run.ts`, stage by stage. */
export const {
  recognize,
  recognizeLegendOnly,
  getSessions,
  getSessionsLite,
  ppStat,
  decodeImage,
  decodeJPEG,
  decodePNG,
  locate,
  gridnetAxis,
  axisE,
  projection,
  resampleZ,
  pitchPhaseVote,
  buildFeatures,
  cropCells,
  recognizeCells,
  trimLegend,
  latticeLegendBand,
  scanLegend,
  legendCodeCell,
  renderCell,
  badgeCodeCell,
  segments,
} = createEngine(nodeHost);

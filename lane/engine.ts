/*
 * Gathers the engine's operations into one object for a host. `createEngine` makes a single
 * context from that host and fixes it as the first argument of each operation passed through
 * `bind`, so callers give only the remaining arguments. The bound operations of one engine
 * therefore share that context, including the models it holds. Functions listed without `bind` are
 * handed on as they are, with their own parameters.
 */
import { trimLegend } from './cells/legend-trim.ts';
import { createContext, type EngineContext } from './core/context.ts';
import type { EngineHost } from './core/host.ts';
import { getSessions, getSessionsLite } from './core/model-sessions.ts';
import { recognizeLegendOnly } from './driver/legend-only.ts';
import { recognize, recognizeOpenly } from './driver/run.ts';
import { thinRoutePrefilter } from './driver/thin-route.ts';
import { decodeImage, decodeJPEG, decodePNG } from './image/decode.ts';
import {
  badgeCodeCellInRow,
  buildFeaturesInRow,
  calibRowsInRow,
  chipStripFindInRow,
  cropCellsInRow,
  gridnetAxisInRow,
  legendCodeCellInRow,
  legendQtyPpAuditInRow,
  locateInRow,
  ppRecBatchInRow,
  ppRecBoxInRow,
  recognizeCellsInRow,
  rulerGeoPPInRow,
  rulerOcrReadInRow,
  scanLegendAppStyleInRow,
  scanLegendInRow,
  scanLegendStripInRow,
  titleMetaReadInRow,
} from './in-row.ts';
import { axisE } from './lattice/peaks.ts';
import { projection, resampleZ } from './lattice/profiles.ts';
import { pitchPhaseVote } from './lattice/vote-chain.ts';
import { renderCell } from './legend/render-cell.ts';
import { segments } from './math/numeric.ts';
import { recognizeVozazo } from './phone/run.ts';
import { recognizeThinA } from './phone/thin/run.ts';
import { ppPairTokens } from './text/pair.ts';

/**
 * Turns `(ctx, file) => Result` into `(file) => Result`. For an overloaded operation TypeScript
 * infers from the last signature only, so the others would vanish from the engine's type.
 */
type WithoutContext<Operation> = Operation extends (ctx: EngineContext, ...rest: infer Rest) => infer Result
  ? (...rest: Rest) => Result
  : never;

/** The engine's operations in the surroundings of one host. */
export function createEngine(host: EngineHost) {
  const ctx = createContext(host);
  // `never[]` admits operations whatever their further parameters are; `unknown[]` would reject
  // those that ask for specific types. The compiler can't work out the conditional type while
  // `Operation` is still open, hence the cast.
  const bind = <Operation extends (ctx: EngineContext, ...rest: never[]) => unknown>(operation: Operation) =>
    operation.bind(null, ctx) as WithoutContext<Operation>;

  return {
    recognize: bind(recognize),
    recognizeOpenly: bind(recognizeOpenly),
    recognizeLegendOnly: bind(recognizeLegendOnly),
    recognizeVozazo: bind(recognizeVozazo),
    recognizeThinA: bind(recognizeThinA),
    legendQtyPpAudit: bind(legendQtyPpAuditInRow),
    getSessions: bind(getSessions),
    getSessionsLite: bind(getSessionsLite),
    // A function, so that each call reads the present value; a plain property would keep the one
    // from when the engine was made.
    ppStat: () => ctx.models.ppStat,
    decodeImage: bind(decodeImage),
    decodeJPEG: bind(decodeJPEG),
    decodePNG: bind(decodePNG),
    locate: bind(locateInRow),
    gridnetAxis: bind(gridnetAxisInRow),
    axisE,
    projection,
    resampleZ,
    pitchPhaseVote,
    buildFeatures: buildFeaturesInRow,
    cropCells: cropCellsInRow,
    recognizeCells: bind(recognizeCellsInRow),
    trimLegend: bind(trimLegend),
    calibRows: bind(calibRowsInRow),
    chipStripFind: bind(chipStripFindInRow),
    scanLegend: bind(scanLegendInRow),
    scanLegendAppStyle: bind(scanLegendAppStyleInRow),
    scanLegendStrip: bind(scanLegendStripInRow),
    legendCodeCell: bind(legendCodeCellInRow),
    renderCell,
    badgeCodeCell: bind(badgeCodeCellInRow),
    segments,
    thinRoutePrefilter: bind(thinRoutePrefilter),
    titleMetaRead: bind(titleMetaReadInRow),
    rulerOcrRead: bind(rulerOcrReadInRow),
    rulerGeoPP: bind(rulerGeoPPInRow),
    ppRecBox: ppRecBoxInRow,
    ppRecBatch: bind(ppRecBatchInRow),
    ppPairTokens,
  };
}

import { calibRows } from './calibration/row-pitch.ts';
import type { CellCodes } from './cells/cell-codes.ts';
import { cropCells } from './cells/crop.ts';
import { trimLegend } from './cells/legend-trim.ts';
import { recognizeCells } from './cells/read.ts';
import { createContext, type EngineContext } from './core/context.ts';
import type { EngineHost } from './core/host.ts';
import { getSessions, getSessionsLite } from './core/model-sessions.ts';
import type { ModelSession, ModelSessions } from './core/sessions.ts';
import { recognizeLegendOnly } from './driver/legend-only.ts';
import { recognize, recognizeOpenly } from './driver/run.ts';
import { thinRoutePrefilter } from './driver/thin-route.ts';
import { badgeCodeCell } from './glyph/badge.ts';
import { decodeImage, decodeJPEG, decodePNG } from './image/decode.ts';
import type { PixelBox } from './image/pixel-box.ts';
import type { CellPatch, GridGeometry } from './image/types.ts';
import { buildFeatures, GC, GR } from './lattice/features.ts';
import { gridnetAxis } from './lattice/gridnet.ts';
import { locate } from './lattice/locate.ts';
import { axisE } from './lattice/peaks.ts';
import { projection, resampleZ } from './lattice/profiles.ts';
import { pitchPhaseVote } from './lattice/vote-chain.ts';
import { readAppLegend } from './legend/app-style/read.ts';
import { chipStripFind } from './legend/chips/find-strip.ts';
import { legendCodeCell } from './legend/code-cell.ts';
import { renderCell } from './legend/render-cell.ts';
import { scanLegend } from './legend/scan/scan.ts';
import { scanLegendStrip } from './legend/strip/read-strip.ts';
import { segments } from './math/numeric.ts';
import { legendQtyPpAudit } from './phone/legend/audit.ts';
import type { AuditOptions, AuditReaders } from './phone/legend/audit-run.ts';
import type { LegendRows } from './phone/legend/types.ts';
import { recognizeVozazo } from './phone/run.ts';
import { recognizeThinA } from './phone/thin/run.ts';
import { rulerOcrRead } from './rulers/four-sides.ts';
import type { TextRulerOptions } from './rulers/ruler-run.ts';
import { rulerGeoPP } from './rulers/text-rulers.ts';
import { ppPairTokens } from './text/pair.ts';
import { type BatchSessions, type NativeReader, ppRecBatch, ppRecBox, type Scale } from './text/read.ts';
import { titleMetaRead } from './text/title-glyphs.ts';

type WithoutContext<Operation> = Operation extends (ctx: EngineContext, ...rest: infer Rest) => infer Result
  ? (...rest: Rest) => Result
  : never;

/* The outer face promises callers these rows of arguments. */

const cropCellsInRow = (rgb: Uint8Array, w: number, h: number, loc: GridGeometry, inset?: number) =>
  cropCells({ rgb, w, h }, loc, { inset });

const buildFeaturesInRow = (
  rgb: Uint8Array,
  w: number,
  h: number,
  pitchX: number,
  pitchY: number,
  originX: number,
  originY: number,
  cols: number,
  rows: number,
  canvasColumns?: number,
  canvasRows?: number,
) =>
  buildFeatures(
    { rgb, w, h },
    {
      X: { pitch: pitchX, origin: originX, count: cols },
      Y: { pitch: pitchY, origin: originY, count: rows },
    },
    { columns: canvasColumns || GC, rows: canvasRows || GR },
  );

const recognizeCellsInRow = (
  ctx: EngineContext,
  cell: ModelSession,
  cells: readonly CellPatch[],
  wm?: object | null,
  pitch?: number,
  cell2?: ModelSession | null,
  cols?: number,
  forceSecond?: boolean,
  cellHi?: ModelSession | null,
  cropLarge?: ((index: number) => CellPatch) | null,
  cellFont?: ModelSession | null,
  fontAnchor?: ReadonlySet<string> | null,
) =>
  recognizeCells(
    ctx,
    cells,
    { cell, cell2: cell2 ?? null, cellHi: cellHi ?? null, cellFont: cellFont ?? null },
    {
      cols,
      pitch,
      isWatermarked: Boolean(wm),
      forceSecond: forceSecond ?? false,
      fontAnchor: fontAnchor ?? null,
      ...(cropLarge && { cropLarge }),
    },
  );

const calibRowsInRow = (ctx: EngineContext, rgb: Uint8Array, w: number, h: number, loc: GridGeometry) =>
  calibRows(ctx, { rgb, w, h }, loc);

const chipStripFindInRow = (
  ctx: EngineContext,
  rgb: Uint8Array,
  w: number,
  h: number,
  loc: GridGeometry,
  winOv?: [number, number],
) => chipStripFind(ctx, { rgb, w, h }, loc, winOv);

const titleMetaReadInRow = (ctx: EngineContext, sess: ModelSession, rgb: Uint8Array, w: number, h: number) =>
  titleMetaRead(ctx, sess, { rgb, w, h });

const scanLegendAppStyleInRow = (
  ctx: EngineContext,
  sess: ModelSession,
  rgb: Uint8Array,
  w: number,
  h: number,
  loc: GridGeometry,
  codesAll?: CellCodes | null,
  sessQty?: ModelSession | null,
  fopts?: { scanY0Frac?: number } | null,
) =>
  readAppLegend(
    ctx,
    { code: sess, digit: sessQty ?? null },
    { rgb, w, h },
    { loc, codes: codesAll ?? null },
    fopts?.scanY0Frac,
  );

const rulerOcrReadInRow = (
  ctx: EngineContext,
  sess: ModelSession,
  rgb: Uint8Array,
  w: number,
  h: number,
  pX0: number,
  pY0: number,
) => rulerOcrRead(ctx, sess, { rgb, w, h }, { X: pX0, Y: pY0 });

/** Leaves out what the caller didn't hand in. */
const given = <Row extends object>(row: Row) =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value != null)) as {
    [Name in keyof Row]?: NonNullable<Row[Name]>;
  };

const rulerGeoPPInRow = (
  ctx: EngineContext,
  sessions: ModelSessions,
  rgb: Uint8Array,
  w: number,
  h: number,
  pHintX?: number,
  pHintY?: number,
  nativeReadBoxes?: TextRulerOptions['nativeReadBoxes'] | null,
  nativeDet?: TextRulerOptions['nativeDet'] | null,
  lineSeed?: TextRulerOptions['lineSeed'] | null,
  lineChecks?: readonly boolean[],
  narrowFirst?: boolean,
  readSideBoxes?: TextRulerOptions['readSideBoxes'] | null,
  limitRulerReads?: boolean,
  profile?: TextRulerOptions['profile'] | null,
  readAllOpposing?: boolean,
  onlyVerifiedSides?: boolean,
) =>
  rulerGeoPP(
    ctx,
    sessions,
    { rgb, w, h },
    given({
      pHintX,
      pHintY,
      nativeReadBoxes,
      nativeDet,
      lineSeed,
      lineChecks,
      narrowFirst,
      readSideBoxes,
      limitRulerReads,
      profile,
      readAllOpposing,
      onlyVerifiedSides,
    }),
  );

const legendQtyPpAuditInRow = (
  ctx: EngineContext,
  ppDet: ModelSession,
  ppRec: ModelSession,
  ppDict: string[],
  rgb: Uint8Array,
  w: number,
  h: number,
  loc: GridGeometry,
  strip: LegendRows,
  options?: AuditOptions | null,
  nativeReadBoxes?: AuditReaders['nativeReadBoxes'] | null,
  nativeDet?: AuditReaders['nativeDet'] | null,
  nativeVision?: AuditReaders['nativeVision'] | null,
) =>
  legendQtyPpAudit(
    ctx,
    { ppDet, ppRec, ppDict },
    { rgb, w, h },
    loc,
    strip,
    options,
    given({ nativeReadBoxes, nativeDet, nativeVision }),
  );

const ppRecBoxInRow = (
  ppRec: ModelSession,
  vocab: readonly string[],
  rgb: Uint8Array,
  w: number,
  box: PixelBox,
  pre2x?: Scale,
) => ppRecBox(ppRec, vocab, { rgb, w }, box, pre2x);

const ppRecBatchInRow = (
  ctx: EngineContext,
  sessions: BatchSessions,
  vocab: readonly string[],
  rgb: Uint8Array,
  w: number,
  boxes: readonly PixelBox[],
  scale?: Scale,
  atOnce?: number,
  nativeRead?: NativeReader | null,
) => ppRecBatch(ctx, sessions, vocab, { rgb, w }, boxes, given({ scale, atOnce, nativeRead }));

/** The engine's operations in the surroundings of one host. */
export function createEngine(host: EngineHost) {
  const ctx = createContext(host);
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
    ppStat: () => ctx.models.ppStat,
    decodeImage: bind(decodeImage),
    decodeJPEG: bind(decodeJPEG),
    decodePNG: bind(decodePNG),
    locate: bind(locate),
    gridnetAxis: bind(gridnetAxis),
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
    scanLegend: bind(scanLegend),
    scanLegendAppStyle: bind(scanLegendAppStyleInRow),
    scanLegendStrip: bind(scanLegendStrip),
    legendCodeCell: bind(legendCodeCell),
    renderCell,
    badgeCodeCell: bind(badgeCodeCell),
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

import { calibRows } from './calibration/row-pitch.ts';
import type { CellCodes } from './cells/cell-codes.ts';
import { cropCells } from './cells/crop.ts';
import { recognizeCells } from './cells/read.ts';
import type { EngineContext } from './core/context.ts';
import type { ModelSession, ModelSessions } from './core/sessions.ts';
import type { Axis } from './geometry/axis.ts';
import { type GridGeometry, isLattice } from './geometry/lattice.ts';
import { badgeCodeCell } from './glyph/badge.ts';
import type { PixelBox } from './image/pixel-box.ts';
import type { CellPatch } from './image/types.ts';
import { buildFeatures, GC, GR } from './lattice/features.ts';
import { gridnetAxis } from './lattice/gridnet.ts';
import { type LocatorModels, linesFrom, locate } from './lattice/locate.ts';
import { readAppLegend } from './legend/app-style/read.ts';
import { chipStripFind } from './legend/chips/find-strip.ts';
import { type ColourBlock, legendCodeCell } from './legend/code-cell.ts';
import { scanLegend } from './legend/scan/scan.ts';
import type { LegendScanOptions } from './legend/scan/state.ts';
import { type StripOptions, scanLegendStrip } from './legend/strip/read-strip.ts';
import { legendQtyPpAudit } from './phone/legend/audit.ts';
import type { AuditOptions, AuditReaders } from './phone/legend/audit-run.ts';
import type { LegendRows } from './phone/legend/types.ts';
import { rulerOcrRead } from './rulers/four-sides.ts';
import type { TextRulerOptions } from './rulers/ruler-run.ts';
import { rulerGeoPP } from './rulers/text-rulers.ts';
import { type BatchSessions, type NativeReader, ppRecBatch, ppRecBox, type Scale } from './text/read.ts';
import { titleMetaRead } from './text/title-glyphs.ts';

/* The engine's face promises callers rows of arguments; inside, what belongs together is handed on together. */

export const cropCellsInRow = (rgb: Uint8Array, w: number, h: number, loc: GridGeometry, inset?: number) =>
  cropCells({ rgb, w, h }, loc, { inset });

export const buildFeaturesInRow = (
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

export async function recognizeCellsInRow(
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
) {
  const models = { cell, cell2: cell2 ?? null, cellHi: cellHi ?? null, cellFont: cellFont ?? null };
  const { logits, watermarkBlanks, bySpecialist, disagreement, ...read } = await recognizeCells(
    ctx,
    cells,
    models,
    {
      cols,
      pitch,
      isWatermarked: Boolean(wm),
      forceSecond: forceSecond ?? false,
      fontAnchor: fontAnchor ?? null,
      ...(cropLarge && { cropLarge }),
    },
  );
  return {
    ...read,
    logitStore: logits && {
      L: logits.letters,
      N: logits.numbers,
      K: logits.lengths,
      B: logits.emptiness,
    },
    wmBlanks: watermarkBlanks,
    routed2: bySpecialist,
    routeRate: disagreement,
  };
}

export const calibRowsInRow = (
  ctx: EngineContext,
  rgb: Uint8Array,
  w: number,
  h: number,
  loc: GridGeometry,
) => calibRows(ctx, { rgb, w, h }, loc);

export const chipStripFindInRow = (
  ctx: EngineContext,
  rgb: Uint8Array,
  w: number,
  h: number,
  loc: GridGeometry,
  winOv?: [number, number],
) => chipStripFind(ctx, { rgb, w, h }, loc, winOv);

export const titleMetaReadInRow = (
  ctx: EngineContext,
  sess: ModelSession,
  rgb: Uint8Array,
  w: number,
  h: number,
) => titleMetaRead(ctx, sess, { rgb, w, h });

export const scanLegendAppStyleInRow = (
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

export const rulerOcrReadInRow = (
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

export const rulerGeoPPInRow = (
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

export const legendQtyPpAuditInRow = (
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

export const ppRecBoxInRow = (
  ppRec: ModelSession,
  vocab: readonly string[],
  rgb: Uint8Array,
  w: number,
  box: PixelBox,
  pre2x?: Scale,
) => ppRecBox(ppRec, vocab, { rgb, w }, box, pre2x);

export const ppRecBatchInRow = (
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

export async function locateInRow(
  ctx: EngineContext,
  sessions: LocatorModels,
  rgb: Uint8Array,
  w: number,
  h: number,
  opts: { forceGeom?: readonly number[]; _p2x?: number; fstepAdaptive?: boolean } = {},
) {
  const lines = opts.forceGeom && linesFrom(opts.forceGeom);
  const rest = { corrections: opts._p2x ?? 0, isClose: opts.fstepAdaptive ?? false };
  const found = await locate(ctx, sessions, { rgb, w, h }, { ...(lines && { lines }), ...rest });
  return isLattice(found) && found.isCounted ? { ...found, rocrFixed: true } : found;
}

export const gridnetAxisInRow = (
  ctx: EngineContext,
  grid: ModelSession,
  gridOld: ModelSession,
  luma: ArrayLike<number>,
  w: number,
  h: number,
  axis: Axis,
) => gridnetAxis(ctx, { grid, gridOld }, { luma, w, h }, axis);

export const scanLegendInRow = (
  ctx: EngineContext,
  codes: ModelSession,
  rgb: Uint8Array,
  w: number,
  h: number,
  loc: GridGeometry,
  codesAll: CellCodes,
  rowsUse: number | null,
  sessGrid: ModelSession | null,
  options?: LegendScanOptions,
) =>
  scanLegend(ctx, { codes, grid: sessGrid }, { rgb, w, h }, { loc, codes: codesAll, rows: rowsUse }, options);

export const scanLegendStripInRow = (
  ctx: EngineContext,
  sess: ModelSession,
  rgb: Uint8Array,
  w: number,
  h: number,
  options?: StripOptions,
) => scanLegendStrip(ctx, sess, { rgb, w, h }, options);

export const legendCodeCellInRow = (ctx: EngineContext, rgb: Uint8Array, w: number, block: ColourBlock) =>
  legendCodeCell(ctx, { rgb, w, h: rgb.length / 3 / w }, block);

export const badgeCodeCellInRow = (
  ctx: EngineContext,
  rgb: Uint8Array,
  w: number,
  h: number,
  block: PixelBox,
  isCentred?: boolean,
) => badgeCodeCell(ctx, { rgb, w, h }, block, isCentred);

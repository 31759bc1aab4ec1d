/*
 * Takes a picture through lattice, key and cells to a finished chart result, and gives null as
 * soon as one of these stages has nothing to offer. The lattice is located first and then
 * corrected by the chart's rulers where they say something else. One clock runs from before the
 * model sessions are fetched; `isLate` reads it between stages and is passed on to the cell
 * reader, so that a slow chart is given up.
 */
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import type { ModelSessions } from '../../core/sessions.ts';
import { type GridGeometry, isLattice } from '../../geometry/lattice.ts';
import { decodeImage } from '../../image/decode.ts';
import type { PixelImage, RgbImage } from '../../image/types.ts';
import { locate } from '../../lattice/locate.ts';
import type { ReadChart } from '../../result.ts';
import { rulerOcrRead } from '../../rulers/four-sides.ts';
import { latticeBetweenRulers } from '../../rulers/ruler-bands.ts';
import { charactersOf } from '../../text/read.ts';
import { readThinCells } from './cells.ts';
import { readThinKey, type ThinKey } from './legend.ts';

export type ThinResult = Pick<
  ReadChart,
  | 'ok'
  | 'cols'
  | 'rows'
  | 'originX'
  | 'originY'
  | 'pitchX'
  | 'pitchY'
  | 'grid'
  | 'filled'
  | 'legendUnverified'
  | 'lowConfidence'
  | 'imageW'
  | 'imageH'
  | 'scale'
  | 'ms'
  | 'legendTrimmed'
  | 'edgeCleared'
> & {
  legend: Record<string, number>;
  blockOf: Record<string, Rgb>;
  legendQtyOcr: string[];
  route: 'thin-lane';
};

type Prepared = Partial<RgbImage> & { sessions?: ModelSessions };

const SMALLEST = 6;

/**
 * A short way for clean, drawn charts: cells by the colours of the legend's chips, and only doubtful ones by their
 * text. Null when the chart isn't one of these, or its counts don't add up.
 */
export async function recognizeThinA(
  ctx: EngineContext,
  imgBuf: Uint8Array | null,
  { sessions: given, rgb, w, h, scale = 1 }: Prepared = {},
): Promise<ThinResult | null> {
  const start = ctx.host.now();
  const sessions = given ?? (await getSessions(ctx));
  const { ppDet, ppRec, ppDict } = sessions;
  if (!ppDet || !ppRec || !ppDict) return null;
  // The setting is compared with all time since the start, loading of sessions included; a run
  // that has used exactly the budget isn't late yet.
  const isLate = () => ctx.host.now() - start > ctx.setting('THIN_BUDGET_MS');
  // Pixels handed in win over the buffer, but only with a width and height that aren't zero. With
  // neither pixels nor buffer this is null, and so is the answer.
  const image = rgb && w && h ? { rgb, w, h, scale } : imgBuf && (await decodeImage(ctx, imgBuf));
  const lattice = image && (await findLattice(ctx, sessions, image, isLate));
  if (!lattice || isLate()) return null;
  const key = await readThinKey(ctx, sessions, image, lattice);
  if (!key || isLate()) return null;
  const run = { ctx, image, lattice, key, ppRec, vocab: charactersOf(ppDict), isLate };
  const codes = await readThinCells(run);
  return codes && resultOf(image, lattice, key, codes, ctx.host.now() - start);
}

async function findLattice(
  ctx: EngineContext,
  sessions: ModelSessions,
  image: PixelImage,
  isLate: () => boolean,
): Promise<GridGeometry | null> {
  const found = await locate(ctx, sessions, image);
  // The shorter side decides: 6 by 40 cells pass, 5 by 40 don't.
  if (!isLattice(found) || Math.min(found.cols, found.rows) < SMALLEST) return null;
  // An error while measuring the rulers counts as no measurement, so the located lattice stays in
  // play.
  const measured = attempt(() => latticeBetweenRulers(ctx, image, found, { adoptAll: true }));
  // A measurement that agrees with the located lattice isn't returned here; the rulers' numbers
  // may still be read below.
  if (measured && differs(measured, found)) return { ...measured, rulerFixed: true };
  const { chipDigitText } = sessions;
  if (!ctx.setting('THIN_ROCR') || isLate() || !chipDigitText) return found;
  const pitches = { X: found.pitchX, Y: found.pitchY };
  // A failed reading becomes an empty object, which leaves `found` as it was and sets no
  // `rulerFixed`. Whatever was read replaces the fields of the same name.
  const read = await rulerOcrRead(ctx, chipDigitText, image, pitches).catch(() => ({}));
  return { ...found, ...read, ...(Object.keys(read).length > 0 && { rulerFixed: true }) };
}

function attempt<Result>(work: () => Result): Result | null {
  try {
    return work();
  } catch {
    return null;
  }
}

/**
 * Pitch isn't compared. With equal counts, origins 1 pixel apart are still the same lattice, while
 * 1.5 pixels on either axis make another.
 */
const differs = (a: GridGeometry, b: GridGeometry): boolean =>
  a.cols !== b.cols ||
  a.rows !== b.rows ||
  Math.max(Math.abs(a.originX - b.originX), Math.abs(a.originY - b.originY)) > 1;

function resultOf(
  { w, h, scale }: RgbImage,
  { cols, rows, originX, originY, pitchX, pitchY }: GridGeometry,
  { colours, declared, unverified }: ThinKey,
  grid: (string | null)[],
  ms: number,
): ThinResult {
  const keys = [...colours.keys()];
  // Needed only for codes without a declared quantity: a declared 14 stays 14 in the legend even
  // where the grid holds 13.
  const count = (code: string) => grid.filter((other) => other === code).length;
  const doubted = unverified.filter((code) => colours.has(code));
  return {
    ok: true,
    cols,
    rows,
    originX,
    originY,
    pitchX,
    pitchY,
    grid,
    filled: grid.filter(Boolean).length,
    legend: Object.fromEntries(keys.map((code) => [code, declared.get(code) ?? count(code)])),
    blockOf: Object.fromEntries(colours),
    ...(doubted.length > 0 && { legendUnverified: doubted }),
    legendQtyOcr: keys.filter((code) => declared.has(code)),
    route: 'thin-lane',
    lowConfidence: false,
    imageW: w,
    imageH: h,
    scale,
    ms,
    legendTrimmed: 0,
    edgeCleared: 0,
  };
}

import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { AxisCells, AxisLattice, PerAxis } from '../geometry/axis.ts';
import { type GridGeometry, geometryOf, gridOf, isLattice, type Located } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { phaseDistance } from '../math/numeric.ts';
import { rulerOcrRead } from '../rulers/four-sides.ts';
import { latticeBetweenRulers } from '../rulers/ruler-bands.ts';
import { cutsCodes } from './edges/printed-codes.ts';
import { findDoubledPitch } from './half-pitch.ts';

/** How far apart a lattice's lines are; without an origin they lie wherever the picture shows edges so far apart. */
export type KnownLines = Pick<GridGeometry, 'pitchX' | 'pitchY'> &
  Partial<Pick<GridGeometry, 'originX' | 'originY'>>;

export interface LocateOptions {
  /** Lines to look for cells between, in place of those that the models find. */
  lines?: KnownLines;
  /** How often the pitch was corrected so far. After the second time it stays. */
  corrections?: number;
  /** Look closer at small cells. */
  isClose?: boolean;
  /** The same picture as `softened`: of a photograph, the better one to look for lines on. */
  soft?: PixelImage;
}

export type LocateAgain = (opts: LocateOptions) => Promise<Located>;

interface Searched {
  ctx: EngineContext;
  sessions: Pick<ModelSessions, 'chipDigitText'> & Partial<Pick<ModelSessions, 'cell'>>;
  image: PixelImage;
}

/** Looks for signs that the lattice is wrong as a whole; a check that fails or finds nothing leaves it. */
export async function checkLattice(
  searched: Searched,
  loc: GridGeometry,
  opts: LocateOptions,
  locateAgain: LocateAgain,
): Promise<GridGeometry> {
  const corrected = await atFullPitch(searched, loc, opts, locateAgain);
  if (corrected) return corrected;
  if (opts.lines || opts.corrections) return loc;
  return (await betweenRulers(searched, loc)) ?? (await byRulerNumbers(searched, loc)) ?? loc;
}

async function attempt<Answer>(
  ctx: EngineContext,
  tag: string,
  check: () => Answer,
): Promise<Awaited<Answer> | null> {
  try {
    const answer = await check();
    trace(ctx, tag, () => JSON.stringify(answer ?? 'nothing'));
    return answer;
  } catch (error) {
    trace(ctx, tag, () => `failed: ${error}`);
    return null;
  }
}

/** Codes that can be read prove the lattice right, whatever else speaks against it. */
const cutsCodesOf = async (
  { sessions: { cell }, image }: Searched,
  loc: GridGeometry,
  next: GridGeometry,
): Promise<boolean> => cell !== undefined && cutsCodes(cell, image, loc, next);

/** What is found at twice the pitch where a lattice seems to have half of it. */
async function atFullPitch(
  searched: Searched,
  loc: GridGeometry,
  opts: LocateOptions,
  locateAgain: LocateAgain,
): Promise<GridGeometry | null> {
  const { ctx, image } = searched;
  const { lines, corrections = 0 } = opts;
  const mayBeHalf = !loc.isSure && corrections < 2 && (!lines || corrections > 0);
  if (!ctx.setting('GRID_PITCH2X') || !mayBeHalf) return null;
  const found = await attempt(ctx, 'PITCH2X', () => {
    const doubled = findDoubledPitch(image, loc);
    return doubled && locateAgain({ ...opts, lines: linesOf(doubled), corrections: corrections + 1 });
  });
  return isLattice(found) && !(await cutsCodesOf(searched, loc, found)) ? found : null;
}

async function betweenRulers(searched: Searched, loc: GridGeometry): Promise<GridGeometry | null> {
  const { ctx, image } = searched;
  if (!ctx.setting('RULER_GEOFIX')) return null;
  const measured = await attempt(ctx, 'RULERGEO', async () => {
    const between = latticeBetweenRulers(ctx, image, loc);
    return between && !(await cutsCodesOf(searched, loc, between)) ? between : null;
  });
  return measured && { ...geometryOf(gridOf(measured)), rulerFixed: true };
}

async function byRulerNumbers(
  { ctx, sessions: { chipDigitText: digits }, image }: Searched,
  loc: GridGeometry,
): Promise<GridGeometry | null> {
  if (!ctx.setting('RULER_OCR') || !digits) return null;
  const pitches = { X: loc.pitchX, Y: loc.pitchY };
  const printed = await attempt(ctx, 'RULER_OCR', () => rulerOcrRead(ctx, digits, image, pitches));
  return printed && adoptPrinted(image, loc, printed);
}

const linesOf = ({ X: [pitchX, originX], Y: [pitchY, originY] }: PerAxis<AxisLattice>): KnownLines => ({
  pitchX,
  pitchY,
  originX,
  originY,
});

/** Takes over each axis on which printed numbers contradict the lattice and are credible; null if none does. */
export function adoptPrinted(
  { w, h }: Pick<PixelImage, 'w' | 'h'>,
  loc: GridGeometry,
  printed: Partial<GridGeometry>,
): GridGeometry | null {
  const now = gridOf(loc);
  const read = gridOf(printed as GridGeometry);
  const columns = isCorrection(read.X, now.X, w);
  const rows = isCorrection(read.Y, now.Y, h);
  if (!columns && !rows) return null;
  const grid = { X: columns ? read.X : now.X, Y: rows ? read.Y : now.Y };
  return { ...geometryOf(grid), rulerFixed: rows, isCounted: true };
}

/** False for an axis that wasn't read, too: comparisons with undefined fail. */
function isCorrection(read: AxisCells, now: AxisCells, size: number): boolean {
  const margin = 0.6 * read.pitch;
  return (
    read.count >= 6 &&
    read.count <= 240 &&
    Math.abs(read.pitch - now.pitch) / now.pitch <= 0.05 &&
    read.origin > -margin &&
    read.origin + read.count * read.pitch < size + margin &&
    (read.count !== now.count || phaseDistance(read.origin, now.origin, now.pitch) >= 0.15 * now.pitch)
  );
}

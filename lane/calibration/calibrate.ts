import type { EngineContext } from '../core/context.ts';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { liesOnLines } from '../lattice/edges/on-lines.ts';
import { CLEAR, readingClearness } from './code-clearness.ts';
import { focusOnCodes } from './code-size.ts';
import { followPrint } from './follow-print.ts';
import { settleOrigin } from './origin.ts';

export interface Calibrated {
  loc: GridGeometry;
  /** The columns follow the codes' print, which had run away from the colours. */
  followsPrint: boolean;
}

/** Moves a found lattice to where the codes of its cells stand. The rows that rulers measured stay. */
export async function calibrate(
  { setting }: EngineContext,
  { cell }: Pick<ModelSessions, 'cell'>,
  image: PixelImage,
  found: GridGeometry,
  keepsOrigin: boolean,
): Promise<Calibrated> {
  const loc = await focusOnCodes(cell, image, found);
  if ((await readingClearness(cell, image, found)) >= CLEAR) return { loc, followsPrint: false };
  const rows = found.rulerFixed || setting('ROWCALIB_OFF') ? loc : await followPrint(cell, image, loc, 'Y');
  const both = setting('COLCALIB') ? await followPrint(cell, image, rows, 'X') : rows;
  const onPrint: GridGeometry =
    both === loc ? loc : { ...loc, codeDrift: [both.pitchX / loc.pitchX - 1, both.pitchY / loc.pitchY - 1] };
  // Only now: codes that run out of their cells are lost at one end or the other wherever the lattice begins.
  const isMovable = !found.rulerFixed && !keepsOrigin && !setting('OYCALIB_OFF');
  return {
    loc: isMovable ? await settleOnCodes(cell, image, onPrint) : onPrint,
    followsPrint: both !== rows,
  };
}

/**
 * Moves a lattice to where its codes are read best; small ones in a corner are in the middle of their cells only then. On
 * the chart's own lines it stays, and just the codes are looked for beside the middle.
 */
export async function settleOnCodes(
  cell: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<GridGeometry> {
  const moved = await settleOrigin(cell, image, loc);
  if (moved === loc) return loc;
  const { originX, originY, pitchX, pitchY } = loc;
  const codeShift = [(moved.originX - originX) / pitchX, (moved.originY - originY) / pitchY] as const;
  const settled = liesOnLines(image, loc) ? { ...loc, codeMargin: moved.codeMargin ?? 0, codeShift } : moved;
  return focusOnCodes(cell, image, settled);
}

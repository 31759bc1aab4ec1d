import { rescueByBeads } from '../../calibration/bead-rescue.ts';
import { calibrate, settleOnCodes } from '../../calibration/calibrate.ts';
import { focusOnCodes } from '../../calibration/code-size.ts';
import { followPrint } from '../../calibration/follow-print.ts';
import { settlePitch } from '../../calibration/printed-pitch.ts';
import { settleSize } from '../../calibration/printed-size.ts';
import { findReadable } from '../../calibration/readable-pitch.ts';
import { readingClearness } from '../../calibration/reading-direction.ts';
import type { EngineContext } from '../../core/context.ts';
import { showsStripes } from '../../image/screen-stripes.ts';
import { softened } from '../../image/soften.ts';
import type { GridGeometry, PixelImage } from '../../image/types.ts';
import { measureBend } from '../../lattice/bend/bend.ts';
import { GR } from '../../lattice/features.ts';
import type { LocateOptions } from '../../lattice/final-checks.ts';
import { isLattice, type Located } from '../../lattice/geometry.ts';
import { locate } from '../../lattice/locate.ts';
import { brightnessOf, settleLattice } from '../../lattice/settle.ts';
import { endAboveChips } from '../../legend/chips/swallowed.ts';
import { refuse } from '../assemble.ts';
import type { RecognitionRun, RunPicture } from '../state.ts';
import { findInFullSize } from './full-size.ts';
import { findInScale } from './large-cells.ts';
import { cutToSheet, flattened, standUpright } from './straighten.ts';

/** How much less clear codes may look by chance. */
const NOISE = 0.02;

/** Settles the chart's lattice: the one that a person confirmed, or the one found. */
export async function geometry(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { sessions, given, marks } = run;
  if (marks.grid) return;
  ctx.host.progress?.({ stage: 'lane:locate' });
  if (given) run.grid.loc = await settleGiven(run, given);
  else {
    const find = () => findLattice(ctx, run);
    let loc = await findInFullSize(ctx, run, await findOnSheet(run, find), find);
    if (isLattice(loc)) loc = await setUpright(ctx, run, loc);
    if (isLattice(loc)) {
      const { picture } = run;
      const locateAgain = locatorOf(ctx, sessions, picture);
      const onSharp = picture.taken ? [{ soft: picture }] : [];
      loc = (await findReadable(sessions.cell, picture, loc, locateAgain, onSharp)) ?? loc;
    }
    // A screen's stripes bend where it doesn't.
    const mayBend = run.picture.taken !== null && !showsStripes(run.picture);
    if (mayBend && isLattice(loc)) loc = await flatten(ctx, run, loc);
    if (!loc) return refuse(ctx, run, { reason: 'locate_failed' });
    if ('tooLarge' in loc) return refuse(ctx, run, { reason: 'grid_too_large', maxGrid: GR });
    const { picture } = run;
    const isPhoto = picture.taken !== null || isStraightScreen(picture, loc);
    const sized = loc.isSure
      ? { loc, isSizeDoubted: false }
      : await settleSize(ctx, sessions, picture, loc, isPhoto);
    const keepsOrigin = marks.keepsOrigin ?? false;
    Object.assign(run.grid, sized, await calibrate(ctx, sessions, picture, sized.loc, keepsOrigin));
  }
  if (ctx.setting('SWALLOW_STRIP') && ctx.setting('CHIP_ROUTE') !== 'off') {
    Object.assign(run.grid, await endAboveChips(ctx, sessions.cell, run.picture, run.grid.loc));
  }

  const maxCells = ctx.setting('SIZE_CAP_CELLS');
  const { cols, rows } = run.grid.loc;
  if (maxCells && cols * rows > maxCells) {
    refuse(ctx, run, { reason: 'grid_too_large', cols, rows, maxCells });
  }
}

/** Sets a picture upright by the codes in a lattice, and looks there for how far that reaches. */
async function setUpright(ctx: EngineContext, run: RecognitionRun, loc: GridGeometry): Promise<Located> {
  const upright = await standUpright(run.sessions.cell, run.picture, loc);
  if (upright.picture === run.picture) return loc;
  run.picture = upright.picture;
  const { pitchX, pitchY, originX, originY } = upright.loc;
  return locatorOf(ctx, run.sessions, run.picture)({ forceGeom: [pitchX, pitchY, originX, originY] });
}

/** Where a photographed sheet alone doesn't show a lattice, what was taken for its sides may have been the chart's. */
async function findOnSheet(run: RecognitionRun, find: () => Promise<Located>): Promise<Located> {
  const { picture } = run;
  run.picture = cutToSheet(picture);
  const found = await findInScale(run, find);
  if (found || run.picture.w * run.picture.h === picture.w * picture.h) return found;
  run.picture = picture;
  return find();
}

/** Codes that are so much clearer where a person laid the lattice tell that it was moved onto something else than lines. */
const RATHER = 1.5;

/**
 * A lattice laid by hand comes to lie on the chart's lines, unless it then cuts through the codes. Where none are drawn,
 * it follows the codes themselves.
 */
async function settleGiven(
  { sessions: { cell }, picture }: RecognitionRun,
  given: GridGeometry,
): Promise<GridGeometry> {
  const settled = settleLattice(brightnessOf(picture), given);
  const isMoved =
    (await readingClearness(cell, picture, given)) <=
    RATHER * (await readingClearness(cell, picture, settled));
  const rows = await followPrint(cell, picture, isMoved ? settled : given, 'Y');
  const onPrint = await followPrint(cell, picture, rows, 'X');
  return settleOnCodes(cell, picture, await focusOnCodes(cell, picture, onPrint));
}

/**
 * A bent sheet's lattice fits it in the middle only; laid flat, all its rows and columns are found. Since other things
 * than lines can be followed, too, its codes must be no less clear then.
 */
async function flatten(ctx: EngineContext, run: RecognitionRun, loc: GridGeometry): Promise<GridGeometry> {
  const { picture, sessions } = run;
  const bent = measureBend(picture, loc);
  if (!bent) return loc;
  const flat = flattened(picture, bent);
  const forceGeom = [loc.pitchX, loc.pitchY, loc.originX, loc.originY];
  const found = await locatorOf(ctx, sessions, flat)({ forceGeom });
  if (!isLattice(found)) return loc;
  const clearness = (image: PixelImage, on: GridGeometry) => readingClearness(sessions.cell, image, on);
  if ((await clearness(flat, found)) < (await clearness(picture, loc)) - NOISE) return loc;
  run.picture = flat;
  // Rows and columns that only now were found may lie further out than lines were followed.
  return found.cols > loc.cols || found.rows > loc.rows ? flatten(ctx, run, found) : found;
}

/** In smaller cells codes look like a screen's stripes. */
const LARGE_CELL = 24;

/** Whether a screen was photographed so straight that it didn't have to be set upright. */
const isStraightScreen = (picture: RunPicture, { pitchX, pitchY }: GridGeometry): boolean =>
  Math.min(pitchX, pitchY) >= LARGE_CELL && showsStripes(picture);

/** On a photographed screen its own dots would pass for lines, and hide the chart's. */
const withoutGrain = (picture: RunPicture): PixelImage => (picture.taken ? softened(picture) : picture);

const locatorOf =
  (ctx: EngineContext, sessions: RecognitionRun['sessions'], picture: RunPicture) =>
  (opts?: LocateOptions): Promise<Located> =>
    locate(ctx, sessions, picture.rgb, picture.w, picture.h, { soft: withoutGrain(picture), ...opts });

async function findLattice(
  ctx: EngineContext,
  { sessions, picture, grid, marks }: RecognitionRun,
): Promise<Located> {
  const locateWith = locatorOf(ctx, sessions, picture);
  const first = await locateWith();
  const loc = isLattice(first) ? await settlePitch(ctx, sessions, picture, first, locateWith) : first;
  const rescued = marks.byLines
    ? null
    : await rescueByBeads(ctx, sessions, withoutGrain(picture), loc, locateWith);
  grid.beadRescued = rescued !== null;
  if (rescued) return rescued;
  if (ctx.setting('FS_RETRY_OFF') || !isLattice(loc) || !isCollapsed(loc)) return loc;
  const retried = await locateWith({ fstepAdaptive: true });
  return isLattice(retried) && !isCollapsed(retried) ? retried : loc;
}

/** A grid in the image's very corner: most often a margin taken for cells. */
const isCollapsed = ({ originX, originY, pitchX, pitchY }: GridGeometry): boolean =>
  originX < 0.15 * pitchX && originY < 0.15 * pitchY;

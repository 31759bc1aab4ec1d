import { rescueByBeads } from '../../calibration/bead-rescue.ts';
import { clearerBy } from '../../calibration/code-clearness.ts';
import { settlePitch } from '../../calibration/printed-pitch.ts';
import { findReadable } from '../../calibration/readable-pitch.ts';
import type { EngineContext } from '../../core/context.ts';
import { type GridGeometry, isLattice, type Located } from '../../geometry/lattice.ts';
import { showsStripes } from '../../image/screen-stripes.ts';
import { softened } from '../../image/soften.ts';
import type { PixelImage } from '../../image/types.ts';
import { measureBend } from '../../lattice/bend/bend.ts';
import type { LocateOptions } from '../../lattice/final-checks.ts';
import { locate } from '../../lattice/locate.ts';
import type { RecognitionRun, RunPicture } from '../state.ts';
import { findInFullSize } from './full-size.ts';
import { findInScale } from './large-cells.ts';
import { withRoom } from './room.ts';
import { cutToSheet, flattened, standUpright } from './straighten.ts';

/** Looks at a lattice found so far, and may exchange the run's picture for one that shows the chart better. */
type Improvement = (ctx: EngineContext, run: RecognitionRun, loc: GridGeometry) => Promise<Located>;

const IMPROVEMENTS: readonly Improvement[] = [enlarge, setUpright, makeReadable, lookBeyond, layFlat];

/** Finds the chart's lattice; the run's picture is then the one on which it lies. */
export async function findLattice(ctx: EngineContext, run: RecognitionRun): Promise<Located> {
  let found = await findOnSheet(ctx, run);
  for (const improve of IMPROVEMENTS) {
    if (!isLattice(found)) break;
    found = await improve(ctx, run, found);
  }
  return found;
}

/** Where a photographed sheet alone doesn't show a lattice, what was taken for its sides may have been the chart's. */
async function findOnSheet(ctx: EngineContext, run: RecognitionRun): Promise<Located> {
  const { picture } = run;
  const find = () => findOnPicture(ctx, run);
  run.picture = cutToSheet(picture);
  const found = await findInScale(run, find);
  if (found || run.picture.w * run.picture.h === picture.w * picture.h) return found;
  run.picture = picture;
  return find();
}

function enlarge(ctx: EngineContext, run: RecognitionRun, loc: GridGeometry): Promise<Located> {
  return findInFullSize(ctx, run, loc, () => findOnPicture(ctx, run));
}

/** Sets a picture upright by the codes in a lattice, and looks there for how far that reaches. */
async function setUpright(ctx: EngineContext, run: RecognitionRun, loc: GridGeometry): Promise<Located> {
  const upright = await standUpright(run.sessions.cell, run.picture, loc);
  if (upright.picture === run.picture) return loc;
  run.picture = upright.picture;
  return locateNear(ctx, run, upright.loc);
}

async function makeReadable(ctx: EngineContext, run: RecognitionRun, loc: GridGeometry): Promise<Located> {
  const { picture, sessions } = run;
  const onSharp = picture.taken ? [{ soft: picture }] : [];
  const locateAgain = locatorOf(ctx, sessions, picture);
  const readable = await findReadable(sessions.cell, picture, loc, locateAgain, onSharp);
  return readable ? setUpright(ctx, run, readable) : loc;
}

/** Gives a lattice that runs into its picture's frame more room, and looks for cells there. */
async function lookBeyond(ctx: EngineContext, run: RecognitionRun, loc: GridGeometry): Promise<GridGeometry> {
  const wider = loc.isSure ? null : withRoom(run.picture, loc);
  if (!wider) return loc;
  run.picture = wider.picture;
  const found = await locateNear(ctx, run, wider.loc);
  return isLattice(found) && (found.cols > loc.cols || found.rows > loc.rows) ? found : wider.loc;
}

async function layFlat(ctx: EngineContext, run: RecognitionRun, loc: GridGeometry): Promise<Located> {
  // A screen's stripes bend where it doesn't.
  const mayBend = run.picture.taken !== null && !showsStripes(run.picture);
  return mayBend ? flatten(ctx, run, loc) : loc;
}

/** How much less clear codes may look by chance. */
const NOISE = 0.02;

/**
 * A bent sheet's lattice fits it in the middle only; laid flat, all its rows and columns are found. Since other things
 * than lines can be followed, too, its codes must be no less clear then.
 */
async function flatten(ctx: EngineContext, run: RecognitionRun, loc: GridGeometry): Promise<GridGeometry> {
  const { picture, sessions } = run;
  const bent = measureBend(picture, loc);
  if (!bent) return loc;
  const flat = flattened(picture, bent);
  const found = await locateNear(ctx, { sessions, picture: flat }, loc);
  if (!isLattice(found)) return loc;
  const gain = await clearerBy(sessions.cell, flat, picture, loc);
  if (gain < -NOISE) return loc;
  run.picture = flat;
  const further = await lookBeyond(ctx, run, found);
  // Rows and columns that only now were found, or can be read, may lie further out than lines were followed.
  const isDone = further.cols <= loc.cols && further.rows <= loc.rows && gain <= NOISE;
  return isDone ? further : flatten(ctx, run, further);
}

/** Looks how far a lattice reaches whose lines are known. */
function locateNear(
  ctx: EngineContext,
  { sessions, picture }: Pick<RecognitionRun, 'sessions' | 'picture'>,
  lines: GridGeometry,
): Promise<Located> {
  return locatorOf(ctx, sessions, picture)({ lines });
}

/** On a photographed screen its own dots would pass for lines, and hide the chart's. */
const withoutGrain = (picture: RunPicture): PixelImage => (picture.taken ? softened(picture) : picture);

const locatorOf =
  (ctx: EngineContext, sessions: RecognitionRun['sessions'], picture: RunPicture) =>
  (opts?: LocateOptions): Promise<Located> =>
    locate(ctx, sessions, picture, { soft: withoutGrain(picture), ...opts });

async function findOnPicture(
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
  const retried = await locateWith({ isClose: true });
  return isLattice(retried) && !isCollapsed(retried) ? retried : loc;
}

/** A grid in the image's very corner: most often a margin taken for cells. */
const isCollapsed = ({ originX, originY, pitchX, pitchY }: GridGeometry): boolean =>
  originX < 0.15 * pitchX && originY < 0.15 * pitchY;

import { type EngineContext, trace } from '../core/context.ts';
import { leastLead, pitchLead } from '../core/run-state.ts';
import type { ModelSessions } from '../core/sessions.ts';
import {
  type AxisCells,
  type AxisLattice,
  type Box,
  isSameBox,
  type Lattice,
  type PerAxis,
  SIDES,
} from '../geometry/axis.ts';
import { cutOut, isSquare, type LineScores, type Located } from '../geometry/lattice.ts';
import { showsStripes } from '../image/screen-stripes.ts';
import type { PixelImage } from '../image/types.ts';
import { findInParts } from './clearest-part.ts';
import { findCommonPitch } from './common-pitch.ts';
import { extendOverLines } from './edges/line-extend.ts';
import { blankAround, findLargerPart } from './edges/parted.ts';
import { settleEdges } from './edges/settle-edges.ts';
import { checkLattice, type KnownLines, type LocateOptions } from './final-checks.ts';
import { axesOf, coverPicture, followClearAxis, rescueStrip } from './full-lattice.ts';
import { exportCells } from './gridcrop.ts';
import { gridnetAxis } from './gridnet.ts';
import { isFlat, type JudgedCells, judgeCells } from './judge-cells.ts';
import { movedOntoLines } from './line-phase.ts';
import { refitToLines } from './line-refit.ts';
import { type AxisScan, scanAxis } from './scan.ts';
import { findByBeads } from './unlined/bead-pitch.ts';
import { refitUnlined } from './unlined/bead-refit.ts';

/** The boundary model was right wherever it was so sure of a chart's edges, and its lines begin and end there, too. */
const RATHER_CLEAR = 2;
/** On photographs, whose lines moiré and noise hide, it was right where it was so sure alone. */
const CLEAR_ON_PHOTO = 2.5;
const SURE_PITCH = 0.45;
/** With less of a lead the pitch is as often wrong as right. */
const UNSURE_PITCH = 0.3;
/** Cells that moved by more of their length may hold something else than the boundary model saw. */
const SAME_CELL = 0.25;
/** Larger lattices teach a model nothing new. */
const EXPORT_MAX = 241;

/** The last one tells beads from other things in lines; without it the box found stands. */
export type LocatorModels = Pick<ModelSessions, 'grid' | 'gridOld' | 'bound' | 'gridcrop' | 'chipDigitText'> &
  Partial<Pick<ModelSessions, 'cell'>>;

/** What stays the same when a search starts again with another pitch. */
interface View {
  ctx: EngineContext;
  sessions: LocatorModels;
  image: PixelImage;
  /** The same for those who look at single pixels, in search of lines. */
  soft: PixelImage;
  scans: PerAxis<AxisScan>;
}

interface Search extends View {
  axes: PerAxis<AxisLattice>;
  /** The axes were fitted to the chart's beads. */
  isFitted?: true;
}

/** Finds the lattice of a chart's cells in a picture. */
export async function locate(
  ctx: EngineContext,
  sessions: LocatorModels,
  image: PixelImage,
  opts: LocateOptions = {},
): Promise<Located> {
  const { soft = image } = opts;
  const scans = { X: scanAxis(soft, 'X'), Y: scanAxis(soft, 'Y') };
  const view = { ctx, sessions, image, soft, scans };
  const found = await findAxes(view, opts.lines !== undefined);
  return found && locateOn({ ...view, ...found }, opts);
}

/** The pitches of a picture's columns and rows, by its lines, or where those leave doubt by its beads or a clearer part. */
async function findAxes(view: View, isForced: boolean): Promise<Pick<Search, 'axes' | 'isFitted'> | null> {
  const { ctx, sessions, image, soft, scans } = view;
  const X = await gridnetAxis(ctx, sessions, scans.X, 'X');
  const Y = await gridnetAxis(ctx, sessions, scans.Y, 'Y');
  const both = X && Y && { X, Y };
  // A photograph's grain has edges, too.
  if (isFlat(view)) {
    const isUnsure = !isForced && pitchLead(ctx.run) < UNSURE_PITCH;
    const byBeads = isUnsure ? findByBeads(image) : null;
    trace(ctx, 'BEADS', () => JSON.stringify(byBeads));
    if (byBeads) return { axes: byBeads, isFitted: true };
    const axes = followClearAxis(scans, { X, Y }, ctx.run.pitchLeads);
    return axes && { axes };
  }
  // Codes or rings may pass for lines along one axis only.
  const isLikely = both && isSquare({ pitchX: both.X[0], pitchY: both.Y[0] });
  const isUnsure = !isForced && (!isLikely || leastLead(ctx.run) < UNSURE_PITCH);
  // A sheet that was photographed from a seat looks shorter than it is; before a screen one sits straight.
  const common = isUnsure && showsStripes(image) ? findCommonPitch(image) : null;
  trace(ctx, 'COMMON', () => JSON.stringify(common));
  if (common) return { axes: common };
  const closer = isUnsure ? await findInParts(ctx, sessions, soft) : null;
  trace(ctx, 'PARTS', () => JSON.stringify({ both, closer }));
  const isCloser = closer && (closer.lead >= UNSURE_PITCH || !both || isSquarer(closer.axes, both));
  const axes = isCloser ? closer.axes : both;
  return axes && { axes };
}

/** Of two unsure pairs of axes, the one that makes cells square is hardly so by chance. */
const isSquarer = (one: PerAxis<AxisLattice>, other: PerAxis<AxisLattice>): boolean => {
  const stretch = ({ X: [x], Y: [y] }: PerAxis<AxisLattice>) => Math.abs(Math.log(x / y));
  return stretch(one) < stretch(other);
};

async function locateOn(search: Search, opts: LocateOptions): Promise<Located> {
  const { ctx, image } = search;
  const known = opts.lines ?? linesFrom(ctx.setting('LOC_FORCE_GEOM'));
  const whole = coverWhole(search, known, opts);
  if (ctx.setting('GRIDCROP_EXPORT') && Math.max(whole.X.count, whole.Y.count) <= EXPORT_MAX) {
    await exportCells(ctx, image, whole).catch(() => {});
  }
  const judged = await judgeCells(search, whole, opts.isClose);
  if (!judged || 'tooLarge' in judged) return judged;
  const { onLines, onBeads } = refit(search, judged, known !== null);
  if (!isNear(onLines, onBeads, judged.maskBox)) {
    const fitted = { X: phaseOf(onBeads.X), Y: phaseOf(onBeads.Y) };
    return locateOn({ ...search, axes: fitted, isFitted: true }, opts);
  }
  return endChart(search, { ...judged, lattice: onBeads }, opts);
}

/** Lines as a row of numbers tells them: two pitches, perhaps with two origins. */
export function linesFrom([pitchX, pitchY, originX, originY]: readonly number[]): KnownLines | null {
  if (pitchX === undefined) return null;
  return { pitchX, pitchY, ...(originY !== undefined && { originX, originY }) };
}

/** The axes found, or those of known lines, as a lattice over the whole picture. */
function coverWhole(search: Search, known: KnownLines | null, opts: LocateOptions): Lattice {
  const { ctx, image, scans } = search;
  if (known) trace(ctx, 'LOC_FORCE', () => JSON.stringify(known));
  const axes = known ? axesOf(known, scans, search.axes) : search.axes;
  const mayBeStrip = !ctx.setting('STRIP_RESCUE_OFF') && !opts.corrections;
  const covering = coverPicture(
    ctx,
    image,
    mayBeStrip ? rescueStrip(ctx, isFlat(search) ? image : null, scans, axes) : axes,
  );
  const mayBeBeside = isFlat(search) && !known && !search.isFitted;
  return mayBeBeside ? coverPicture(ctx, image, movedOntoLines(image, covering)) : covering;
}

/** Fits a lattice to the lines around the chart's cells, and where there are none to its beads. */
function refit(
  { ctx, image, scans, isFitted }: Search,
  { lattice, printedBox, maskBox }: JudgedCells,
  isForced: boolean,
): { onLines: Lattice; onBeads: Lattice } {
  if (ctx.setting('LINE_REFINE_OFF')) return { onLines: lattice, onBeads: lattice };
  const onLines = isFitted && !isForced ? lattice : refitToLines(ctx, scans, lattice, printedBox);
  const onBeads = isFitted || isForced ? onLines : refitUnlined(image, lattice, onLines, maskBox);
  return { onLines, onBeads };
}

/** Settles where the chart ends on its lattice, and looks at that once more as a whole. */
async function endChart(search: Search, judged: JudgedCells, opts: LocateOptions): Promise<Located> {
  const { ctx, sessions, image } = search;
  const { lattice, maskBox } = judged;
  const chart = {
    ctx,
    cell: sessions.cell,
    image,
    isPhoto: !isFlat(search),
    isFitted: search.isFitted === true,
  };
  const ended = await settleEdges(chart, lattice, likelyBox(ctx, image, judged), judged);
  const part = isFlat(search) && ended.hasLines ? findLargerPart(image, lattice, ended.box) : null;
  // Each of two charts has lines of its own.
  if (part) {
    const alone = blankAround(image, lattice, part);
    return locate(ctx, sessions, alone, { ...opts, soft: alone });
  }
  const isAsModelled = isSameBox(ended.box, maskBox);
  const isBorneOut = ended.isLined && isAsModelled;
  const isAgreed = chart.isPhoto
    ? isAsModelled && judged.clearness >= CLEAR_ON_PHOTO
    : isBorneOut && judged.clearness >= RATHER_CLEAR;
  const loc = {
    ...cutOut(lattice, ended.box),
    // Without lines, codes that stand closer than their beads may have been taken for the pitch.
    isSure: (ended.isFramed || (isBorneOut && ended.isClear)) && pitchLead(ctx.run) >= SURE_PITCH,
    isAgreed,
    modelled: cutOut(lattice, maskBox),
    // Bare paper between a flat chart's lines and its title tells more.
    ...(chart.isPhoto && judged.scores && { lineScores: placed(judged.scores, lattice) }),
  };
  return checkLattice(search, loc, opts, (again) => locateOn(search, again));
}

const placed = (scores: PerAxis<Float32Array>, { X, Y }: Lattice): PerAxis<LineScores> => ({
  X: { ...X, scores: scores.X },
  Y: { ...Y, scores: scores.Y },
});

/**
 * The box to settle the chart's edges from. The printed one tells well where there are lines, but is misled by blank rows
 * inside a figure and by tinted paper.
 */
function likelyBox(
  ctx: EngineContext,
  image: PixelImage,
  { lattice, maskBox, printedBox }: JudgedCells,
): Box {
  const { setting } = ctx;
  trace(ctx, 'BOUND_RAW', () => `${JSON.stringify(printedBox)}, ${JSON.stringify(maskBox)}`);
  if (!setting('BOUND_HEUR')) return maskBox;
  const mayGrow = setting('LINE_EXT') && !setting('LINE_REFINE_OFF');
  return mayGrow ? extendOverLines(image, lattice, printedBox) : printedBox;
}

const phaseOf = ({ pitch, origin }: AxisCells): AxisLattice => [pitch, origin];

/** Whether a lattice that was fitted to a picture still has the same cells in a box. */
const isNear = (before: Lattice, fitted: Lattice, box: Box): boolean =>
  SIDES.every(({ axis, end }) => {
    const place = ({ [axis]: { origin, pitch } }: Lattice) => origin + (box[axis][end] + end) * pitch;
    return Math.abs(place(before) - place(fitted)) <= SAME_CELL * before[axis].pitch;
  });

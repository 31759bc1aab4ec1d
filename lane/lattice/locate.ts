import { type EngineContext, trace } from '../core/context.ts';
import { leastLead, pitchLead } from '../core/run-state.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { PixelImage } from '../image/types.ts';
import {
  type AxisCells,
  type AxisLattice,
  type Box,
  isSameBox,
  type Lattice,
  type PerAxis,
  SIDES,
} from './axis.ts';
import { findInParts } from './clearest-part.ts';
import { moveEdgesToBeads } from './edges/box-edges.ts';
import { extendOverLines } from './edges/line-extend.ts';
import { fitCanvas, isCutOff } from './edges/lined-box.ts';
import { blankAround, findLargerPart } from './edges/parted.ts';
import { settleEdges } from './edges/settle-edges.ts';
import { buildFeatures } from './features.ts';
import { adaptiveStep, createFillTest, logEdgeCells } from './fill.ts';
import { checkLattice, type LocateOptions } from './final-checks.ts';
import { coverPicture, followClearAxis, forceAxes, rescueStrip } from './full-lattice.ts';
import { cutOut, type Located, type TooLarge } from './geometry.ts';
import { cropByModel, exportCells, findLargeBox } from './gridcrop.ts';
import { gridnetAxis } from './gridnet.ts';
import { movedOntoLines } from './line-phase.ts';
import { refitToLines } from './line-refit.ts';
import { findMaskBox } from './mask-box.ts';
import { type AxisScan, scanAxis } from './scan.ts';
import { findByBeads } from './unlined/bead-pitch.ts';
import { refitUnlined } from './unlined/bead-refit.ts';

/** The boundary model was right wherever it was so sure of a chart's edges, and its lines begin and end there, too. */
const RATHER_CLEAR = 2;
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
interface Search {
  ctx: EngineContext;
  sessions: LocatorModels;
  image: PixelImage;
  /** The same for those who look at single pixels, in search of lines. */
  soft: PixelImage;
  scans: PerAxis<AxisScan>;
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
  const X = await gridnetAxis(ctx, sessions, scans.X, 'X');
  const Y = await gridnetAxis(ctx, sessions, scans.Y, 'Y');
  const search = { ctx, sessions, image, soft, scans };
  // A photograph's grain has edges, too.
  const mayShowBeads = isFlat(search) && !opts.forceGeom;
  const axes = mayShowBeads && pitchLead(ctx.run) < UNSURE_PITCH ? findByBeads(image) : null;
  trace(ctx, 'BEADS', () => JSON.stringify(axes));
  if (axes) return locateOn({ ...search, axes, isFitted: true }, opts);
  const whole = isFlat(search) ? followClearAxis(scans, { X, Y }, ctx.run.gridArb) : X && Y && { X, Y };
  const lead = whole ? leastLead(ctx.run) : 0;
  const closer =
    isFlat(search) || opts.forceGeom || lead >= UNSURE_PITCH ? null : await findInParts(ctx, sessions, soft);
  trace(ctx, 'PARTS', () => JSON.stringify({ whole, lead, closer }));
  const isCloser = closer && (closer.lead >= UNSURE_PITCH || !whole || isSquarer(closer.axes, whole));
  const clearest = isCloser ? closer.axes : whole;
  return clearest && locateOn({ ...search, axes: clearest }, opts);
}

/** Of two unsure pairs of axes, the one that makes cells square is hardly so by chance. */
const isSquarer = (one: PerAxis<AxisLattice>, other: PerAxis<AxisLattice>): boolean => {
  const stretch = ({ X: [x], Y: [y] }: PerAxis<AxisLattice>) => Math.abs(Math.log(x / y));
  return stretch(one) < stretch(other);
};

async function locateOn(search: Search, opts: LocateOptions): Promise<Located> {
  const { ctx, sessions, image } = search;
  const { setting } = ctx;
  const forced = opts.forceGeom ?? setting('LOC_FORCE_GEOM');
  if (forced.length) trace(ctx, 'LOC_FORCE', () => forced.join());
  let axes = forceAxes(search.scans, search.axes, forced);
  if (!setting('STRIP_RESCUE_OFF') && !opts._p2x)
    axes = rescueStrip(ctx, isFlat(search) ? image : null, search.scans, axes);
  const covering = coverPicture(ctx, image, axes);
  const mayBeBeside = isFlat(search) && !forced.length && !search.isFitted;
  const whole = mayBeBeside ? coverPicture(ctx, image, movedOntoLines(image, covering)) : covering;
  if (setting('GRIDCROP_EXPORT') && Math.max(whole.X.count, whole.Y.count) <= EXPORT_MAX) {
    await exportCells(ctx, image, whole).catch(() => {});
  }
  const judged = await judgeCells(search, whole, opts);
  if (!judged || 'tooLarge' in judged) return judged;
  const { maskBox } = judged;
  let { lattice, printedBox: box } = judged;
  if (!setting('LINE_REFINE_OFF')) {
    const isForced = forced.length > 0;
    const onLines = search.isFitted && !isForced ? lattice : refitToLines(ctx, search.scans, lattice, box);
    lattice = search.isFitted || isForced ? onLines : refitUnlined(image, lattice, onLines, maskBox);
    if (!isNear(onLines, lattice, maskBox)) {
      const fitted = { X: phaseOf(lattice.X), Y: phaseOf(lattice.Y) };
      return locateOn({ ...search, axes: fitted, isFitted: true }, opts);
    }
    if (setting('LINE_EXT')) {
      box = extendOverLines(image, lattice, box);
      trace(ctx, 'LINEREFINE', () => JSON.stringify(box));
    }
  }
  if (!setting('BOUND_HEUR')) {
    // That box tells well where lines are printed, but is misled by blank rows inside a figure and by tinted paper.
    trace(ctx, 'BOUND_RAW', () => `${JSON.stringify(box)} -> ${JSON.stringify(maskBox)}`);
    box = maskBox;
  }
  const chart = {
    ctx,
    cell: sessions.cell,
    image,
    isPhoto: !isFlat(search),
    isFitted: search.isFitted === true,
  };
  const ended = await settleEdges(chart, lattice, box, judged.clearness);
  const part = isFlat(search) && ended.hasLines ? findLargerPart(image, lattice, ended.box) : null;
  if (part) {
    // Each of two charts has lines of its own.
    return locate(ctx, sessions, blankAround(image, lattice, part), opts);
  }
  const isBorneOut = ended.isLined && isSameBox(ended.box, maskBox);
  const loc = {
    ...cutOut(lattice, ended.box),
    // Without lines, codes that stand closer than their beads may have been taken for the pitch.
    isSure: (ended.isFramed || (isBorneOut && ended.isWhole)) && pitchLead(ctx.run) >= SURE_PITCH,
    isAgreed: ended.isCrossed || (isBorneOut && judged.clearness >= RATHER_CLEAR),
    modelled: cutOut(lattice, maskBox),
  };
  return checkLattice(ctx, sessions, image, loc, opts, (again) => locateOn(search, again));
}

/** Photographs are looked at in a softened copy, too. */
const isFlat = ({ image, soft }: Pick<Search, 'image' | 'soft'>): boolean => soft.rgb === image.rgb;

const phaseOf = ({ pitch, origin }: AxisCells): AxisLattice => [pitch, origin];

/** Whether a lattice that was fitted to a picture still has the same cells in a box. */
const isNear = (before: Lattice, fitted: Lattice, box: Box): boolean =>
  SIDES.every(({ axis, end }) => {
    const place = ({ [axis]: { origin, pitch } }: Lattice) => origin + (box[axis][end] + end) * pitch;
    return Math.abs(place(before) - place(fitted)) <= SAME_CELL * before[axis].pitch;
  });

interface JudgedCells {
  /** The part of the picture's lattice that was judged. */
  lattice: Lattice;
  /** The cells that belong to the chart. */
  maskBox: Box;
  /** Those that surely have printed lines. */
  printedBox: Box;
  /** How sure the boundary model is of where the chart begins and ends. */
  clearness: number;
}

/** Only the model for single columns and rows can judge a chart larger than the other one's canvas. */
async function judgeCells(
  search: Search,
  whole: Lattice,
  opts: LocateOptions,
): Promise<JudgedCells | TooLarge | null> {
  const { ctx, sessions, soft } = search;
  const lattice = fitCanvas(soft, whole);
  const features = lattice && buildFeatures(soft, lattice);
  const found = features && (await findMaskBox(sessions.bound, features));
  if (features && !found) return null;
  if (found && !isCutOff(whole, lattice, found.box)) {
    const { box: maskBox } = found;
    trace(ctx, 'BOUND', () => JSON.stringify(maskBox));
    const printedBox = await findPrintedBox(search, lattice, features, maskBox, opts);
    return { lattice, maskBox, printedBox, clearness: found.clearness };
  }
  const box = sessions.gridcrop && (await findLargeBox(sessions.gridcrop, soft, whole));
  trace(ctx, 'BOUND', () => `larger than the canvas: ${JSON.stringify(box)}`);
  if (!box) return { tooLarge: true, gc2: whole.X.count, gr2: whole.Y.count };
  return { lattice: whole, maskBox: box, printedBox: box, clearness: 0 };
}

/** The boundary model's box, its edges moved to where beads begin and judged once more by a second model. */
async function findPrintedBox(
  { ctx, sessions, soft: image }: Search,
  lattice: Lattice,
  features: Float32Array,
  maskBox: Box,
  opts: LocateOptions,
): Promise<Box> {
  const fixed = ctx.setting('FILL_STEP');
  const step = (pitch: number) => (fixed > 0 ? fixed : opts.fstepAdaptive ? adaptiveStep(pitch) : 2);
  const filled = createFillTest(image, lattice, step);
  const edges = moveEdgesToBeads(ctx, maskBox, lattice, filled);
  if (ctx.setting('EDGE_DBG')) logEdgeCells(ctx.host, image, lattice, edges.box);
  if (!sessions.gridcrop || ctx.setting('GRIDCROP_OFF')) return edges.box;
  try {
    return await cropByModel(ctx, sessions.gridcrop, { image, lattice, features, filled, ...edges });
  } catch (error) {
    trace(ctx, 'GRIDCROP', () => `failed: ${error}`);
    return edges.box;
  }
}

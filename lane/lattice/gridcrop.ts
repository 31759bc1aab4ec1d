import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSession } from '../core/sessions.ts';
import {
  type Axis,
  type AxisCells,
  BOTTOM,
  type Box,
  copyBox,
  inward,
  type Lattice,
  other,
  SIDES,
  type Side,
  type Span,
  spanLength,
  strides,
} from '../geometry/axis.ts';
import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { BLANK_T } from './edges/box-edges.ts';
import { buildFeatures, CHANNELS, cropFeatures } from './features.ts';
import { countFilled, type FillTest } from './fill.ts';
import { logistic } from './profiles.ts';

/** The share of its old width and of its old height that a box must keep. */
const SIDE_MIN = 0.45;
/** A prediction that moves an edge by this much is no matter of rounding any more. */
const BIG_MOVE = 3;
/** One direction can't gain more lines than this. */
const CHAIN_MAX = 8;
/** An added line must continue the grid's lines at least this well, compared with the old edge. */
const REL_T = 0.7;
/** The step of brightness across a printed line. */
const INK_STEP = 25;

/** What the stage is given: a box, where its edges were let out over thin lines, and the picture's evidence. */
export interface CropQuestion {
  image: PixelImage;
  lattice: Lattice;
  /** What the boundary model saw of the lattice. */
  features: Float32Array;
  box: Box;
  rescued: Box;
  filled: FillTest;
}

interface Prediction {
  box: Box;
  conf: number;
}

/** Lets a second model judge every row and column; answers its box where the evidence agrees, else the old one. */
export async function cropByModel(
  ctx: EngineContext,
  model: ModelSession,
  question: CropQuestion,
): Promise<Box> {
  const prediction = await predictBox(model, question);
  if (!prediction) return question.box;
  const accepted =
    isSure(ctx, prediction, question.box) &&
    !isOverCrop(ctx, prediction.box, question) &&
    !dropsBeads(ctx, prediction.box, question);
  trace(ctx, 'GRIDCROP', () => `${accepted ? 'taken' : 'refused'} ${JSON.stringify(prediction)}`);
  return accepted ? extendOverEvidence(ctx, prediction.box, question) : question.box;
}

/** Keeps what the model would see of a chart, to train one on: the features, and the cells they belong to. */
export async function exportCells({ host, setting }: EngineContext, image: PixelImage, lattice: Lattice) {
  const X = wholeCells(lattice.X);
  const Y = wholeCells(lattice.Y);
  const path = `${setting('GRIDCROP_DIR')}/${setting('GRIDCROP_ID')}`;
  const features = buildFeatures(image, { X, Y }, { columns: X.count, rows: Y.count });
  await host.files?.write?.(`${path}.f32`, new Uint8Array(features.buffer));
  await host.files?.write?.(`${path}.json`, JSON.stringify({ dims: [CHANNELS, Y.count, X.count], X, Y }));
}

/** The lattice without the cell that the picture's edge cuts: so the model was trained. */
function wholeCells({ pitch, origin, count }: AxisCells): AxisCells {
  const cut = origin < 0 ? 1 : 0;
  return { pitch, origin: origin + cut * pitch, count: count - cut };
}

async function predictBox(
  model: ModelSession,
  { lattice, features }: CropQuestion,
): Promise<Prediction | null> {
  const whole = { X: wholeCells(lattice.X), Y: wholeCells(lattice.Y) };
  const left = lattice.X.count - whole.X.count;
  const top = lattice.Y.count - whole.Y.count;
  return judgeLines(model, lattice, cropFeatures(features, left, top, whole.X.count, whole.Y.count));
}

/** The box of a chart's cells in a lattice of any size. */
export async function findLargeBox(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
): Promise<Box | null> {
  const whole = { X: wholeCells(lattice.X), Y: wholeCells(lattice.Y) };
  const features = buildFeatures(image, whole, { columns: whole.X.count, rows: whole.Y.count });
  return (await judgeLines(model, lattice, features))?.box ?? null;
}

/** Has every column and row judged; `features` describe the lattice's whole cells only. */
async function judgeLines(
  model: ModelSession,
  { X, Y }: Lattice,
  features: Float32Array,
): Promise<Prediction | null> {
  const [columnCount, rowCount] = [wholeCells(X).count, wholeCells(Y).count];
  const { col_logits, row_logits } = await model.run({
    feat: { data: features, dims: [1, CHANNELS, rowCount, columnCount] },
  });
  const columns = spanOf(col_logits.data);
  const rows = spanOf(row_logits.data);
  if (!columns || !rows) return null;
  const shift = ([first, last]: Span, cells: number): Span => [first + cells, last + cells];
  return {
    box: { X: shift(columns.span, X.count - columnCount), Y: shift(rows.span, Y.count - rowCount) },
    conf: Math.min(columns.conf, rows.conf),
  };
}

/** From the first to the last line that is rather inside than outside, and how clearly the model parts them. */
function spanOf(logits: Float32Array): { span: Span; conf: number } | null {
  const first = logits.findIndex((logit) => logit > 0);
  const last = logits.findLastIndex((logit) => logit > 0);
  if (last - first < 1) return null;
  let inside = 0;
  let outside = 0;
  logits.forEach((logit, i) => {
    if (i >= first && i <= last) inside += logistic(logit);
    else outside += logistic(logit);
  });
  const size = last - first + 1;
  return {
    span: [first, last],
    conf: Math.min(inside / size, 1 - outside / Math.max(1, logits.length - size)),
  };
}

const outwardMove = (side: Side, from: Box, to: Box): number =>
  (from[side.axis][side.end] - to[side.axis][side.end]) * inward(side);

/** Big changes need less certainty than small ones, which are easily wrong; growing on all sides needs least. */
function isSure({ setting }: EngineContext, { box, conf }: Prediction, old: Box): boolean {
  const moves = SIDES.map((side) => outwardMove(side, old, box));
  const needed = setting('GRIDCROP_CONF');
  if (!moves.some((move) => Math.abs(move) >= BIG_MOVE)) return conf >= Math.min(0.97, needed + 0.05);
  return conf >= needed || (conf >= setting('GRIDCROP_CONF_LO') && moves.every((move) => move >= 0));
}

function isOverCrop({ setting }: EngineContext, box: Box, { lattice, box: old }: CropQuestion): boolean {
  const fits = (axis: Axis) =>
    box[axis][0] >= 0 &&
    box[axis][1] < lattice[axis].count &&
    spanLength(box[axis]) >= SIDE_MIN * spanLength(old[axis]);
  const area = ({ X, Y }: Box) => spanLength(X) * spanLength(Y);
  return !fits('X') || !fits('Y') || area(box) < setting('GRIDCROP_AREA') * area(old);
}

/** Whether the new box leaves out a line with beads on it; in a zone of thin lines, one bead is enough. */
function dropsBeads(
  { setting }: EngineContext,
  box: Box,
  { box: old, rescued, filled }: CropQuestion,
): boolean {
  const drops = (axis: Axis): boolean => {
    for (let line = old[axis][0]; line <= old[axis][1]; line++) {
      if (line >= box[axis][0] && line <= box[axis][1]) continue;
      const isThin = line < rescued[axis][0] || line > rescued[axis][1];
      if (countFilled(filled, axis, line, old[other(axis)]) >= (isThin ? 1 : setting('TRIM_T'))) return true;
    }
    return false;
  };
  return drops('X') || drops('Y');
}

/** The predicted box, but grown only as far as each added line shows thin beads or continues the grid's lines. */
function extendOverEvidence(ctx: EngineContext, box: Box, question: CropQuestion): Box {
  const { box: old } = question;
  const result = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    const added = outwardMove(side, old, box);
    if (added <= 0) continue;
    const accepted = countAccepted(ctx, side, added, question);
    trace(ctx, 'CHAIN-DBG', () => `${axis}${end}: ${accepted} of ${added}`);
    result[axis][end] = old[axis][end] - inward(side) * accepted;
  }
  trace(ctx, 'GRIDCROP-CHAIN', () => JSON.stringify(result));
  return result;
}

function countAccepted(
  { setting }: EngineContext,
  side: Side,
  added: number,
  question: CropQuestion,
): number {
  if (added > CHAIN_MAX) return 0;
  const { box, filled } = question;
  const { axis, end } = side;
  const edge = box[axis][end];
  const lineMin = Math.max(setting('GRIDCROP_LINE_T'), REL_T * continuation(question, axis, edge));
  let sparseSeen = false;
  let blankRun = 0;
  for (let n = 0; n < added; n++) {
    const line = edge - inward(side) * (n + 1);
    const count = countFilled(filled, axis, line, box[other(axis)]);
    const isDense = count >= setting('TRIM_T');
    // The old box would have grown over a dense line by itself: here it is junk, or the lattice is off.
    if (isDense && !sparseSeen) return n;
    if (count > BLANK_T && !isDense) {
      sparseSeen = true;
      blankRun = 0;
    } else {
      // Below the grid, legends continue its lines.
      if (side === BOTTOM || continuation(question, axis, line) < lineMin) return n;
      if (++blankRun > setting('GRIDCROP_BLANK_RUN')) return n;
    }
  }
  return added;
}

/** The share of the box's inner grid lines that run on through a row ("Y") or column ("X"). */
function continuation({ image, lattice, box }: CropQuestion, axis: Axis, line: number): number {
  const { rgb, w, h } = image;
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const place = (of: Axis, index: number) => Math.round(lattice[of].origin + index * lattice[of].pitch);
  const start = place(axis, line);
  const end = place(axis, line + 1);
  if (start < 1 || end >= size - 1 || end - start < 8) return 0;
  const [first, last] = box[other(axis)];
  let tested = 0;
  let running = 0;
  for (let i = first + 1; i <= last; i++) {
    const across = place(other(axis), i);
    if (across < 1 || across >= acrossSize - 1) continue;
    tested++;
    for (let along = start + 3; along <= end - 3; along++) {
      const i = (along * step + across * acrossStep) * 3;
      if (Math.abs(luma709(rgb, i + 3 * acrossStep) - luma709(rgb, i - 3 * acrossStep)) >= INK_STEP) {
        running++;
        break;
      }
    }
  }
  return tested ? running / tested : 0;
}

import type { EngineContext } from '../core/context.ts';
import type { OcrRead } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import type { Axis, AxisCells } from '../lattice/axis.ts';
import { gridOf } from '../lattice/geometry.ts';
import { median } from '../math/numeric.ts';
import {
  boundedShortSide,
  detectText,
  type NativeDetector,
  type Region,
  SHORT_SIDE,
  type TextBox,
} from '../text/detect.ts';
import { ppRecBatch, type TextSessions } from '../text/read.ts';
import type { Side } from './four-sides.ts';
import { arithFit, parseNum, type RailFit } from './rail-fit.ts';

export interface SideTiming {
  side: Side;
  mode: 'edge' | 'margin';
  detectionMs: number;
  readMs: number;
  cropsRead: number;
  cropsSkipped: number;
}

export interface TextRulerOptions {
  /** Expected pitches; 0 for none. */
  pHintX?: number;
  pHintY?: number;
  nativeReadBoxes?: (boxes: readonly TextBox[]) => Promise<OcrRead[]>;
  nativeDet?: NativeDetector;
  /** A lattice measured on the chart's lines, and on which sides a ruler was seen to fit it: top, bottom, left, right. */
  lineSeed?: GridGeometry;
  lineChecks?: readonly boolean[];
  /** Leave an axis with only one such side for last. */
  narrowFirst?: boolean;
  readSideBoxes?: (boxes: readonly TextBox[], side: Side) => Promise<OcrRead[]>;
  /** Leave out crops that can't change the answer. */
  limitRulerReads?: boolean;
  profile?: { sides: SideTiming[] };
  readAllOpposing?: boolean;
  onlyVerifiedSides?: boolean;
}

/** What the reading of one chart's sides shares. */
export interface RulerRun {
  ctx: EngineContext;
  sessions: TextSessions;
  vocab: readonly string[];
  image: PixelImage;
  opts: TextRulerOptions;
  confirmed: Record<Side, boolean>;
  /** The axis with a single confirmed side, when the other one has two. */
  narrow: Axis | null;
  fits: Partial<Record<Side, RailFit>>;
  savedWeak: number;
  savedOpposing: number;
}

export interface SideRequest {
  side: Side;
  box: Region;
  hint: number;
  /** The band was cut along the grid's edge, with this pitch. */
  edgePitch?: number;
  /** The opposite ruler was read: a few crops may tell enough. */
  opposing?: boolean;
}

const READ_SURE = 0.5;
const LARGEST = 400;

export const axisOf = (side: Side): Axis => (side === 'top' || side === 'bot' ? 'X' : 'Y');

export const provenRail = ({ confirmed }: RulerRun, axis: Axis): Side => {
  if (axis === 'X') return confirmed.top ? 'top' : 'bot';
  return confirmed.left ? 'left' : 'right';
};

/** Reads the numbers of one side and fits them; null when they form no ruler. */
export async function readSide(run: RulerRun, request: SideRequest): Promise<RailFit | null> {
  const { ctx, opts, sessions, image } = run;
  const { side, box, edgePitch, opposing = false } = request;
  const hint = edgePitch || request.hint;
  const timing: SideTiming = {
    side,
    mode: edgePitch ? 'edge' : 'margin',
    detectionMs: 0,
    readMs: 0,
    cropsRead: 0,
    cropsSkipped: 0,
  };
  opts.profile?.sides.push(timing);
  const [x0, y0, x1, y1] = box;
  const short = Math.min(x1 - x0, y1 - y0);
  if (!sessions.ppDet) return null;
  const T = hint ? short : boundedShortSide(x1 - x0, y1 - y0, SHORT_SIDE);
  const start = ctx.host.now();
  const found = await detectText(sessions.ppDet, image, box, T, opts.nativeDet);
  timing.detectionMs += ctx.host.now() - start;

  const fitWith = (pitch: number, mayLimit: boolean) => {
    const boxes = found
      .flatMap((text) => perCell(text, axisOf(side), pitch))
      .map((text) => ({ x0: text.x0 + x0, x1: text.x1 + x0, y0: text.y0 + y0, y1: text.y1 + y0 }))
      .filter((text) => isOnRuler(run, side, text));
    return readAndFit(run, side, boxes, pitch, mayLimit, timing);
  };
  const fit = await fitWith(hint, opposing);
  if (!fit || !hint || Math.abs(fit.p - hint) / hint <= 0.03) return fit;
  const again = await fitWith(fit.p, false);
  return again && again.n >= fit.n ? again : fit;
}

/** Numbers that stand close are found as one text: it is cut into as many parts as it covers cells. */
function perCell(box: TextBox, axis: Axis, pitch: number): TextBox[] {
  const [start, end] = axis === 'X' ? [box.x0, box.x1] : [box.y0, box.y1];
  const length = end - start;
  if (!pitch || length <= 1.6 * pitch) return [box];
  const parts = Math.round(length / pitch);
  const cut = (i: number) => start + Math.round((i * length) / parts);
  return Array.from({ length: parts }, (_, i) =>
    axis === 'X' ? { ...box, x0: cut(i), x1: cut(i + 1) } : { ...box, y0: cut(i), y1: cut(i + 1) },
  );
}

const middleOf = ({ x0, x1, y0, y1 }: TextBox, axis: Axis): number =>
  axis === 'X' ? (x0 + x1) / 2 : (y0 + y1) / 2;

const crossing = (axis: Axis): Axis => (axis === 'X' ? 'Y' : 'X');

const seedAlong = ({ opts }: RulerRun, axis: Axis): AxisCells | null =>
  opts.lineSeed ? gridOf(opts.lineSeed)[axis] : null;

/** Where a side's numbers stand across the ruler, by the known lattice. */
export const rulerLine = ({ origin, pitch, count }: AxisCells, side: Side): number =>
  origin + (side === 'top' || side === 'left' ? -0.5 : count + 0.5) * pitch;

function isOnRuler(run: RulerRun, side: Side, box: TextBox): boolean {
  const across = crossing(axisOf(side));
  const seed = seedAlong(run, across);
  return !seed || Math.abs(middleOf(box, across) - rulerLine(seed, side)) <= 0.48 * seed.pitch;
}

async function readAndFit(
  run: RulerRun,
  side: Side,
  boxes: TextBox[],
  pitch: number,
  mayLimit: boolean,
  timing: SideTiming,
): Promise<RailFit | null> {
  if (!boxes.length) return null;
  if (isWeakSide(run, side, boxes.length)) {
    run.savedWeak += boxes.length;
    timing.cropsSkipped += boxes.length;
    return null;
  }
  const read = async (part: readonly TextBox[]) => {
    const start = run.ctx.host.now();
    const reads = await readBoxes(run, side, part);
    timing.readMs += run.ctx.host.now() - start;
    timing.cropsRead += part.length;
    return reads;
  };
  const sample = mayLimit ? sampleOpposingRail(run, boxes, side) : null;
  const first = sample?.selected ?? boxes;
  const reads = new Map<TextBox, OcrRead | undefined>();
  const firstReads = await read(first);
  for (const [i, box] of first.entries()) reads.set(box, firstReads[i]);
  if (sample) {
    const rest = boxes.filter((box) => !reads.has(box));
    const votes = new Set(firstReads.flatMap((text) => rulerValue(text) ?? [])).size;
    const says = (text: OcrRead | undefined, number: number) =>
      text && text.conf >= 0.8 && text.text.trim() === String(number);
    const isConfirmed = says(firstReads[0], 1) && says(firstReads[1], sample.count);
    if (isConfirmed && votes + rest.length <= sample.maxVotes) {
      run.savedOpposing += rest.length;
      timing.cropsSkipped += rest.length;
      return null;
    }
    const restReads = rest.length ? await read(rest) : [];
    for (const [i, box] of rest.entries()) reads.set(box, restReads[i]);
  }
  const axis = axisOf(side);
  const items = boxes.flatMap((box) => {
    const v = rulerValue(reads.get(box));
    return v ? { v, c: middleOf(box, axis), cross: middleOf(box, crossing(axis)) } : [];
  });
  const fits = inLines(items, 0.6 * (pitch || 30)).flatMap((line) => arithFit(line) ?? []);
  return fits.length ? fits.reduce((best, fit) => (fit.score > best.score ? fit : best)) : null;
}

function rulerValue(read: OcrRead | undefined): number | null {
  const value = read && read.conf >= READ_SURE ? parseNum(read.text) : null;
  return value && value <= LARGEST ? value : null;
}

function readBoxes(
  { ctx, sessions, vocab, image, opts }: RulerRun,
  side: Side,
  boxes: readonly TextBox[],
): Promise<OcrRead[]> {
  if (opts.readSideBoxes) return opts.readSideBoxes(boxes, side);
  if (opts.nativeReadBoxes) return opts.nativeReadBoxes(boxes);
  return ppRecBatch(ctx, sessions, vocab, image.rgb, image.w, boxes, false, 128);
}

function inLines<Item extends { cross: number }>(items: readonly Item[], reach: number): Item[][] {
  const lines: { items: Item[]; sum: number }[] = [];
  for (const item of [...items].sort((a, b) => a.cross - b.cross)) {
    const line = lines.find((known) => Math.abs(known.sum / known.items.length - item.cross) < reach);
    if (line) {
      line.items.push(item);
      line.sum += item.cross;
    } else lines.push({ items: [item], sum: item.cross });
  }
  return lines.map((line) => line.items);
}

/** Whether a ruler's ends lie where the lattice ends, to a share of a cell. */
function endsAtSeed({ o, p }: RailFit, { origin, pitch, count }: AxisCells, share: number): boolean {
  const off = o - origin;
  return Math.max(Math.abs(off), Math.abs(off + count * (p - pitch))) <= share * pitch;
}

/** A side with few texts beside one that was read whole has nothing to add. */
function isWeakSide(run: RulerRun, side: Side, boxes: number): boolean {
  const axis = axisOf(side);
  const seed = seedAlong(run, axis);
  const rail = provenRail(run, axis);
  const proven = run.fits[rail];
  if (!run.opts.limitRulerReads || run.narrow !== axis || rail === side || !seed || !proven) return false;
  return (
    boxes <= Math.floor(0.35 * seed.count) &&
    proven.N === seed.count &&
    proven.minV <= 2 &&
    proven.cover >= 0.9 * seed.count &&
    endsAtSeed(proven, seed, 0.15)
  );
}

interface RailSample {
  selected: TextBox[];
  count: number;
  /** With at most so many different numbers this rail loses against the one already read. */
  maxVotes: number;
}

/** The first and the last number of a second ruler, and its most doubtful ones. */
export function sampleOpposingRail(run: RulerRun, boxes: readonly TextBox[], side: Side): RailSample | null {
  const { opts, confirmed, fits } = run;
  const axis = axisOf(side);
  const seed = seedAlong(run, axis);
  const reference = axis === 'X' ? fits.bot : fits.left;
  const isFramed = axis === 'X' ? confirmed.top && confirmed.bot : confirmed.left && confirmed.right;
  if (!opts.limitRulerReads || opts.readAllOpposing || boxes.length < 24 || !isFramed) return null;
  if (!seed || !reference || reference.N !== seed.count || reference.minV !== 1) return null;
  const { count } = seed;
  if (reference.cover < 0.95 * count || !endsAtSeed(reference, seed, 0.12)) return null;

  const placed = boxes.map((box) => {
    const place = (middleOf(box, axis) - reference.o) / reference.p + 0.5;
    const slot = Math.round(place);
    const size = axis === 'X' ? box.x1 - box.x0 : box.y1 - box.y0;
    return { box, slot, error: Math.abs(place - slot), size };
  });
  const aligned = placed.filter(({ slot, error }) => slot >= 1 && slot <= count && error <= 0.36);
  if (new Set(aligned.map(({ slot }) => slot)).size < 0.9 * count) return null;
  const ends = [1, count].map((end) => aligned.filter(({ slot, error }) => slot === end && error <= 0.2));
  if (ends.some((end) => end.length !== 1)) return null;

  const inner = placed.filter(({ slot }) => slot >= 10 && slot !== count);
  const typical = median(inner.map(({ size }) => size));
  const doubt = ({ error, size }: (typeof inner)[number]) =>
    error + (0.4 * Math.abs(size - typical)) / reference.p;
  const risk = Math.min(12, Math.max(4, boxes.length - reference.n + 4));
  const doubtful = inner.sort((a, b) => doubt(b) - doubt(a)).slice(0, risk);
  return {
    selected: [...ends.flat(), ...doubtful].map(({ box }) => box),
    count,
    maxVotes: side === 'top' ? reference.n - 1 : reference.n,
  };
}

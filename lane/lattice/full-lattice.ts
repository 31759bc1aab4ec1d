import { type EngineContext, trace } from '../core/context.ts';
import {
  type Axis,
  type AxisCells,
  type AxisLattice,
  cellsOf,
  type Lattice,
  other,
  type PerAxis,
  strides,
} from '../geometry/axis.ts';
import type { PixelImage } from '../image/types.ts';
import { bestPhaseOn, fold } from '../math/numeric.ts';
import { isPlainCell, measureBorders } from './borders.ts';
import type { KnownLines } from './final-checks.ts';
import { projection, resampleZ, SAMPLES } from './profiles.ts';
import type { AxisScan } from './scan.ts';
import { edgesAlong } from './unlined/bead-edges.ts';

/** Finds the phase of a given pitch on an axis by the picture's edges, with the share of lines that meet one. */
function phaseFinder({ luma, w, h }: AxisScan, axis: Axis) {
  const gradient = resampleZ(projection(luma, w, h, axis)[1]);
  const scale = strides(axis, w, h).size / SAMPLES;
  return (pitch: number): { hits: number; phase: number } => {
    const [hits, phase] = bestPhaseOn(gradient, pitch / scale);
    return { hits, phase: phase * scale };
  };
}

type PhaseFinder = ReturnType<typeof phaseFinder>;

/** The axes of lines that are known, in place of what the axis models found. */
export function axesOf(
  { pitchX, pitchY, originX, originY }: KnownLines,
  scans: PerAxis<AxisScan>,
  found: PerAxis<AxisLattice>,
): PerAxis<AxisLattice> {
  if (!(pitchX > 0 && pitchY > 0)) return found;
  return {
    X: [pitchX, originX ?? phaseFinder(scans.X, 'X')(pitchX).phase],
    Y: [pitchY, originY ?? phaseFinder(scans.Y, 'Y')(pitchY).phase],
  };
}

/** A pitch that leads others by more is right, one that leads by less as often wrong. */
const CLEAR = 1;
const UNSURE = 0.5;
/** An axis is no longer than this by the other one where only its pitch is a little off. */
const NEARLY_SQUARE = 1.25;

/**
 * The axes as found, but one of a few cells that hardly shows its pitch, or not at all, has that of the clear other one.
 * `leads` tells by how much each pitch won over others.
 */
export function followClearAxis(
  scans: PerAxis<AxisScan>,
  found: PerAxis<AxisLattice | null>,
  leads: Partial<PerAxis<number>>,
): PerAxis<AxisLattice> | null {
  const clear: Axis = (leads.X ?? 0) > (leads.Y ?? 0) ? 'X' : 'Y';
  const unclear = other(clear);
  const { X, Y, [clear]: sure, [unclear]: unsure } = found;
  const whole = X && Y && { X, Y };
  if (!sure || (leads[clear] ?? 0) < CLEAR || (leads[unclear] ?? 0) >= UNSURE) return whole;
  const ratio = unsure ? Math.max(sure[0], unsure[0]) / Math.min(sure[0], unsure[0]) : 1;
  if (ratio >= NEARLY_SQUARE) return whole;
  const phaseOf = phaseFinder(scans[unclear], unclear);
  const { hits, phase } = phaseOf(sure[0]);
  if (unsure && hits < phaseOf(unsure[0]).hits) return whole;
  return { X: sure, Y: sure, [unclear]: [sure[0], phase] };
}

/**
 * Cells are nearly square. When the axes differ much, one of them has locked onto a multiple or part of its pitch, unless a
 * flat picture shows the lines of a spreadsheet's wide cells.
 */
export function rescueStrip(
  ctx: EngineContext,
  flat: PixelImage | null,
  scans: PerAxis<AxisScan>,
  axes: PerAxis<AxisLattice>,
): PerAxis<AxisLattice> {
  const big: Axis = axes.X[0] > axes.Y[0] ? 'X' : 'Y';
  const small = other(big);
  const [pitchBig] = axes[big];
  const [pitchSmall] = axes[small];
  if (!(pitchBig / pitchSmall > 1.25)) return axes;
  const ratio = wholeRatio(pitchBig, pitchSmall);
  const areLined = (axis: Axis, found: PerAxis<AxisLattice>) =>
    flat && ratio && ratio <= WIDEST ? hasEveryLine(flat, coverPicture(ctx, flat, found), axis, ratio) : null;
  const isWhole = areLined(small, axes) === true;
  // Without lines, print shows the smaller pitch as often as the bigger one.
  const isClearer = (ctx.run.pitchLeads[small] ?? 0) > (ctx.run.pitchLeads[big] ?? 0);
  const coarser =
    isWhole || isClearer ? null : coarserLattice(phaseFinder(scans[small], small), pitchBig, pitchSmall);
  const finer = coarser ? null : finerLattice(ctx, phaseFinder(scans[big], big), pitchBig, pitchSmall);
  trace(ctx, 'STRIP', () => `${JSON.stringify(axes)}: ${small} ${coarser}, ${big} ${finer}`);
  const rescued = { ...axes, [small]: coarser ?? axes[small], [big]: finer ?? axes[big] };
  const divided = { ...axes, [big]: [pitchBig / (ratio ?? 1), axes[big][1]] };
  return finer && areLined(big, divided) === false ? axes : rescued;
}

/** Fewer lines between empty cells may be anything. */
const ENOUGH = 12;
/** Where lines are so much rarer than at other places there are none. */
const RARE = 0.5;
/** A fainter line is none, in levels of brightness. */
const FAINTEST = 5;
/** Pixels that an edge may lie off its place. */
const NEAR_LINE = 2;
/** No sheet's cells are more times as wide as high. */
const WIDEST = 4;

/**
 * Whether lines part cells at all places of an axis, or only at every so many: empty ones, or beads where those are few.
 * Null where there are no lines at all.
 */
function hasEveryLine(image: PixelImage, lattice: Lattice, axis: Axis, every: number): boolean | null {
  const borders = measureBorders(image, lattice, axis);
  const seen = new Array<number>(every).fill(0);
  for (let across = 0; across < lattice[other(axis)].count; across++) {
    const places = cellsOf({ axis: other(axis), line: across, across: [0, lattice[axis].count - 1] });
    const plain = places.map((place) => isPlainCell(image, lattice, ...place));
    for (let line = 1; line < plain.length; line++) {
      if (plain[line - 1] && plain[line] && borders.at(line, across) >= FAINTEST) seen[line % every]++;
    }
  }
  const lines = Math.max(...seen) < ENOUGH ? edgesAtLines(image, lattice, axis, every) : seen;
  const most = Math.max(...lines);
  return most ? Math.min(...lines) >= RARE * most : null;
}

/** How clear the edges between beads are at each of so many places that come again and again. */
function edgesAtLines(image: PixelImage, lattice: Lattice, axis: Axis, every: number): number[] {
  const { pitch, origin, count } = lattice[axis];
  const edges = edgesAlong(image, axis, lattice[other(axis)].pitch);
  const clearness = new Array<number>(every).fill(0);
  for (let line = 1; line < count; line++) {
    const place = Math.round(origin + line * pitch);
    clearness[line % every] += Math.max(
      ...edges.subarray(Math.max(0, place - NEAR_LINE), place + NEAR_LINE + 1),
    );
  }
  return clearness;
}

/** How often the small pitch goes into the big one, if it does so nearly without rest. */
function wholeRatio(pitchBig: number, pitchSmall: number): number | null {
  const ratio = pitchBig / pitchSmall;
  const whole = Math.round(ratio);
  return whole >= 2 && whole <= 16 && Math.abs(ratio - whole) / whole < 0.06 ? whole : null;
}

/** For the axis with the small pitch: codes of two characters can halve it, but meet fewer edges than the real lines. */
function coarserLattice(phaseOf: PhaseFinder, pitchBig: number, pitchSmall: number): AxisLattice | null {
  if (wholeRatio(pitchBig, pitchSmall) !== 2) return null;
  const coarse = phaseOf(pitchBig);
  return coarse.hits > phaseOf(pitchSmall).hits ? [pitchBig, coarse.phase] : null;
}

/** For the axis with the big pitch: it can have missed lines that are there. */
function finerLattice(
  { setting }: EngineContext,
  phaseOf: PhaseFinder,
  pitchBig: number,
  pitchSmall: number,
): AxisLattice | null {
  const fine = phaseOf(pitchSmall);
  const { hits } = phaseOf(pitchBig);
  if (wholeRatio(pitchBig, pitchSmall)) return fine.hits >= 0.5 * hits ? [pitchSmall, fine.phase] : null;
  if (!setting('GRID_ASPECT') || pitchBig / pitchSmall < 1.8) return null;
  if (!(fine.hits >= setting('GRID_ASPECT_FIT') * hits)) return null;
  // The picture was stretched: look for the pitch around that of the other axis.
  let best = { pitch: pitchSmall, ...fine };
  for (let percent = -8; percent <= 8; percent += 2) {
    const pitch = pitchSmall * (1 + percent / 100);
    const candidate = phaseOf(pitch);
    if (candidate.hits > best.hits) best = { pitch, ...candidate };
  }
  return [best.pitch, best.phase];
}

/** The lattice continued over the whole picture; a cell cut by the left or top edge is its first one. */
export function coverPicture(ctx: EngineContext, { w, h }: PixelImage, axes: PerAxis<AxisLattice>): Lattice {
  const cover = ([pitch, phase]: AxisLattice, size: number): AxisCells => {
    const rest = fold(phase, pitch);
    const origin = rest > 1e-6 && !ctx.setting('LOC_POSPHASE') ? rest - pitch : rest;
    return { pitch, origin, count: Math.ceil((size - origin) / pitch) };
  };
  return { X: cover(axes.X, w), Y: cover(axes.Y, h) };
}

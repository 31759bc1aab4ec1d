import type { Axis, AxisCells, Place } from '../../geometry/axis.ts';
import { luma709 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';
import { inCommon, likenessAt, normalised } from './likeness.ts';
import { createMesh, type Mesh, type Run, runAround, shiftAt } from './line-mesh.ts';
import { BEYOND, STEP, traceMesh } from './trace-mesh.ts';

/** Cells around a place that are looked at. */
const AROUND = 2;
const MARGIN = BEYOND * STEP;
/** Cells lie off where their neighbours point to by no more, in pitches, and seldom by so much. */
const STRAY = 0.3;
const SELDOM = 0.3;
/** Of a lattice's length at either end: a bent sheet's outer cells lie too far off to tell what cells look like. */
const OUTER = 0.15;
/** Cells that look less like the usual one prove nothing. */
const CLEAR = 0.6;
/** Enough places to tell a sheet's shape by, and the share of all that must be clear. */
const ENOUGH = 20;
const MOST = 0.4;
/** A place further from where its neighbours point to, in pitches, was misled. */
const MISLED = 0.15;
/** Along a crease its neighbours tell more exactly where a place is. */
const IN_LINE = 0.08;
/** Paper bends smoothly: where more places don't fit in, something else than lines was followed. */
const SMOOTH = 0.85;
/** Where fewer places are clear, lines may have been lost at a fold. */
const FOLLOWED = 0.9;
/** Pixels beside a line at which it is still seen. */
const WIDE = 3;
/** Strong edges count no more than those of a faint line. */
const MAX_EDGE = 12;
/** Where cells are looked at across their lines: mostly above and below their codes. */
const BESIDE_CODES = [0.08, 0.16, 0.24, 0.76, 0.84, 0.92];

/** Where the edges around a place look most like the usual ones. */
interface Match {
  shift: number;
  /** Up to 1. */
  likeness: number;
  edges: Float64Array;
}

/** By how many pitches a lattice's lines are shifted from where they should be. */
export interface Shifts {
  /** At a place counted in cells along the lines' axis and across it. */
  at(along: number, across: number): number;
  /** Anywhere on the lattice. */
  most: number;
}

/** What is seen of a lattice's lines: edges in each line of cells across them, from a little before the first on. */
interface Seen {
  edges: Float32Array[];
  along: AxisCells;
}

/**
 * Follows a lattice's lines over a bent sheet, from the middle outwards and a little beyond its ends: there they can lie
 * more than a cell off. Null when too few are clear. Once the lines that cross them have been followed, `crossing` tells
 * how those are shifted: a thick one that leans would pass for many of those looked for.
 */
export function followLines(
  image: PixelImage,
  along: AxisCells,
  across: AxisCells,
  axis: Axis,
  crossing: Shifts | null,
): Shifts | null {
  const edges = Array.from({ length: across.count + 2 * MARGIN }, (_, i) => {
    const middle = i - MARGIN + 0.5;
    const shiftAt = (place: number) => crossing?.at(middle, (place - along.origin) / along.pitch) ?? 0;
    return edgesWithin(image, axis, across, (place) => middle + shiftAt(place));
  });
  const seen = { edges, along };
  const columns = Math.floor(along.count / STEP) + 1 + 2 * BEYOND;
  const rows = Math.floor((across.count - 1) / STEP) + 1 + 2 * BEYOND;
  const start = createMesh(columns, rows);
  const places = fromTheMiddle(columns, rows);
  const inside = places.filter((place) => isInside(start, place));
  const { mesh, matches: rough } = layMesh(start, seen, inside, usualEdges(edges, along, across.count));
  // Now that all neighbours are known, and what cells look like everywhere, each place is found more exactly.
  const usual = inCommon(
    rough.map((match) => match.edges),
    Math.round(along.pitch),
  );
  const matches = followFrom(mesh, seen, inside, usual);
  if (matches.length < Math.max(ENOUGH, MOST * inside.length) || !dropMisled(mesh, inside)) return null;
  const outside = places.filter((place) => !isInside(mesh, place));
  followFrom(mesh, seen, outside, usual);
  return {
    at: (u, v) => shiftAt(mesh, u / STEP + BEYOND, (v - 0.5) / STEP + BEYOND),
    most: Math.max(...inside.map((place) => Math.abs(mesh.shifts[place]))),
  };
}

interface Followed {
  mesh: Mesh;
  matches: Match[];
}

/** A first mesh on the lines; where some of its places lost them, one that was traced along whole rows may fit better. */
function layMesh(start: Mesh, seen: Seen, inside: readonly number[], usual: Float64Array): Followed {
  const followOn = (mesh: Mesh): Followed => ({ mesh, matches: followFrom(mesh, seen, inside, usual) });
  const walked = followOn(start);
  if (walked.matches.length >= FOLLOWED * inside.length) return walked;
  const traced = followOn(traceMesh(walked.mesh, bandsOf(seen.edges, start.rows), usual, seen.along));
  return countFitting(traced.mesh, inside) > countFitting(walked.mesh, inside) ? traced : walked;
}

/** Moves a mesh's places onto the lines, each starting from where those before it point to; answers the clear ones. */
function followFrom(mesh: Mesh, seen: Seen, places: readonly number[], usual: Float64Array): Match[] {
  return places.flatMap((place) => {
    const at: Place = [(place % mesh.columns) * STEP - MARGIN, Math.floor(place / mesh.columns) * STEP];
    const expected = runAround(mesh, place);
    const match = findShift(seen, usual, at, expected);
    const isClear = match.likeness >= CLEAR;
    mesh.shifts[place] = isClear ? match.shift : expected.shift;
    mesh.isClear[place] = Number(isClear);
    return isClear ? [match] : [];
  });
}

/** The edges around each row of places, summed up. */
const bandsOf = (edges: readonly Float32Array[], rows: number): Float32Array[] =>
  Array.from({ length: rows }, (_, row) => {
    const around = edges.slice(Math.max(0, row * STEP - AROUND), row * STEP + AROUND + 1);
    return edges[0].map((_, i) => around.reduce((sum, cell) => sum + (cell[i] ?? 0), 0));
  });

function isInside({ columns, rows }: Mesh, place: number): boolean {
  const [column, row] = [place % columns, Math.floor(place / columns)];
  return Math.min(column, columns - 1 - column, row, rows - 1 - row) >= BEYOND;
}

const isMisled = (mesh: Mesh, place: number): boolean =>
  Math.abs(runAround(mesh, place).shift - mesh.shifts[place]) > MISLED && !isOnCrease(mesh, place);

/** Whether a place lies in line with its neighbours on two sides: across a crease it doesn't, but along it. */
const isOnCrease = ({ columns, shifts, isClear }: Mesh, place: number): boolean =>
  [1, columns].some(
    (step) =>
      isClear[place - step] &&
      isClear[place + step] &&
      Math.abs((shifts[place - step] + shifts[place + step]) / 2 - shifts[place]) <= IN_LINE,
  );

const countFitting = (mesh: Mesh, places: readonly number[]): number =>
  places.filter((place) => mesh.isClear[place] && !isMisled(mesh, place)).length;

/** Has places that don't fit in follow their neighbours; false when there are too many of them. */
function dropMisled(mesh: Mesh, places: readonly number[]): boolean {
  const clear = places.filter((place) => mesh.isClear[place]);
  const misled = clear.filter((place) => isMisled(mesh, place));
  for (const place of misled) mesh.isClear[place] = 0;
  for (const place of misled) mesh.shifts[place] = runAround(mesh, place).shift;
  return misled.length <= (1 - SMOOTH) * clear.length;
}

function fromTheMiddle(columns: number, rows: number): number[] {
  const distance = (place: number) =>
    Math.hypot((place % columns) - (columns - 1) / 2, Math.floor(place / columns) - (rows - 1) / 2);
  return [...Array(columns * rows).keys()].sort((a, b) => distance(a) - distance(b));
}

/** How clearly the picture changes along an axis, seen within one line of cells: as a step or as a line between them. */
function edgesWithin(
  { rgb, w, h }: PixelImage,
  axis: Axis,
  across: AxisCells,
  middleAt: (place: number) => number,
): Float32Array {
  const [size, step, acrossSize, acrossStep] = axis === 'X' ? [w, 3, h, w * 3] : [h, w * 3, w, 3];
  const middles = Float64Array.from({ length: size }, (_, place) => middleAt(place));
  const luma = new Float32Array(size);
  const steps = new Float32Array(size);
  const lines = new Float32Array(size);
  const limit = (change: number) => Math.max(-MAX_EDGE, Math.min(MAX_EDGE, change));
  for (const part of BESIDE_CODES) {
    for (let i = 0; i < size; i++) {
      const at = Math.round(across.origin + (middles[i] + part - 0.5) * across.pitch);
      const isSeen = at >= 0 && at < acrossSize;
      luma[i] = isSeen ? luma709(rgb, at * acrossStep + i * step) : (luma[i - 1] ?? 0);
    }
    for (let i = WIDE; i < size - WIDE; i++) {
      const before = (luma[i - 2] + luma[i - 3]) / 2;
      const after = (luma[i + 2] + luma[i + 3]) / 2;
      steps[i] += limit(after - before);
      lines[i] += limit(luma[i] - (before + after) / 2);
    }
  }
  return steps.map((change, i) => Math.max(Math.abs(change), Math.abs(lines[i])));
}

/**
 * Where edges lie around a line, half a cell to either side, as the lattice was found. Codes show there, too: they stand
 * in the same place of every cell, and often clearer than its lines.
 */
function usualEdges(edges: Float32Array[], { origin, pitch, count }: AxisCells, rows: number): Float64Array {
  const size = Math.round(pitch);
  const cells: Float32Array[] = [];
  for (let j = Math.floor(OUTER * rows); j < (1 - OUTER) * rows; j++) {
    for (let i = Math.floor(OUTER * count); i < (1 - OUTER) * count; i++) {
      const first = Math.round(origin + (i - 0.5) * pitch);
      cells.push(edges[j + MARGIN].subarray(first, first + size));
    }
  }
  return inCommon(cells, size);
}

/** By how many pitches the lines around a place are shifted, searched around what is expected there. */
function findShift(
  { edges, along: { origin, pitch } }: Seen,
  usual: Float64Array,
  [line, cell]: Place,
  expected: Run,
): Match {
  const reach = Math.max(1, Math.round(STRAY * pitch));
  const sums = new Float64Array(2 * reach + usual.length);
  for (let j = Math.max(0, cell - AROUND); j <= Math.min(edges.length - 1, cell + AROUND); j++) {
    for (let i = line - AROUND; i <= line + AROUND; i++) {
      const shift = expected.shift + (expected.along * (i - line) + expected.across * (j - cell)) / STEP;
      const first = Math.round(origin + (i - 0.5 + shift) * pitch) - reach;
      for (let k = 0; k < sums.length; k++) sums[k] += edges[j][first + k] ?? 0;
    }
  }
  let best = { k: 0, likeness: 0 };
  for (let k = -reach; k <= reach; k++) {
    const likeness = likenessAt(sums, reach + k, usual) * (1 - SELDOM * (k / reach) ** 2);
    if (likeness > best.likeness) best = { k, likeness };
  }
  const found = sums.subarray(reach + best.k, reach + best.k + usual.length);
  return {
    shift: expected.shift + best.k / pitch,
    likeness: best.likeness,
    edges: normalised(found),
  };
}

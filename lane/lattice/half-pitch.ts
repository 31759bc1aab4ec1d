import { type AxisCells, type AxisLattice, other, type PerAxis } from '../geometry/axis.ts';
import { type GridGeometry, gridOf, isSquare } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { fold, upperMedian } from '../math/numeric.ts';
import { blobRuns, edgeTouch } from './half-pitch-cells.ts';
import { borderSeries, leastColouredPhase, rulerTicks, type Suspect } from './half-pitch-signs.ts';

/**
 * On charts with printed codes, a lattice can lock onto half the true pitch: the gap between a code's two
 * characters looks like a grid line. Answers the corrected lattice of both axes, or null when nothing is
 * wrong. Each sign alone has its traps, so an axis only changes when independent ones agree.
 */
export function findDoubledPitch(image: PixelImage, loc: GridGeometry): PerAxis<AxisLattice> | null {
  const grid = gridOf(loc);
  const suspects = { X: { image, axis: 'X', grid }, Y: { image, axis: 'Y', grid } } as const;
  const doubled = { X: checkAxis(suspects.X), Y: checkAxis(suspects.Y) };
  if (!doubled.X && !doubled.Y) return null;
  // Cells are square: if one axis was wrong, a pitch half as wide on the other is wrong too.
  doubled.Y ??= followSibling(suspects.Y, doubled.X);
  doubled.X ??= followSibling(suspects.X, doubled.Y);
  // One axis alone can only be wrong where cells aren't square now: text beside a grid can look like its numbers.
  if (!(doubled.X && doubled.Y) && isSquare(loc)) return null;
  const unchanged = ({ pitch, origin }: AxisCells): AxisLattice => [pitch, fold(origin, pitch)];
  return { X: doubled.X ?? unchanged(grid.X), Y: doubled.Y ?? unchanged(grid.Y) };
}

/** The doubled lattice of one axis, if its own signs agree on it. */
function checkAxis(suspect: Suspect): AxisLattice | null {
  const { pitch, count } = suspect.grid[suspect.axis];
  if (pitch < 18 || count < 9 || suspect.grid[other(suspect.axis)].count < 4) return null;
  const ticks = rulerTicks(suspect);
  const ratio = ticks && ticks.count >= 6 ? count / ticks.count : null;
  // Printed numbers that don't stand two cells apart prove the pitch right, whatever else there is.
  if (ratio !== null && !(ratio >= 1.7 && ratio <= 2.3)) return null;
  const parity = parityPhase(suspect);
  if (parity !== null) return ifOneCodeEach(suspect, parity);
  return ratio === null ? null : (scannedLattice(suspect, 0.1) ?? untouchedLattice(suspect));
}

/** The doubled lattice of an axis whose sibling was doubled; weaker signs are enough here. */
function followSibling(suspect: Suspect, sibling: AxisLattice | null): AxisLattice | null {
  const ratio = sibling ? sibling[0] / suspect.grid[suspect.axis].pitch : 0;
  if (ratio < 1.8 || ratio > 2.25) return null;
  const parity = parityPhase(suspect);
  const byLines = parity === null ? scannedLattice(suspect, 0.2) : ifOneCodeEach(suspect, parity);
  return byLines ?? untouchedLattice(suspect);
}

/** When every second grid line runs through beads: where the others lie. */
function parityPhase(suspect: Suspect): number | null {
  const grid = suspect.grid[suspect.axis];
  const shares = borderSeries(suspect, grid);
  const odd = upperMedian(shares.filter((_, i) => i % 2 === 0));
  const even = upperMedian(shares.filter((_, i) => i % 2 === 1));
  const high = Math.max(odd, even);
  const low = Math.min(odd, even);
  if (high < 0.3 || low > 0.2 || high < 2 * Math.max(0.02, low)) return null;
  return even <= odd ? grid.origin : grid.origin + grid.pitch;
}

function scannedLattice(suspect: Suspect, scoreMax: number): AxisLattice | null {
  const { pitch, count } = suspect.grid[suspect.axis];
  const best = leastColouredPhase(suspect, 2 * pitch, halfOf(count));
  return best && best.score <= scoreMax ? ifOneCodeEach(suspect, best.phase) : null;
}

/** The doubled lattice at `phase`, if each of its cells holds one code, well inside. */
function ifOneCodeEach(suspect: Suspect, phase: number): AxisLattice | null {
  const { pitch, origin, count } = suspect.grid[suspect.axis];
  const skipped = Math.round((phase - origin) / pitch);
  const doubled = { pitch: 2 * pitch, origin: phase, count: Math.floor((count - skipped) / 2) };
  const { runs, extent } = blobRuns(suspect, doubled);
  return runs <= (suspect.axis === 'X' ? 1.7 : 1.4) && extent <= 0.9 ? [doubled.pitch, phase] : null;
}

/** The doubled lattice whose borders the printed ink stays clear of, if it now touches them. */
function untouchedLattice(suspect: Suspect): AxisLattice | null {
  const grid = suspect.grid[suspect.axis];
  const now = edgeTouch(suspect, grid);
  if (now < 0.4) return null;
  const pitch = 2 * grid.pitch;
  const even = edgeTouch(suspect, { pitch, origin: grid.origin, count: halfOf(grid.count) });
  const shifted = grid.origin + grid.pitch;
  const odd = edgeTouch(suspect, { pitch, origin: shifted, count: halfOf(grid.count - 1) });
  const then = Math.min(even, odd);
  if (then > 0.15 || now < 2.5 * Math.max(0.02, then)) return null;
  return [pitch, even <= odd ? grid.origin : shifted];
}

const halfOf = (count: number): number => Math.max(4, Math.round(count / 2));

/*
 * Decides how much of a second ruler along an axis needs reading once another rail there has been
 * fitted. One check tells whether a side has too few texts to matter, the other picks its end
 * numbers and its most doubtful ones. Both need `limitRulerReads` and a fitted rail whose count
 * and ends match the seed, or they answer false or null.
 */
import type { AxisCells } from '../geometry/axis.ts';
import { median } from '../math/numeric.ts';
import type { TextBox } from '../text/detect.ts';
import { axisOf, type Side } from './four-sides.ts';
import type { RailFit } from './rail-fit.ts';
import { middleOf, provenRail, type RulerRun, seedAlong } from './ruler-run.ts';

/** Whether a ruler's ends lie where the lattice ends, to a share of a cell. */
function endsAtSeed(rail: RailFit, { origin, pitch, count }: AxisCells, share: number): boolean {
  const off = rail.origin - origin;
  // The far end adds up the error of all pitches: 0.1 too much over 50 cells is 5, beyond a share
  // of 0.15 at pitch 20.
  return Math.max(Math.abs(off), Math.abs(off + count * (rail.pitch - pitch))) <= share * pitch;
}

/** A side with few texts beside one that was read whole has nothing to add. */
export function isWeakSide(run: RulerRun, side: Side, boxes: number): boolean {
  const axis = axisOf(side);
  const seed = seedAlong(run, axis);
  const rail = provenRail(run, axis);
  const proven = run.fits[rail];
  if (!run.opts.limitRulerReads || run.narrow !== axis || rail === side || !seed || !proven) return false;
  return (
    boxes <= Math.floor(0.35 * seed.count) &&
    proven.count === seed.count &&
    proven.least <= 2 &&
    proven.cover >= 0.9 * seed.count &&
    endsAtSeed(proven, seed, 0.15)
  );
}

export interface RailSample {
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
  if (!seed || !reference || reference.count !== seed.count || reference.least !== 1) return null;
  const { count } = seed;
  if (reference.cover < 0.95 * count || !endsAtSeed(reference, seed, 0.12)) return null;

  const placed = boxes.map((box) => {
    // A middle half a pitch past the origin gives 1, so slots count as the numbers do.
    const place = (middleOf(box, axis) - reference.origin) / reference.pitch + 0.5;
    const slot = Math.round(place);
    const size = axis === 'X' ? box.x1 - box.x0 : box.y1 - box.y0;
    return { box, slot, error: Math.abs(place - slot), size };
  });
  const aligned = placed.filter(({ slot, error }) => slot >= 1 && slot <= count && error <= 0.36);
  if (new Set(aligned.map(({ slot }) => slot)).size < 0.9 * count) return null;
  const ends = [1, count].map((end) => aligned.filter(({ slot, error }) => slot === end && error <= 0.2));
  if (ends.some((end) => end.length !== 1)) return null;

  // One-digit numbers are narrower and would distort the typical size. Misplaced boxes stay in, as
  // they are the most doubtful.
  const inner = placed.filter(({ slot }) => slot >= 10 && slot !== count);
  const typical = median(inner.map(({ size }) => size));
  const doubt = ({ error, size }: (typeof inner)[number]) =>
    error + (0.4 * Math.abs(size - typical)) / reference.pitch;
  // Each text that the reference's cover doesn't match adds one to the sample: 50 boxes against a
  // cover of 48 give 6.
  const risk = Math.min(12, Math.max(4, boxes.length - reference.cover + 4));
  const doubtful = inner.sort((a, b) => doubt(b) - doubt(a)).slice(0, risk);
  // At equal votes `top` still wins over the reference, while another side has to exceed it.
  return {
    selected: [...ends.flat(), ...doubtful].map(({ box }) => box),
    count,
    maxVotes: side === 'top' ? reference.cover - 1 : reference.cover,
  };
}

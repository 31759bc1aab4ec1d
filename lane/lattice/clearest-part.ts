import { type EngineContext, forNewRun } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import { type Axis, type AxisLattice, type PerAxis, strides } from '../geometry/axis.ts';
import { cropped } from '../image/cut.ts';
import type { PixelImage } from '../image/types.ts';
import { fold } from '../math/numeric.ts';
import { gridnetAxis } from './gridnet.ts';
import { scanAxis } from './scan.ts';

/** How large the parts of a picture are that are looked at, as shares of its sides; they overlap by half. */
const SHARES = [1 / 2, 1 / 3];
/** Pitches that lead by so much in a part were right. */
const CLEAR = 0.5;
/** The cells of a photograph that was set upright are longer than wide by no more. */
const SQUARE = 1.08;

/** An axis as one part of a picture shows it. */
interface Sight {
  part: PixelImage;
  /** Where the part begins. */
  start: number;
  lattice: AxisLattice;
  /** How clearly the pitch won over others. */
  lead: number;
}

export interface ClearestAxes {
  axes: PerAxis<AxisLattice>;
  /** How clearly the pitch won over others where it did so less. */
  lead: number;
}

/**
 * The axes where a picture shows them most clearly; null where none of its parts shows cells. A small chart's lines are lost
 * in a look at everything at once, among a screen's stripes, a table and whatever else lies around it.
 */
export async function findInParts(
  ctx: EngineContext,
  models: Pick<ModelSessions, 'grid' | 'gridOld'>,
  image: PixelImage,
): Promise<ClearestAxes | null> {
  const seen: PerAxis<Sight[]> = { X: [], Y: [] };
  for (const share of SHARES) {
    for (const { part, starts } of partsOf(image, share)) {
      for (const axis of ['X', 'Y'] as const) {
        const run = forNewRun(ctx);
        const lattice = await gridnetAxis(run, models, scanAxis(part, axis), axis);
        const lead = run.run.pitchLeads[axis];
        if (lattice && lead) seen[axis].push({ part, start: starts[axis], lattice, lead });
      }
    }
    const found = clearestPair(seen);
    if (found && found.lead >= CLEAR) return found;
  }
  return clearestPair(seen);
}

function partsOf(image: PixelImage, share: number): { part: PixelImage; starts: PerAxis<number> }[] {
  const [w, h] = [Math.floor(share * image.w), Math.floor(share * image.h)];
  const places = Array.from({ length: Math.round(2 / share) - 1 }, (_, i) => i / 2);
  return places.flatMap((down) =>
    places.map((across) => {
      const starts = { X: Math.floor(across * w), Y: Math.floor(down * h) };
      return { part: cropped(image, { x: starts.X, y: starts.Y, w, h }), starts };
    }),
  );
}

/** Of all ways to see both axes, the clearest one that makes cells square. */
function clearestPair({ X, Y }: PerAxis<Sight[]>): ClearestAxes | null {
  let best: { x: Sight; y: Sight; lead: number } | null = null;
  for (const x of X) {
    for (const y of Y) {
      const lead = Math.min(x.lead, y.lead);
      if (lead > (best?.lead ?? 0) && timesIn(x, y)) best = { x, y, lead };
    }
  }
  if (!best) return null;
  const { x, y, lead } = best;
  const isWider = x.lattice[0] > y.lattice[0];
  const times = timesIn(x, y);
  return {
    lead,
    axes: { X: wholeCells(x, 'X', isWider ? 1 : times), Y: wholeCells(y, 'Y', isWider ? times : 1) },
  };
}

/** Codes begin and end a third of a cell from its sides, and so may pass for lines. */
const THIRDS = 3;

/** How often the finer of two pitches goes into the other if both can be of the same cells, else 0. */
function timesIn({ lattice: [one] }: Sight, { lattice: [two] }: Sight): number {
  const ratio = Math.max(one, two) / Math.min(one, two);
  return [1, THIRDS].find((times) => Math.max(ratio / times, times / ratio) < SQUARE) ?? 0;
}

/** The lattice of an axis on the whole picture, `times` as coarse as it was seen: most strokes lie in the middle of its cells. */
function wholeCells({ part, start, lattice: [fine, phase] }: Sight, axis: Axis, times: number): AxisLattice {
  const pitch = times * fine;
  if (times === 1) return [pitch, fold(start + phase, pitch)];
  const sums = new Float64Array(times);
  for (const [place, strokes] of strokesAlong(part, axis).entries())
    sums[Math.floor(fold(place - phase, pitch) / fine) % times] += strokes;
  const middle = sums.indexOf(Math.max(...sums));
  return [pitch, fold(start + phase + (middle - 1) * fine, pitch)];
}

/** How much brightness changes across an axis at each of its places. */
export function strokesAlong({ rgb, w, h }: PixelImage, axis: Axis): Float64Array {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const strokes = new Float64Array(size);
  for (let place = 0; place < size; place++) {
    for (let across = 1; across < acrossSize; across++) {
      const green = 3 * (place * step + across * acrossStep) + 1;
      strokes[place] += Math.abs(rgb[green] - rgb[green - 3 * acrossStep]);
    }
  }
  return strokes;
}

import type { ModelSession } from '../../core/sessions.ts';
import type { Axis } from '../../geometry/axis.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { candidatesOf, type LineComb } from './candidates.ts';
import { fitPitch, type PitchFit } from './pitch.ts';
import { type Profiles, profilesOf } from './profiles.ts';

/** The lattice that the line model measured, and how clear its lines are. */
export interface LineLattice extends GridGeometry {
  valid: true;
  scoreX: number;
  scoreY: number;
}

const FIRST_LOOK = 768;
const OTHER_LOOKS = [512, 1024, 1536, 2048];
/** At this many samples a cell the model sees lines best. */
const SAMPLES_A_CELL = 12;

interface Look {
  samples: number;
  profiles: Profiles;
  fit: PitchFit | null;
}

/** Measures a chart's lattice on its lines alone; null where there are none. */
export async function measureLineLattice(
  model: ModelSession,
  image: PixelImage,
): Promise<LineLattice | null> {
  const X = await measureAxis(model, image, 'X');
  const Y = await measureAxis(model, image, 'Y');
  const pair = bestPair(X.combs, Y.combs);
  const [columns, rows] = pair ?? [X.combs[0] ?? X.fallback, Y.combs[0] ?? Y.fallback];
  if (!columns || !rows || columns.lines.length < 4 || rows.lines.length < 4) return null;
  const [firstX, lastX] = [columns.lines[0], columns.lines[columns.lines.length - 1]];
  const [firstY, lastY] = [rows.lines[0], rows.lines[rows.lines.length - 1]];
  const [cols, rowCount] = [columns.lines.length - 1, rows.lines.length - 1];
  return {
    cols,
    rows: rowCount,
    originX: firstX,
    originY: firstY,
    pitchX: (lastX - firstX) / cols,
    pitchY: (lastY - firstY) / rowCount,
    valid: true,
    scoreX: columns.score,
    scoreY: rows.score,
  };
}

/** An axis' combs in pixels, and what its first measure gives where there is none. */
async function measureAxis(model: ModelSession, image: PixelImage, axis: Axis) {
  const { samples, profiles, fit } = await lookAt(model, image, axis);
  const pixels = (axis === 'X' ? image.w : image.h) / samples;
  const inPixels = (comb: LineComb): LineComb => ({
    ...comb,
    lines: comb.lines.map((line) => line * pixels),
    pitch: comb.pitch * pixels,
    phase: comb.phase * pixels,
  });
  return {
    combs: candidatesOf(profiles, fit).map(inPixels),
    fallback: fit?.valid ? inPixels({ ...fit, score: fit.quality }) : null,
  };
}

/** Looks at an axis as finely as its cells ask for. */
async function lookAt(model: ModelSession, image: PixelImage, axis: Axis): Promise<Look> {
  const size = axis === 'X' ? image.w : image.h;
  const within = (samples: number) => Math.min(Math.max(Math.round(samples), 192), 4096, size);
  const look = async (wanted: number): Promise<Look> => {
    const samples = within(wanted);
    const profiles = await profilesOf(model, image, axis, samples);
    return { samples, profiles, fit: fitPitch(profiles) };
  };
  let best = await look(FIRST_LOOK);
  if (!best.fit?.valid) {
    let quality = Number.NEGATIVE_INFINITY;
    for (const samples of OTHER_LOOKS) {
      const next = await look(samples);
      if (next.fit?.valid && next.fit.quality > quality) {
        best = next;
        quality = next.fit.quality;
      }
    }
  }
  for (let pass = 0; pass < 2; pass++) {
    if (!best.fit?.valid) break;
    const wanted = within((SAMPLES_A_CELL * best.samples) / best.fit.pitch);
    if (Math.abs(wanted - best.samples) / best.samples >= 0.1) best = await look(wanted);
  }
  return best;
}

/** The clearest combs of both axes whose cells are about square; of those about as good, the finest. */
function bestPair(X: readonly LineComb[], Y: readonly LineComb[]): [LineComb, LineComb] | null {
  const pairs = X.flatMap((columns) =>
    Y.map((rows) => {
      const slant = Math.min(1, Math.abs(Math.log(columns.pitch / rows.pitch)));
      return { columns, rows, score: columns.score + rows.score - 3 * slant };
    }),
  );
  const most = Math.max(...pairs.map(({ score }) => score));
  const size = ({ columns, rows }: (typeof pairs)[number]) => columns.pitch + rows.pitch;
  const good = pairs.filter(({ score }) => score >= most - 0.16);
  if (!good.length) return null;
  const finest = good.reduce((best, pair) => (size(pair) < size(best) ? pair : best));
  return [finest.columns, finest.rows];
}

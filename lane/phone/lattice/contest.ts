import type { EngineContext } from '../../core/context.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { fold } from '../../math/numeric.ts';
import { isOverBudget, logLine, mark } from '../progress.ts';
import type { LatticeChoice, PhoneRun } from '../state.ts';
import { cellsOf, type LatticeCandidate } from './candidates.ts';
import { type EdgeSample, type EdgeScore, scoreEdges } from './edge-cells.ts';

interface Judged extends EdgeScore {
  candidate: LatticeCandidate;
  lattice: GridGeometry;
}

/** Lattices from the title or the line model, which go first, and all that were measured. */
const FIRST = ['标题', 'LINES题', 'PPDGEO'];
const MEASURED = ['LSD', 'LINES', 'LINES题', 'PPDGEO'];
const RELEASABLE = [...MEASURED, '标题', '标尺直读'];
/** Their first cell was measured too well to be looked for. */
const PLACED = ['LINES', 'LINES题', 'PPDGEO'];
/** Marks a lattice that was taken though few of its edge cells are legible. */
export const RELEASED = '·测量放行';
const MOST = 10;
const REPORTED = 8;
const REFINED = 3;

const SAMPLE: EdgeSample = { cells: 32, seed: 777 };
const SMALL_SAMPLE: EdgeSample = { cells: 16, seed: 888 };
const LAST_SAMPLE: EdgeSample = { cells: 32, seed: 999 };

export const chosen = (lattice: GridGeometry, tag: string, ring: number): LatticeChoice => ({
  ...lattice,
  tag,
  ring,
});

/** Finds the candidate whose edge cells read as codes of the key; null when none does. */
export async function contest(
  ctx: EngineContext,
  run: PhoneRun,
  candidates: readonly LatticeCandidate[],
): Promise<LatticeChoice | null> {
  const enough = ctx.setting('VOZAZO_RING_MIN');
  const judged: Judged[] = [];
  for (const candidate of inOrder(candidates)) {
    if (isOverBudget(ctx, run)) break;
    const result = await judge(ctx, run, candidate, enough);
    judged.push(result);
    logLine(ctx, `${candidate.tag} ${candidate.rows}x${candidate.cols} ${result.share.toFixed(3)}`);
    const isExpected =
      (run.key.sum > 0 && cellsOf(candidate) === run.key.sum) ||
      (run.title?.cols === candidate.cols && run.title.rows === candidate.rows);
    if (ctx.setting('VOZAZO_EARLY_STOP') && isExpected && result.share >= enough) break;
  }
  const off = (candidate: LatticeCandidate) => cellsOf(candidate) - run.key.sum;
  run.selector = candidates.slice(0, REPORTED).flatMap((candidate) => {
    const result = judged.find((other) => other.candidate === candidate);
    const { tag, rows, cols } = candidate;
    return result ? { tag, rows, cols, ring: Number(result.share.toFixed(3)), dCells: off(candidate) } : [];
  });
  mark(ctx, run, 'candidates');

  const awayFromFound = ({ rows, cols }: LatticeCandidate) =>
    Math.abs(rows - run.loc.rows) + Math.abs(cols - run.loc.cols);
  // From there on one legible cell more or less is chance.
  const proof = ({ share }: Judged) => Math.min(share, enough);
  const ranked = judged.sort(
    (a, b) =>
      proof(b) - proof(a) ||
      awayFromFound(a.candidate) - awayFromFound(b.candidate) ||
      Math.abs(off(a.candidate)) - Math.abs(off(b.candidate)),
  );
  for (const result of ranked.slice(0, REFINED)) {
    if (isOverBudget(ctx, run)) break;
    const lattice = result.share >= enough ? result.lattice : await refined(ctx, run, result.lattice);
    const { share } = await scoreEdges(ctx, run, lattice, LAST_SAMPLE);
    if (share >= enough) return chosen(lattice, result.candidate.tag, share);
  }
  return release(ctx, run, ranked);
}

/** The likeliest first, each once. */
function inOrder(candidates: readonly LatticeCandidate[]): LatticeCandidate[] {
  const tagged = (tags: readonly string[]) => candidates.filter(({ tag }) => tags.includes(tag));
  return [...new Set([...tagged(FIRST), ...tagged(MEASURED).slice(0, 6), ...candidates])].slice(0, MOST);
}

/** Tries the places where a candidate's first cell may lie, the likeliest first. */
async function judge(
  ctx: EngineContext,
  run: PhoneRun,
  candidate: LatticeCandidate,
  enough: number,
): Promise<Judged> {
  let best: Judged | null = null;
  for (const lattice of placesOf(run.loc, candidate)) {
    const score = await scoreEdges(ctx, run, lattice, SAMPLE);
    const isBetter =
      score.share > (best?.share ?? -1) || (score.share === best?.share && score.conf > best.conf);
    if (isBetter) best = { candidate, lattice, ...score };
    if (score.share >= enough) break;
  }
  return best as Judged;
}

function placesOf(loc: GridGeometry, candidate: LatticeCandidate): GridGeometry[] {
  const { tag, rows, cols, pitchX, pitchY, originX, originY, mayShift } = candidate;
  const reach = PLACED.includes(tag) ? 0 : 2;
  const steps = Array.from({ length: 2 * reach + 1 }, (_, i) => i - reach);
  const along =
    (start: number, extent: number, pitch: number, count: number, from: number | undefined) =>
    (shift: number) => {
      const phase = fold((from ?? start) + shift, pitch);
      // Without a measured origin, the middle of the lattice found is also that of the candidate.
      const wanted = from ?? start + extent / 2 - (count * pitch) / 2;
      return phase + Math.round((wanted - phase) / pitch) * pitch;
    };
  const firstX = along(loc.originX, loc.cols * loc.pitchX, pitchX, cols, originX);
  const firstY = along(loc.originY, loc.rows * loc.pitchY, pitchY, rows, originY);
  const shifts = mayShift ? [0, pitchX / 2] : [0];
  const places = shifts.flatMap((shift) =>
    steps.flatMap((x) =>
      steps.map((y) => ({ x, y, atX: firstX(shift) + x * pitchX, atY: firstY(shift) + y * pitchY })),
    ),
  );
  return places
    .sort((a, b) => Math.abs(a.x) + Math.abs(a.y) - Math.abs(b.x) - Math.abs(b.y))
    .map(({ atX, atY }) => ({ rows, cols, pitchX, pitchY, originX: atX, originY: atY }));
}

/** Moves a lattice by less than half a cell to where its edge cells read best. */
async function refined(ctx: EngineContext, run: PhoneRun, start: GridGeometry): Promise<GridGeometry> {
  let lattice = start;
  for (const [origin, pitch] of [
    ['originX', start.pitchX],
    ['originY', start.pitchY],
  ] as const) {
    const step = Math.max(1, pitch / 20);
    const reach = Math.ceil((0.45 * pitch) / step);
    let best = { lattice, share: (await scoreEdges(ctx, run, lattice, SMALL_SAMPLE)).share };
    for (let i = 1; i <= reach && best.share < 1; i++) {
      for (const offset of [-i * step, i * step]) {
        const moved = { ...lattice, [origin]: lattice[origin] + offset };
        const { share } = await scoreEdges(ctx, run, moved, SMALL_SAMPLE);
        if (share > best.share) best = { lattice: moved, share };
      }
    }
    lattice = best.lattice;
  }
  return lattice;
}

/** Fewer legible edge cells than this don't come of poor print: the lattice lies wrong. */
const RELEASED_FROM = 0.5;

/** With a good key, a lattice that was measured may hold though its cells are hard to read. */
function release(ctx: EngineContext, run: PhoneRun, ranked: readonly Judged[]): LatticeChoice | null {
  const { title, key, linesReport } = run;
  const pool = ranked.filter(
    ({ candidate, share }) => RELEASABLE.includes(candidate.tag) && share >= RELEASED_FROM,
  );
  if (linesReport) {
    linesReport.pool = ranked.map(({ candidate, share }) => `${candidate.tag}:${share.toFixed(2)}`).join(' ');
    linesReport.meas = pool.map(({ candidate }) => candidate.tag).join(' ');
  }
  if (!ctx.setting('MEAS_RELEASE') || !pool.length || key.codes.size < 6 || key.sum < 36) return null;
  const isNear = ({ candidate }: Judged) =>
    title?.cols != null &&
    title.rows !== null &&
    Math.abs(candidate.rows - title.rows) <= 1 &&
    Math.abs(candidate.cols - title.cols) <= 1;
  const by = (tags: readonly string[], from = pool) =>
    from.find(({ candidate }) => tags.includes(candidate.tag));
  const near = pool.filter(isNear);
  // A lattice that contradicts the title as well as its cells is no chart's.
  if (title?.cols && title.rows && !near.length) return null;
  const pick =
    by(['PPDGEO'], near) ??
    by(['LINES题', 'LINES'], near) ??
    near[0] ??
    by(['PPDGEO']) ??
    by(['标题']) ??
    pool[0];
  return chosen(pick.lattice, pick.candidate.tag + RELEASED, pick.share);
}

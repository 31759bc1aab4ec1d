import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import { type Axis, type AxisLattice, strides } from '../geometry/axis.ts';
import { fold, lineHitScore, phaseDistance } from '../math/numeric.ts';
import { bandBrightness } from './harmonics.ts';
import { axisE } from './peaks.ts';
import { combScore, logistic, projection, resampleZ, SAMPLES } from './profiles.ts';
import { latticeOfMarks } from './vote-chain.ts';

/** Below this the peaks are too irregular to say anything. */
const PEAKS_MIN = 0.25;
/** Cells of fewer pixels are noise. A lattice of them has so many that nobody could wait for their judgement. */
const FINEST = 3;
/** Pitches this near to each other are one answer. */
const SAME_PITCH = 0.02;

/** One estimate of an axis' lattice, in samples. */
interface Candidate {
  source: 'peaks' | 'chain' | 'oldChain';
  pitch: number;
  phase: number;
}

interface Cluster {
  score: number;
  members: Candidate[];
}

/** The brightness of a picture, row by row. */
interface Luma {
  luma: ArrayLike<number>;
  w: number;
  h: number;
}

/**
 * The chart's pitch along an axis and where its grid lines lie, in pixels; null when nothing repeats.
 * Two models mark grid lines in the axis' profiles, three ways to read their marks compete.
 */
export async function gridnetAxis(
  ctx: EngineContext,
  { grid, gridOld }: Pick<ModelSessions, 'grid' | 'gridOld'>,
  { luma, w, h }: Luma,
  axis: Axis,
): Promise<AxisLattice | null> {
  const projections = projection(luma, w, h, axis);
  const profiles = projections.map(resampleZ);
  const feat = { data: new Float32Array(3 * SAMPLES), dims: [1, 3, SAMPLES] };
  for (const [i, profile] of profiles.entries()) feat.data.set(profile, i * SAMPLES);
  const [marks, oldMarks] = await Promise.all([grid.run({ feat }), gridOld.run({ feat })]);

  const raw = marks.prof.data;
  const prof = raw.map(logistic);
  const profOld = oldMarks.prof.data.map(logistic);
  const evidence = {
    gradient: profiles[1],
    brightness: bandBrightness(projections[0]),
    trace: (tag: string, line: () => string) => trace(ctx, tag, line),
  };
  const scale = strides(axis, w, h).size / SAMPLES;
  const candidates: Candidate[] = [];
  const peaks = ctx.setting('GRID_V2_OFF') ? null : axisE(raw);
  const add = (source: Candidate['source'], lattice: AxisLattice | null) => {
    if (lattice && lattice[0] * scale >= FINEST)
      candidates.push({ source, pitch: lattice[0], phase: lattice[1] });
  };
  if (peaks && peaks.conf >= PEAKS_MIN) add('peaks', [peaks.pitch, peaks.phase]);
  add('chain', latticeOfMarks(prof, evidence));
  add('oldChain', latticeOfMarks(profOld, evidence));

  if (!candidates.length) return null;
  let winner = candidates[0];
  if (candidates.length > 1) {
    const clusters = clusterByPitch(candidates, prof);
    const [{ score, members }] = clusters;
    alignOldChain(members, scale);
    winner = bestOnLines(members, [prof, profOld]);
    ctx.run.pitchLeads[axis] = score;
    trace(ctx, 'V2ARB', () => `${axis} ${winner.source} of ${JSON.stringify(clusters)}`);
  }
  return [winner.pitch * scale, winner.phase * scale];
}

/** Groups of candidates that agree on the pitch, the one that repeats most clearly first. */
function clusterByPitch(candidates: Candidate[], prof: Float32Array): Cluster[] {
  const clusters: Cluster[] = [];
  for (const candidate of candidates) {
    const { pitch } = candidate;
    const score = combScore(prof, pitch);
    const cluster = clusters.find(({ members: [founder] }) => {
      return Math.abs(founder.pitch - pitch) / Math.max(founder.pitch, pitch) < SAME_PITCH;
    });
    if (cluster) {
      cluster.score = Math.max(cluster.score, score);
      cluster.members.push(candidate);
    } else clusters.push({ score, members: [candidate] });
  }
  return clusters.sort((a, b) => b.score - a.score);
}

/** The old model's phase is the coarsest: it gives way to a newer one within half a pixel. */
function alignOldChain(members: Candidate[], scale: number): void {
  const old = members.find(({ source }) => source === 'oldChain');
  if (!old) return;
  const peaks = members.find(({ source }) => source === 'peaks');
  const chain = members.find(({ source }) => source === 'chain');
  const distance = (a: Candidate, b: Candidate) => phaseDistance(a.phase, b.phase, old.pitch) * scale;

  let reference = peaks ?? chain;
  if (peaks && chain && distance(peaks, chain) > 0.5 && distance(chain, old) <= distance(peaks, old)) {
    reference = chain;
  }
  if (reference && distance(reference, old) <= 0.5) old.phase = fold(reference.phase, old.pitch);
}

/** The candidate whose lines meet the most marks of both models; the first, and so the most exact, on ties. */
function bestOnLines(members: Candidate[], profiles: Float32Array[]): Candidate {
  let best = members[0];
  let bestScore = -1;
  for (const member of members) {
    const hits = profiles.map((profile) => lineHitScore(profile, member.pitch, member.phase));
    const score = hits[0] + hits[1];
    if (score > bestScore + 1e-9) {
      best = member;
      bestScore = score;
    }
  }
  return best;
}

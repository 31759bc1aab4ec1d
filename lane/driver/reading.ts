import { type EngineContext, forNewRun } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { rememberingModel } from '../core/remembering-model.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { RecognitionResult } from '../result.ts';
import { assembleResult } from './assemble.ts';
import { changesSince, noteOrigins, takeSnapshot } from './changes.ts';
import { createRun, type RecognitionRun, type RunMarks, type RunPicture } from './state.ts';

export interface Reading {
  answer: RecognitionResult;
  run: RecognitionRun;
}

/** Reads the run's picture once more, with a lattice in that picture's pixels or a search of its own. */
export type Rerun = (lattice: GridGeometry | null, marks: RunMarks) => Promise<Reading>;

/** What a stage answers is filed as its report. */
export type Stage = (ctx: EngineContext, run: RecognitionRun, rerun: Rerun) => unknown;

export interface Start {
  picture: RunPicture;
  given: GridGeometry | null;
  marks: RunMarks;
  t0: number;
}

/** Takes a picture through the stages, in their order, to the last one or the first that ends the run. */
export async function readPicture(
  engine: EngineContext,
  stages: Readonly<Record<string, Stage>>,
  start: Start,
): Promise<Reading> {
  const ctx = forNewRun(engine);
  const sessions = await getSessions(ctx);
  const run = createRun({
    ...start,
    picture: { ...start.picture },
    sessions: { ...sessions, cell: rememberingModel(sessions.cell) },
    keepsOrigins: ctx.setting('LEG_TAIL_PRUNE'),
  });
  const rerun: Rerun = (given, marks) =>
    readPicture(engine, stages, { picture: run.picture, given, marks, t0: ctx.host.now() });
  await runStages(ctx, run, stages, rerun);
  return { answer: run.answer ?? assembleResult(ctx, run), run };
}

/** Takes a run on from where it stands. */
export async function runStages(
  ctx: EngineContext,
  run: RecognitionRun,
  stages: Readonly<Record<string, Stage>>,
  rerun: Rerun,
): Promise<void> {
  for (const [name, stage] of Object.entries(stages)) {
    const before = ctx.setting('HF_DBG') && takeSnapshot(run);
    const report = await stage(ctx, run, rerun);
    if (report && typeof report === 'object') run.reports[name] = report;
    if (before) for (const change of changesSince(before, run)) ctx.host.log(`[${name}] ${change}`);
    if (run.answer) return;
    noteOrigins(run, name);
  }
}

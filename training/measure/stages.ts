import { codeKey } from '../../lane/colour/codes.ts';
import type { EngineContext } from '../../lane/core/context.ts';
import { runStages, type Stage } from '../../lane/driver/reading.ts';
import { CORRECTIONS, READING, recognizeOpenly } from '../../lane/driver/run.ts';
import type { RecognitionRun } from '../../lane/driver/state.ts';
import type { Chart, ChartTruth } from '../charts/truth.ts';

type Stages = Readonly<Record<string, Stage>>;

/** What the chart comes out with that it wouldn't without a stage. */
export interface StageFigures {
  /** Cells that are right thanks to it. */
  won: number;
  /** Cells that would be right without it. */
  cost: number;
  milliseconds: number;
}

export interface CorrectionFigures {
  beads: number;
  /** What reading the chart took, before all corrections. */
  readMs: number;
  /** Cells that are wrong before all corrections, and after them. */
  before: number;
  after: number;
  stages: Record<string, StageFigures>;
}

/** Runs the corrections once with all stages and once without each; null when the chart's size wasn't found. */
export async function measureStages(
  ctx: EngineContext,
  { truth }: Chart,
  file: Uint8Array,
): Promise<CorrectionFigures | null> {
  const start = performance.now();
  const { answer, run } = await recognizeOpenly(ctx, file, null, READING);
  const readMs = performance.now() - start;
  const { lattice, codes } = truth;
  if (!answer.ok || answer.cols !== lattice.cols || answer.rows !== lattice.rows) return null;

  const correct = async (stages: Stages) => {
    const grid = { ...run.grid, codes: [...run.grid.codes] };
    const trial = { ...run, grid, legend: structuredClone(run.legend), reports: {} };
    await runStages(ctx, trial, stages, () => Promise.reject(new Error('nothing is read again here')));
    return rightCells(trial, truth);
  };

  const { timed, milliseconds } = stopwatch(CORRECTIONS);
  const corrected = await correct(timed);
  const stages: Record<string, StageFigures> = {};
  for (const name of Object.keys(CORRECTIONS)) {
    const without = await correct(
      Object.fromEntries(Object.entries(CORRECTIONS).filter(([other]) => other !== name)),
    );
    stages[name] = {
      won: count(corrected, (right, i) => right && !without[i]),
      cost: count(corrected, (right, i) => !right && without[i]),
      milliseconds: milliseconds[name],
    };
  }
  const wrong = (right: readonly boolean[]) => count(right, (is) => !is);
  const beads = count(codes, (code) => code !== null);
  return { beads, readMs, before: wrong(rightCells(run, truth)), after: wrong(corrected), stages };
}

/** The same stages, which note how long they take. */
function stopwatch(stages: Stages): { timed: Stages; milliseconds: Record<string, number> } {
  const milliseconds: Record<string, number> = {};
  const timed = Object.entries(stages).map(([name, stage]): [string, Stage] => [
    name,
    async (...run) => {
      const start = performance.now();
      const report = await stage(...run);
      milliseconds[name] = performance.now() - start;
      return report;
    },
  ]);
  return { timed: Object.fromEntries(timed), milliseconds };
}

function count<Item>(items: readonly Item[], matches: (item: Item, i: number) => boolean): number {
  return items.filter(matches).length;
}

const rightCells = ({ grid }: RecognitionRun, { codes }: ChartTruth): boolean[] =>
  codes.map((code, i) => {
    const read = grid.codes[i] ?? null;
    return (read && codeKey(read)) === code;
  });

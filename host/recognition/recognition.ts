import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { stream } from 'hono/streaming';
import type { RecognitionProgress } from '../../lane/core/host.ts';
import type { GridGeometry } from '../../lane/geometry/lattice.ts';
import { ConfirmedLattice, FittedLattice, fieldOf, LegendBox } from './request.ts';
import { type Answer, failure } from './verdict.ts';

export interface Job {
  file: Uint8Array;
  /** The lattice that a person confirmed, in the picture's own pixels. */
  geometry?: GridGeometry | undefined;
  /** Only the legend in this box is wanted, of a chart with this lattice. */
  legend?: LegendWish | undefined;
}

interface LegendWish {
  lattice: FittedLattice;
  box: LegendBox;
}

/** To the engine's process: a chart, or that nobody waits for the last one any more. */
export type Order = Job | 'give up';

/** What the engine's process sends back: how far it is, and in the end an answer. */
export type Report = { progress: RecognitionProgress } | { answer: Answer };

let engine: ChildProcess | undefined;
let lastTurn: Promise<unknown> = Promise.resolve();

interface Asker {
  onProgress?: (event: RecognitionProgress) => void;
  /** Whoever asks may leave; their chart then holds up nobody. */
  gone?: AbortSignal;
  geometry?: GridGeometry | undefined;
  legend?: LegendWish | undefined;
}

/** Reads a chart in a process of its own, so that the pages stay live meanwhile. One at a time; others wait their turn. */
export function recognise(
  file: Uint8Array,
  { onProgress = () => {}, gone, geometry, legend }: Asker = {},
): Promise<Answer> {
  const turn = lastTurn.then(() => {
    gone?.throwIfAborted();
    return run({ file, geometry, legend }, onProgress, gone);
  });
  lastTurn = turn.catch(() => {});
  return turn;
}

/** The engine's process, which loads its models as soon as it runs. */
function startedEngine(): ChildProcess {
  if (!engine?.connected) engine = start();
  return engine;
}

/** So that the first chart needn't wait for the engine to start. */
export function warmUp(): void {
  const reader = startedEngine();
  reader.unref();
  reader.channel?.unref();
}

/** A development server that restarts leaves its engine behind, which would keep its models in memory. */
export const stopEngine = (): void => void engine?.kill();

function run(
  job: Job,
  onProgress: (event: RecognitionProgress) => void,
  gone?: AbortSignal,
): Promise<Answer> {
  const reader = startedEngine();
  return new Promise<Answer>((resolve, reject) => {
    const stopped = () => finish(() => reject(new Error('the recognition engine stopped')));
    const giveUp = () => reader.send('give up' satisfies Order);
    const finish = (settle: () => void) => {
      gone?.removeEventListener('abort', giveUp);
      reader.off('message', listen);
      reader.off('exit', stopped);
      reader.unref();
      reader.channel?.unref();
      settle();
    };
    const listen = (report: Report) => {
      if ('progress' in report) onProgress(report.progress);
      else finish(() => resolve(report.answer));
    };
    reader.on('message', listen);
    reader.on('exit', stopped);
    gone?.addEventListener('abort', giveUp);
    // Only while it works does the engine keep its parent alive.
    reader.ref();
    reader.channel?.ref();
    reader.send(job);
  });
}

const start = (): ChildProcess =>
  fork(fileURLToPath(new URL('./process.ts', import.meta.url)), {
    // The whole of tsx, with its part for CommonJS, makes typed arrays a quarter slower.
    execArgv: ['--import', 'tsx/esm'],
    serialization: 'advanced',
  });

const stopped = (gone: AbortSignal) => (error: unknown) => {
  if (!gone.aborted) console.error('[recognise]', error);
  return failure('识别引擎意外停止，请重试');
};

/**
 * `curl --data-binary @chart.png http://localhost:5173/api/recognise` answers the reading as JSON. With `?progress`
 * the answer is a line of its own, after a line for each step on the way; `?lattice=JSON` is one that a person confirmed.
 * `/api/recognise-legend?lattice=JSON&box=JSON` reads only the legend that a person framed.
 */
export const recognition = new Hono()
  .post('/recognise', async (context) => {
    const file = new Uint8Array(await context.req.arrayBuffer());
    const gone = context.req.raw.signal;
    const geometry = fieldOf(ConfirmedLattice, 'lattice', context.req.query('lattice'));
    const answer = (onProgress?: (event: RecognitionProgress) => void) =>
      recognise(file, { gone, geometry, ...(onProgress && { onProgress }) }).catch(stopped(gone));
    if (context.req.query('progress') === undefined) return context.json(await answer());
    return stream(context, async (lines) => {
      const write = (report: Report) => lines.write(`${JSON.stringify(report)}\n`);
      await write({ answer: await answer((progress) => void write({ progress })) });
    });
  })
  .post('/recognise-legend', async (context) => {
    const lattice = fieldOf(FittedLattice, 'lattice', context.req.query('lattice'));
    const box = fieldOf(LegendBox, 'box', context.req.query('box'));
    if (!lattice || !box) return context.json(failure('missing_geom_or_legendBox'));
    const file = new Uint8Array(await context.req.arrayBuffer());
    const gone = context.req.raw.signal;
    return context.json(await recognise(file, { gone, legend: { lattice, box } }).catch(stopped(gone)));
  });

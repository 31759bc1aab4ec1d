// Inlined, since pages opened from local files may not start a worker from a file.

import type { Tasks } from './worker.ts';
import FilterWorker from './worker.ts?worker&inline';

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

let worker: Worker | null = null;
let turns = 0;
const waiting = new Map<number, Waiting>();

/** Works on a picture away from the page, which answers meanwhile. */
export function inWorker<Name extends keyof Tasks>(
  task: Name,
  ...parameters: Parameters<Tasks[Name]>
): Promise<ReturnType<Tasks[Name]>> {
  worker ??= startWorker();
  const turn = ++turns;
  worker.postMessage({ turn, task, parameters });
  return new Promise((resolve, reject) => {
    waiting.set(turn, { resolve: resolve as Waiting['resolve'], reject });
  });
}

function startWorker(): Worker {
  const started = new FilterWorker();
  started.addEventListener('message', ({ data: { turn, result } }) => {
    waiting.get(turn)?.resolve(result);
    waiting.delete(turn);
  });
  // The next task starts another one; this one would go on, and keep its pictures.
  started.addEventListener('error', ({ message }) => {
    started.terminate();
    worker = null;
    for (const { reject } of waiting.values()) reject(new Error(message));
    waiting.clear();
  });
  return started;
}

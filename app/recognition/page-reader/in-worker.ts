import type { Chart, PageReading } from './read.ts';
// Inlined, since pages opened from local files may not start a worker from a file.
import ReaderWorker from './worker.ts?worker&inline';

/** Reads a chart away from the page, which answers meanwhile. */
export function readInWorker(chart: Chart, signal: AbortSignal): Promise<PageReading> {
  const worker = new ReaderWorker();
  return new Promise<PageReading>((resolve, reject) => {
    worker.addEventListener('message', ({ data }) => resolve(data));
    worker.addEventListener('error', ({ message }) => reject(new Error(message)));
    signal.addEventListener('abort', () => reject(signal.reason));
    worker.postMessage(chart);
  }).finally(() => worker.terminate());
}

/*
 * Runs a picture task, chosen by name, in a worker and posts its result back with the `turn` it
 * came with.
 */
import { clusterColours } from './cluster.ts';
import { drawGreys, drawLines } from './tones.ts';

const TASKS = { clusterColours, drawGreys, drawLines };
export type Tasks = typeof TASKS;

addEventListener('message', ({ data: { turn, task, parameters } }) => {
  postMessage({
    turn,
    result: (TASKS[task as keyof Tasks] as (...all: unknown[]) => unknown)(...parameters),
  });
});

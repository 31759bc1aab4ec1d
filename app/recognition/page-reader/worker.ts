/*
 * Answers each chart posted to this worker with its reading.
 */
import { type Chart, readByHand } from './read.ts';

addEventListener('message', ({ data }: MessageEvent<Chart>) => postMessage(readByHand(data)));

/*
 * Keeps a stopwatch as banked seconds plus, while it runs, the time since its last start, so that
 * nothing has to tick.
 */
import { twoDigits } from '../shell/time-text.ts';
import type { BeadingGuide } from './types.ts';

type Timer = BeadingGuide['timer'];

export const timerSeconds = ({ seconds, since, running }: Timer): number =>
  Math.floor(seconds + (running ? (Date.now() - since) / 1000 : 0));

/** Minutes go on past 99, without hours. */
export function formatTime(seconds: number): string {
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
}

export function startTimer(timer: Timer): void {
  timer.since = Date.now();
  timer.running = true;
}

export function pauseTimer(timer: Timer): void {
  // Banking only while the clock runs lets a second pause add nothing.
  if (timer.running) timer.seconds += (Date.now() - timer.since) / 1000;
  timer.running = false;
}

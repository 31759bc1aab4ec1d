import type { BeadingGuide } from './types.ts';

type Timer = BeadingGuide['timer'];

export const timerSeconds = ({ acc, startTs, running }: Timer): number =>
  Math.floor(acc + (running ? (Date.now() - startTs) / 1000 : 0));

/** Minutes go on past 99, without hours. */
export function formatTime(seconds: number): string {
  const two = (value: number) => String(value).padStart(2, '0');
  return `${two(Math.floor(seconds / 60))}:${two(seconds % 60)}`;
}

export function startTimer(timer: Timer): void {
  timer.startTs = Date.now();
  timer.running = true;
}

export function pauseTimer(timer: Timer): void {
  if (timer.running) timer.acc += (Date.now() - timer.startTs) / 1000;
  timer.running = false;
}

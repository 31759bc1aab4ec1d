/*
 * Writes the state of the beading guide into the bars around the board and keeps the clock's
 * display going. Everything reads the shared guideState. updateBars covers all but the clock,
 * which showClock redraws by itself while an interval runs.
 */
import { byId, showPressed } from '../shell/dom.ts';
import { formatTime, pauseTimer, startTimer, timerSeconds } from './clock.ts';
import { allDone, colourProgress } from './flow.ts';
import { guideState } from './session.ts';

/**
 * Indexed by countMode, so the order matters: 0 is off, 1 counts along rows, 2 down columns.
 */
const COUNT_ICONS = [
  ['∞', 'ico-count-free'],
  ['→', 'ico-count-row'],
  ['↓', 'ico-count-column'],
] as const;

const write = (id: string, text: string) => {
  byId(id, HTMLElement).textContent = text;
};

function setIcon(buttonId: string, [sign, icon]: readonly [string, string]): void {
  const element = byId(buttonId, HTMLElement).querySelector('.ico') as HTMLElement;
  element.textContent = sign;
  element.className = `ico ${icon}`;
}

/** Brings the bars around the board up to date. */
export function updateBars(): void {
  const { total, percent } = colourProgress(guideState);
  // Undefined when no colour in the map is current; the bar then shows 全部 and the total.
  const current = guideState.colorMap.get(guideState.currentHex ?? '');
  const dot = byId('bdDot', HTMLElement);
  dot.classList.toggle('every', !current);
  dot.style.setProperty('--c', current?.hex ?? '');
  write('bdCode', current?.name ?? '全部');
  write('bdCount', `${current?.count ?? total} 颗`);
  write('bdDone', allDone(guideState) ? '结束拼豆' : '完成');
  write('bdProgF', `${percent}%`);
  byId('bdProgBar', HTMLElement).style.setProperty('--p', `${percent}%`);

  const switches = {
    bdCodeBtn: guideState.showCode,
    bdCountBtn: guideState.countMode > 0,
    bdGuideBtn: guideState.lines.on,
    bdCmpBtn: guideState.compare,
    bdBlockBtn: guideState.block.on,
    bdMarkBtn: guideState.mark.mode !== 'off',
  };
  for (const [id, on] of Object.entries(switches)) showPressed(byId(id, HTMLElement), on);
  setIcon('bdCountBtn', COUNT_ICONS[guideState.countMode]);
}

const TICK_MS = 500;
/**
 * Kept here so that stopClock can end the interval that toggleTimer began.
 */
let ticker: ReturnType<typeof setInterval> | undefined;

export function showClock(): void {
  write('bdTimerStr', formatTime(timerSeconds(guideState.timer)));
  setIcon('bdTimerBtn', guideState.timer.running ? ['⏸', 'ico-pause'] : ['▶', 'ico-play']);
}

export function toggleTimer(): void {
  if (guideState.timer.running) stopClock();
  else {
    startTimer(guideState.timer);
    ticker = setInterval(showClock, TICK_MS);
    showClock();
  }
}

/**
 * Works on a stopped clock too: clearing an undefined or finished interval does nothing. The last
 * redraw brings back the play icon.
 */
export function stopClock(): void {
  clearInterval(ticker);
  pauseTimer(guideState.timer);
  showClock();
}

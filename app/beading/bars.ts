import { byId } from '../shell/dom.ts';
import { _bdFmt, _bdTimerSecs, pauseTimer, startTimer } from './clock.ts';
import { _bdAllDone, colorProgress } from './flow.ts';
import { _bd } from './session.ts';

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
export function _bdUpdateUI(): void {
  const { total, percent } = colorProgress(_bd);
  const current = _bd.cmap.get(_bd.currentHex ?? '');
  const dot = byId('bdDot', HTMLElement);
  dot.classList.toggle('every', !current);
  dot.style.setProperty('--c', current?.hex ?? '');
  write('bdCode', current?.name ?? '全部');
  write('bdCount', `${current?.count ?? total} 颗`);
  write('bdDone', _bdAllDone(_bd) ? '结束拼豆' : '完成');
  write('bdProgF', `${percent}%`);
  byId('bdProgBar', HTMLElement).style.setProperty('--p', `${percent}%`);

  const switches = {
    bdCodeBtn: _bd.showCode,
    bdCountBtn: _bd.countMode > 0,
    bdGuideBtn: _bd.guide.on,
    bdCmpBtn: _bd.compare,
    bdBlockBtn: _bd.block.on,
    bdMarkBtn: _bd.mark.mode !== 'off',
  };
  for (const [id, on] of Object.entries(switches)) byId(id, HTMLElement).classList.toggle('on', on);
  setIcon('bdCountBtn', COUNT_ICONS[_bd.countMode]);
}

const TICK_MS = 500;
let ticker: ReturnType<typeof setInterval> | undefined;

export function showClock(): void {
  write('bdTimerStr', _bdFmt(_bdTimerSecs(_bd.timer)));
  setIcon('bdTimerBtn', _bd.timer.running ? ['⏸', 'ico-pause'] : ['▶', 'ico-play']);
}

export function _bdToggleTimer(): void {
  if (_bd.timer.running) stopClock();
  else {
    startTimer(_bd.timer);
    ticker = setInterval(showClock, TICK_MS);
    showClock();
  }
}

export function stopClock(): void {
  clearInterval(ticker);
  pauseTimer(_bd.timer);
  showClock();
}

import { byId, onPress } from '../shell/dom.ts';
import { closeLayer, openLayer } from '../shell/layers.ts';
import { services } from '../shell/services.ts';
import { formatTime, timerSeconds } from './clock.ts';
import { colourProgress } from './flow.ts';
import { guideState } from './session.ts';

/** Sums the beading up. It ends nothing: the clock goes on. */
export function showSummary(): void {
  const time = formatTime(timerSeconds(guideState.timer));
  const { total } = colourProgress(guideState);
  byId('bdSumText', HTMLElement).textContent =
    `共 ${guideState.list.length} 色 · ${total} 颗 · 用时 ${time} · ${guideState.mark.set.size} 处标记`;
  openLayer('bdSummary');
}

export function startSummary(): void {
  onPress('bdSumStay', () => closeLayer('bdSummary'));
  onPress('bdSumFlat', () => {
    closeLayer('bdSummary');
    services.projectBeading?.();
  });
}

import { byId, onPress } from '../shell/dom.ts';
import { closeLayer, openLayer } from '../shell/layers.ts';
import { services } from '../shell/services.ts';
import { _bdFmt, _bdTimerSecs } from './clock.ts';
import { colorProgress } from './flow.ts';
import { _bd } from './session.ts';

/** Sums the beading up. It ends nothing: the clock goes on. */
export function _bdShowSummary(): void {
  const time = _bdFmt(_bdTimerSecs(_bd.timer));
  const { total } = colorProgress(_bd);
  byId('bdSumText', HTMLElement).textContent =
    `共 ${_bd.list.length} 色 · ${total} 颗 · 用时 ${time} · ${_bd.mark.set.size} 处标记`;
  openLayer('bdSummary');
}

export function startSummary(): void {
  onPress('bdSumStay', () => closeLayer('bdSummary'));
  onPress('bdSumFlat', () => {
    closeLayer('bdSummary');
    services.__bdEnterSameScreen?.();
  });
}

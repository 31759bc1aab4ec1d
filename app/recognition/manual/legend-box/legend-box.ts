import { byId, onPress, onSinglePress } from '../../../shell/dom.ts';
import { closeLayer, openLayer } from '../../../shell/layers.ts';
import type { Box } from '../../fitted-lattice.ts';
import { bindBox, fitStage, placeBox } from '../stage.ts';

/** Down to the very edge, or a legend at the bottom would be cut off. */
const FIRST_BOX: Box = { L: 2, R: 98, T: 76, B: 100 };

let box = FIRST_BOX;

function setBox(next: Box): void {
  box = next;
  placeBox('lgCrop', next);
}

/** Lets the user frame the chart's legend. */
export function openLegendBox(size: { width: number; height: number }, address: string): void {
  openLayer('lgPage');
  byId('lgImg', HTMLImageElement).src = address;
  fitStage('lgStage', size);
  setLegendBusy(false);
  setBox(FIRST_BOX);
}

/** With the box as the user has left it. */
export function reopenLegendBox(): void {
  openLayer('lgPage');
  setLegendBusy(false);
}

export function setLegendBusy(isBusy: boolean): void {
  const button = byId('lgConfirm', HTMLButtonElement);
  button.disabled = isBusy;
  button.textContent = isBusy ? '识别中…' : '确认并识别图例';
}

export function closeLegendBox(): void {
  closeLayer('lgPage');
}

export function startLegendBox(road: { confirm(box: Box): void; skip(): void; back(): void }): void {
  onPress('lgBack', road.back);
  onSinglePress('lgConfirm', () => road.confirm(box));
  onSinglePress('lgSkip', road.skip);
  bindBox('lgCrop', { box: () => box, change: setBox });
}

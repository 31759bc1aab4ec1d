import { byId, onPress } from '../shell/dom.ts';
import { closeLayer, closeOnTapBeside, openLayer } from '../shell/layers.ts';
import { mergeAllBelowThreshold } from './recolour.ts';

const USUAL_THRESHOLD = 3;

/** The whole number that a merge threshold's text begins with; without one, or with 0, the usual threshold. */
export function readThreshold({ value }: HTMLInputElement): number {
  return Number.parseInt(value, 10) || USUAL_THRESHOLD;
}

export function openMergeDialog(): void {
  openLayer('mergeDialog');
}

export function startMergeDialog(): void {
  const close = () => closeLayer('mergeDialog');
  onPress('mergeLessBtn', openMergeDialog);
  onPress('mergeDialogCancel', close);
  closeOnTapBeside('mergeDialog');
  onPress('mergeDialogConfirm', () => {
    close();
    mergeAllBelowThreshold(readThreshold(byId('mergeThresholdInput', HTMLInputElement)));
  });
}

/** Moments of the recognition road that the native shell times. */
type TimingMark =
  | 'albumJs'
  | 'albumCachedJs'
  | 'bridgeCall'
  | 'resultJs'
  | 'resultParsed'
  | 'alignmentActive'
  | 'alignmentDrawn'
  | 'alignmentConfirm'
  | 'gridApplied'
  | 'reviewActive'
  | 'reviewFrame';

export function markRecognitionTiming(mark: TimingMark): void {
  window.RecognizeBridge?.markRecognitionTiming?.(mark);
}

/** Whether the phone itself will read the chart. Changes the wording only: the shell chooses the road. */
export function readsOnDevice(): boolean {
  try {
    return window.RecognizeBridge?.isOnDeviceReady?.() === true;
  } catch {
    return false;
  }
}

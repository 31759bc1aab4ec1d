import { beadingRun } from '../canvas/beading-run.ts';
import { editor } from '../canvas/state.ts';
import type { BeadingSession } from '../pattern/beading.ts';
import { isLayerOpen } from '../shell/layers.ts';
import { services } from '../shell/services.ts';
import { isBegun } from './flow.ts';
import { collectProgress, guideState } from './session.ts';

/** The run that the phone has refused to save, until a save succeeds. */
let refused: BeadingSession | null = null;

/** Saves how far the beading has come. False when that failed; the run still goes on while its pattern is in hand. */
export function saveProgress({ quietly = false } = {}): boolean {
  const progress = collectProgress(guideState);
  const isSaved = services.saveBeadingState?.(progress, quietly) ?? false;
  refused = isSaved ? null : beadingRun.session;
  const { drawingTs: ts } = beadingRun;
  if (ts) beadingRun.progress.set(ts, progress);
  const { currentPixelData: pattern, version } = editor;
  if (pattern) {
    beadingRun.kept = { pattern, version, ts, isDraft: false, progress };
    if (isSaved) editor.savedVersion = version;
  }
  return isSaved;
}

/** Nobody is asked on the way out, so what has been beaded is saved. A look at a new pattern leaves no trace. */
export const keepProgress = (): boolean =>
  !(beadingRun.kept?.progress || isBegun(guideState)) || saveProgress();

/** Who was told of a failure is left in peace. */
const isWorthKeeping = (): boolean =>
  isLayerOpen('bdPage') && isBegun(guideState) && refused !== beadingRun.session;

let isPreparing = false;

/** Hours may pass before people leave, and a phone's battery ends without a word. */
export async function keepQuietly(): Promise<void> {
  if (isPreparing || !isWorthKeeping()) return;
  isPreparing = true;
  await services.prepareBeadingSave?.(guideState.mirrored);
  isPreparing = false;
  if (isWorthKeeping()) saveProgress({ quietly: true });
}

const TICKS_MS = 60_000;
let areTicksWaiting = false;

/** Ticks follow each other quickly: those of a while are saved together. */
export function keepTicks(): void {
  if (areTicksWaiting) return;
  areTicksWaiting = true;
  setTimeout(() => {
    areTicksWaiting = false;
    void keepQuietly();
  }, TICKS_MS);
}

/** Phones end apps that have left the screen without a word. */
export function startKeepingProgress(): void {
  document.addEventListener('visibilitychange', () => {
    if (!isLayerOpen('bdPage')) return;
    if (document.hidden) keepProgress();
    else refused = null; // room may have been made meanwhile
  });
}

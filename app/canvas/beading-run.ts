import type { BeadingProgress, BeadingSession } from '../pattern/beading.ts';
import type { PixelData } from '../pattern/types.ts';
import { services } from '../shell/services.ts';

/** Where a pattern is saved, and how far its beading has come. */
export interface KeptPattern {
  pattern: PixelData;
  /** The state of the pattern that was saved or beaded. */
  version: number;
  /** Null when the phone refused to save it. */
  ts: string | null;
  isDraft: boolean;
  progress: BeadingProgress | null;
}

/** What the guide, its neighbours on either side and the drawings hand each other. */
export const beadingRun = {
  session: null as BeadingSession | null,
  /** The drawing that this run is saved in; null until its first save. */
  drawingTs: null as string | null,
  /** While this pattern is in hand, its beading goes on where it was left, and is saved in the same drawing. */
  kept: null as KeptPattern | null,
  /** How far the drawings have come that were saved or opened since the app began; null before their first bead. */
  progress: new Map<string, BeadingProgress | null>(),
  /** The way back leads to the photo page. */
  isFromPhoto: false,
};

/**
 * A pattern comes back in hand that others have taken the place of: it goes on in its drawing, where that stands now,
 * which may have been opened by itself meanwhile, or deleted.
 */
export function goOnWithDrawing(last: KeptPattern): void {
  if (beadingRun.kept?.pattern === last.pattern) return;
  const progress = last.ts === null ? last.progress : beadingRun.progress.get(last.ts);
  if (progress !== undefined) beadingRun.kept = { ...last, progress };
}

/** From a finished pattern to its beads: by way of the consumption page, where there is one. */
export function startBeading(): void {
  if (services.openBeadPlan) services.openBeadPlan();
  else services.openBeadingPage?.();
}

/** The way back from the beads or their plan: to the photo page when it led here, else to the clean home. */
export function leaveBeading(): void {
  const { isFromPhoto } = beadingRun;
  beadingRun.isFromPhoto = false;
  if (isFromPhoto && services.reopenPhotoPage) services.reopenPhotoPage();
  else services.exitEditorToHome?.(false);
}

import { editor } from '../canvas/state.ts';
import { inBodyState } from '../shell/body-state.ts';

/** The full-screen view of the pattern canvas, shared with the projector's keystone and the creative modes. */
export const fullscreen = {
  /** Window pixels a canvas pixel. */
  perlerScale: 1,
  /** The scale that fits the canvas into the window: the zoom indicator's 100 %. */
  baseScale: 1,
  /** How far the picture's centre lies from its fitted place, in window pixels. */
  panX: 0,
  panY: 0,
  /** How far the middle between the bars lies below the window's middle. */
  centreY: 0,
  /** The creative page that the view was entered from, and that leaving it leads back to. */
  perlerEnterFrom: null as 'cf' | 'draw' | 'gh' | null,
};

export function resetPerlerView(): void {
  Object.assign(fullscreen, { perlerScale: 1, baseScale: 1, panX: 0, panY: 0, centreY: 0 });
}

export function showsCalligraphy(): boolean {
  const isSheet = Boolean(editor.calliState?.text) || editor.perlerRestoredMode === 'calligraphy';
  return isSheet && !inBodyState('filter-mode');
}

/** Whether the canvas shows a filter picture: one may still be loaded while a bead pattern has taken the canvas. */
export function showsFilterPicture(): boolean {
  return Boolean(
    editor.activeFilter && editor.lastFilterData && !editor.currentPixelData?.pixelColors.length,
  );
}

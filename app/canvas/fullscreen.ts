import { assign } from '../shell/assign.ts';
import { editor } from './state.ts';

/** The pages that lead to the full screen and are open again when it is left. */
export const CREATIVE_PAGES = { cf: 'calligraphyDialog', draw: 'drawPage', gh: 'ghPage' };

/** The full-screen view of the pattern canvas, shared with the projector's keystone and the creative modes. */
export const fullscreen = {
  /** Window pixels a canvas pixel. */
  scale: 1,
  /** The scale that fits the canvas into the window: the zoom indicator's 100 %. */
  baseScale: 1,
  /** How far the picture's centre lies from its fitted place, in window pixels. */
  panX: 0,
  panY: 0,
  /** How far the middle between the bars lies below the window's middle. */
  centreY: 0,
  /** The creative page that the view was entered from, and that leaving it leads back to. */
  enteredFrom: null as keyof typeof CREATIVE_PAGES | null,
};

export function resetView(): void {
  assign(fullscreen, { scale: 1, baseScale: 1, panX: 0, panY: 0, centreY: 0 });
}

export const showsSheet = (): boolean => editor.currentMode === 'calligraphy';

export const showsFilterPicture = (): boolean => editor.filterPicture !== null;

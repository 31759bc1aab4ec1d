export interface Size {
  width: number;
  height: number;
}

/** What stands around the picture, in window pixels; 0 for what isn't shown. */
export interface Surroundings {
  listWidth: number;
  toolbarHeight: number;
  /** Bars over the whole width, between which the picture is centred. */
  aboveHeight: number;
  belowHeight: number;
}

const MARGIN = 16;

/** The scale at which the picture fits the free part of the window, and how far its centre lies below the middle. */
export function fitPicture(
  picture: Size,
  view: Size,
  around: Surroundings,
): { scale: number; centreY: number } {
  const { listWidth, toolbarHeight, aboveHeight, belowHeight } = around;
  const width = view.width - listWidth - MARGIN;
  const height = view.height - Math.max(toolbarHeight, aboveHeight) - belowHeight - MARGIN;
  const scale = Math.min(width / picture.width, height / picture.height);
  return {
    scale: Number.isFinite(scale) && scale > 0 ? scale : 1,
    centreY: (aboveHeight - belowHeight) / 2,
  };
}

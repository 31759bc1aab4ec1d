/**
 * The states of the page body. Screens show a state by setting its class and read each other's state from it;
 * the style sheets show and hide parts of the frame accordingly.
 */
export type BodyState =
  /** The home tab is active. */
  | 'home-tab'
  /** No picture is open for editing. */
  | 'home-mode'
  /** A picture is on the pattern canvas. */
  | 'has-canvas'
  /** The current pattern came from a pixel picture. */
  | 'pixel-mode'
  /** A photo-filter picture is shown. */
  | 'filter-mode'
  /** The calligraphy page is open. */
  | 'cf-open'
  /** The canvas fills the screen. */
  | 'perler-mode'
  /** The full screen was entered from a creative mode: calligraphy, the draw page, or the helper grid (which has no class of its own). */
  | 'aux-ss'
  | 'aux-ss-cf'
  | 'aux-ss-draw'
  /** The pad that shifts the projected picture is shown. */
  | 'aux-pan'
  | 'keystone-calibrating';

export function setBodyState(state: BodyState, on: boolean): void {
  document.body.classList.toggle(state, on);
}

export function inBodyState(state: BodyState): boolean {
  return document.body.classList.contains(state);
}

/** Whether a picture is being edited, in whatever mode. */
export function isEditing(): boolean {
  return inBodyState('perler-mode') || inBodyState('filter-mode') || inBodyState('has-canvas');
}

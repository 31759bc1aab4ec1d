/*
 * Handles the button that hides and shows the full-screen controls. A press toggles them, and a
 * drag can put the button anywhere, even where hidden panels will return. When they do,
 * moveOffPanels measures them and moves the button to the first free spot.
 */
import { assign } from '../shell/assign.ts';
import { byId } from '../shell/dom.ts';
import { bindDragButton } from '../shell/drag-button.ts';
import type { Size } from './fit.ts';
import { areControlsHidden, floatingControls, setHidden, showControls } from './panels.ts';

type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** Where the button lies on none of the panels: its own place when that is free, else null when no corner is. */
function freeSpot(button: Box, view: Size, panels: Box[]): { left: number; top: number } | null {
  const width = button.right - button.left;
  const height = button.bottom - button.top;
  // Edges that just touch count as overlapping.
  const isFree = ({ left, top }: { left: number; top: number }) =>
    !panels.some(
      (panel) =>
        left <= panel.right && left + width >= panel.left && top <= panel.bottom && top + height >= panel.top,
    );
  const bottom = view.height - height - 30;
  const right = view.width - width - 12;
  // Its own place comes first, so a button that is in nobody's way stays put. In a 400 × 800
  // window a button of 40 × 40 gets right = 348 and bottom = 730.
  const spots = [
    { left: button.left, top: button.top },
    { left: 12, top: bottom },
    { left: right, top: bottom },
    { left: 12, top: 80 },
    { left: right, top: 80 },
    { left: (view.width - width) / 2, top: bottom },
  ];
  return spots.find(isFree) ?? null;
}

function place(button: HTMLElement, left: number, top: number): void {
  // A bottom offset from the stylesheet would compete with top, so it is switched off.
  assign(button.style, { left: `${left}px`, top: `${top}px`, bottom: 'auto' });
}

function moveOffPanels(): void {
  const button = byId('perlerHideBtn', HTMLElement);
  // Panels that aren't displayed measure zero wide and are left out, as their empty boxes could
  // block a free place.
  const panels = [...floatingControls(), byId('bottomTabBar', HTMLElement)]
    .map((panel) => panel.getBoundingClientRect())
    .filter(({ width }) => width > 0);
  const spot = freeSpot(button.getBoundingClientRect(), { width: innerWidth, height: innerHeight }, panels);
  // Without a free spot the button stays where it is.
  if (spot) place(button, spot.left, spot.top);
}

function toggleControls(): void {
  if (areControlsHidden()) {
    // The controls have to be shown first, since hidden ones have no box to measure.
    showControls();
    moveOffPanels();
  } else setHidden(true);
}

/** A press hides or shows the controls; a drag moves the button out of the way. */
export function startHideButton(): void {
  const button = byId('perlerHideBtn', HTMLElement);
  bindDragButton(button, {
    // A finger that trembles by up to 3 pixels either way still presses.
    isDrag: (right, down) => Math.max(Math.abs(right), Math.abs(down)) > 3,
    moveTo: (left, top) => place(button, left, top),
    press: toggleControls,
  });
}

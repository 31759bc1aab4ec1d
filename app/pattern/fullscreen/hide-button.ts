/*
 * Runs the button that hides and shows the controls, and keeps it from covering them. A press
 * toggles the controls; once they are shown again, the button looks for a place clear of the
 * panels. A drag places it by hand. Both ways end in `place`, which writes the position as inline
 * styles.
 */
import { byId } from '../../shell/dom.ts';
import type { Size } from './fit.ts';
import {
  areControlsHidden,
  getHideBtnTargets,
  hideAllPerlerButtons,
  showAllPerlerButtons,
} from './panels.ts';

type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/**
 * In layout pixels along either axis: a move of 3 is still a press, one of 4 a drag.
 */
const DRAG_STARTS = 3;

/** Where the button lies on none of the panels: its own place when that is free, else null when no corner is. */
export function freeSpot(button: Box, view: Size, panels: Box[]): { left: number; top: number } | null {
  const width = button.right - button.left;
  const height = button.bottom - button.top;
  // Touching edges count as overlap, so a free spot keeps a gap to each panel.
  const isFree = ({ left, top }: { left: number; top: number }) =>
    !panels.some(
      (panel) =>
        left <= panel.right && left + width >= panel.left && top <= panel.bottom && top + height >= panel.top,
    );
  // In a view of 400 × 800, a button of 40 × 40 gets the corners left 12 or 348 at top 730 or 80,
  // and last the middle at left 180, top 730.
  const bottom = view.height - height - 30;
  const right = view.width - width - 12;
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
  // A `bottom` from a style sheet would otherwise still apply beside `top`.
  Object.assign(button.style, { left: `${left}px`, top: `${top}px`, bottom: 'auto' });
}

function autoAdjustHideBtn(): void {
  if (areControlsHidden()) return;
  const button = byId('perlerHideBtn', HTMLElement);
  // Panels that aren't displayed measure zero at the origin and would block the top left corner.
  const panels = [...getHideBtnTargets(), byId('bottomTabBar', HTMLElement)]
    .map((panel) => panel.getBoundingClientRect())
    .filter(({ width }) => width > 0);
  const spot = freeSpot(button.getBoundingClientRect(), { width: innerWidth, height: innerHeight }, panels);
  // With no free spot the button stays where it is.
  if (spot) place(button, spot.left, spot.top);
}

function toggleControls(): void {
  if (!areControlsHidden()) {
    hideAllPerlerButtons();
    return;
  }
  showAllPerlerButtons();
  // Measured after a delay, by when the controls may be hidden again; `autoAdjustHideBtn` checks
  // that first.
  setTimeout(autoAdjustHideBtn, 50);
}

/** A press hides or shows the controls; a drag moves the button out of the way. */
export function startHideButton(): void {
  const button = byId('perlerHideBtn', HTMLElement);
  let press: { x: number; y: number; left: number; top: number; moved: boolean } | null = null;

  button.addEventListener('pointerdown', (event) => {
    const { left, top } = button.getBoundingClientRect();
    press = { x: event.clientX, y: event.clientY, left, top, moved: false };
    // Moves and the release keep reaching the button after the pointer has left it.
    button.setPointerCapture(event.pointerId);
  });
  button.addEventListener('pointermove', (event) => {
    if (!press) return;
    const [right, down] = [event.clientX - press.x, event.clientY - press.y];
    // Once set it stays set, so a drag that returns to its start doesn't count as a press.
    press.moved ||= Math.max(Math.abs(right), Math.abs(down)) > DRAG_STARTS;
    if (!press.moved) return;
    button.classList.add('dragging');
    place(button, press.left + right, press.top + down);
  });
  const release = () => {
    press = null;
    button.classList.remove('dragging');
  };
  button.addEventListener('pointerup', () => {
    // `release` forgets the press, so this must be asked first.
    if (press && !press.moved) toggleControls();
    release();
  });
  button.addEventListener('pointercancel', release);
  // Fingers are dealt with above, as browsers swallow the click that follows a quick drag; keys have no pointer.
  button.addEventListener('click', ({ detail }) => {
    // Clicks by pointer have a `detail` of 1 or more and would toggle a second time after
    // `pointerup`.
    if (detail === 0) toggleControls();
  });
}

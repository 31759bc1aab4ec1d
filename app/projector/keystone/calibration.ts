/*
 * Lets the user drag the four corners of the projected picture, and keeps or drops the result.
 * Entering remembers the present corners and fits the canvas. Each drag then turns the finger's
 * place into stored coordinates, holds it near home and passes it through setCorners, which
 * updates the shared keystone state, the warp and the handles together. Leaving either stores
 * those corners or puts the remembered ones back.
 */
import { assign } from '../../shell/assign.ts';
import { setBodyState } from '../../shell/body-state.ts';
import { clamp } from '../../shell/clamp.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { type Corners, cornersOf } from '../../shell/homography.ts';
import { services } from '../../shell/services.ts';
import { clampKeystoneCorner, mapCorners } from './corners.ts';
import {
  fromWindow,
  keystone,
  markKeystoneButton,
  renderKeystoneWarp,
  storeHome,
  storeKeystone,
  toWindow,
} from './keystone.ts';

/** What a cancelled calibration goes back to. */
let savedCorners: Corners | null = null;

function enterKeystoneCalibration(): void {
  if (keystone.isCalibrating) return;
  keystone.isCalibrating = true;
  savedCorners = keystone.corners;
  // The corners of a picture that was zoomed may lie outside the window, where no finger reaches them.
  services.fitCanvasToScreen?.();
  // Home is measured after the fit above, so it describes the fitted canvas and not a zoomed one.
  // Later entries keep it as long as there are corners that go with it.
  if (!savedCorners || !keystone.home) {
    keystone.view = { width: innerWidth, height: innerHeight };
    keystone.home = shownCorners();
    storeHome();
  }
  setCorners(savedCorners ?? keystone.home);
  setBodyState('keystone-calibrating', true);
  markKeystoneButton();
}

function shownCorners(): Corners {
  const box = byId('pixelCanvas', HTMLCanvasElement).getBoundingClientRect();
  return mapCorners(cornersOf(box), fromWindow);
}

/** Takes the corners over and shows the picture, the handles and the lines between them there. */
function setCorners(corners: Corners): void {
  keystone.corners = corners;
  renderKeystoneWarp();
  // However far the picture reaches, a finger must find its corners.
  const places = corners.map(toWindow).map(({ x, y }) => ({
    x: clamp(x, 0, innerWidth),
    y: clamp(y, 0, innerHeight),
  }));
  // Line `at` runs from corner `at` to the next one; for corner 3, (3 + 1) % 4 = 0 closes the
  // outline. Only these drawn places are held inside the window, while keystone.corners keeps the
  // real values.
  places.forEach((place, at) => {
    const next = places[(at + 1) % 4];
    const handle = byId(`kh${at}`, HTMLElement);
    assign(handle.style, { left: `${place.x}px`, top: `${place.y}px` });
    const ends = { x1: place.x, y1: place.y, x2: next.x, y2: next.y };
    for (const [end, value] of Object.entries(ends)) {
      document.getElementById(`kl${at}`)?.setAttribute(end, String(value));
    }
  });
}

/**
 * Does nothing outside a calibration, so callers needn't check first. Without that guard, a stray
 * cancel would replace the current corners with old ones from savedCorners.
 */
function exitKeystoneCalibration(save: boolean): void {
  if (!keystone.isCalibrating) return;
  keystone.isCalibrating = false;
  setBodyState('keystone-calibrating', false);
  if (save) storeKeystone();
  else keystone.corners = savedCorners;
  services.fitCanvasToScreen?.();
  markKeystoneButton();
}

/** The back key's first step; false when no corners are being set. */
export function cancelCorners(): boolean {
  // Read before the exit clears the flag; afterwards it would be false every time.
  const { isCalibrating } = keystone;
  exitKeystoneCalibration(false);
  return isCalibrating;
}

/**
 * Moves the corners home without ending the calibration, so cancelling can still bring back the
 * ones from before.
 */
function resetKeystoneCorners(): void {
  if (keystone.home) setCorners(keystone.home);
}

function bindHandle(at: number): void {
  const handle = byId(`kh${at}`, HTMLElement);
  handle.addEventListener('pointerdown', (event) => {
    event.preventDefault();
    // Capture keeps the moves coming when the finger slides off the handle. It also marks the
    // drag: the move listener ignores a pointer that isn't captured, such as a hovering mouse.
    handle.setPointerCapture(event.pointerId);
  });
  handle.addEventListener('pointermove', (event) => {
    const { corners, home } = keystone;
    if (!corners || !home || !handle.hasPointerCapture(event.pointerId)) return;
    const finger = fromWindow({ x: event.clientX, y: event.clientY });
    // `with` makes a new array. Writing into the old one would also change savedCorners or home,
    // which may be the very same array.
    setCorners(corners.with(at, clampKeystoneCorner(finger, at, home)) as Corners);
  });
}

export function startKeystoneCalibration(): void {
  services.exitKeystoneCalibration = exitKeystoneCalibration;
  onPress('keystoneBtn', enterKeystoneCalibration);
  onPress('keystoneCancelBtn', () => exitKeystoneCalibration(false));
  onPress('keystoneResetBtn', resetKeystoneCorners);
  onPress('keystoneDoneBtn', () => exitKeystoneCalibration(true));
  for (const at of [0, 1, 2, 3]) bindHandle(at);
  // Handles and lines are placed in window pixels, so a new window size needs them placed again
  // from the same corners.
  addEventListener('resize', () => {
    if (keystone.isCalibrating && keystone.corners) setCorners(keystone.corners);
  });
}

import { setBodyState } from '../../shell/body-state.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { type Corners, cornersOf } from '../../shell/homography.ts';
import { services } from '../../shell/services.ts';
import { clampKeystoneCorner, mapCorners } from './corners.ts';
import {
  keystone,
  renderKeystoneWarp,
  storeHome,
  storeKeystone,
  updateKeystoneBtnState,
} from './keystone.ts';

/** What a cancelled calibration goes back to. */
let savedCorners: Corners | null = null;

function enterKeystoneCalibration(): void {
  if (keystone.isCalibrating) return;
  keystone.isCalibrating = true;
  savedCorners = keystone.corners;
  // The corners of a picture that was zoomed may lie outside the window, where no finger reaches them.
  services.fitCanvasToScreen?.();
  if (!savedCorners || !keystone.home) {
    keystone.home = shownCorners();
    storeHome();
  }
  setCorners(savedCorners ?? keystone.home);
  setBodyState('keystone-calibrating', true);
  updateKeystoneBtnState();
}

function shownCorners(): Corners {
  const box = byId('pixelCanvas', HTMLCanvasElement).getBoundingClientRect();
  return mapCorners(cornersOf(box), ({ x, y }) => ({ x: x / innerWidth, y: y / innerHeight }));
}

/** Takes the corners over and shows the picture, the handles and the lines between them there. */
function setCorners(corners: Corners): void {
  keystone.corners = corners;
  renderKeystoneWarp();
  const percent = (fraction: number) => `${fraction * 100}%`;
  corners.forEach((corner, at) => {
    const next = corners[(at + 1) % 4];
    const handle = byId(`kh${at}`, HTMLElement);
    Object.assign(handle.style, { left: percent(corner.x), top: percent(corner.y) });
    const ends = { x1: corner.x, y1: corner.y, x2: next.x, y2: next.y };
    for (const [end, place] of Object.entries(ends)) {
      document.getElementById(`kl${at}`)?.setAttribute(end, percent(place));
    }
  });
}

function exitKeystoneCalibration(save: boolean): void {
  if (!keystone.isCalibrating) return;
  keystone.isCalibrating = false;
  setBodyState('keystone-calibrating', false);
  if (save) storeKeystone();
  else keystone.corners = savedCorners;
  services.fitCanvasToScreen?.();
  updateKeystoneBtnState();
}

/** The back key's first step; false when no corners are being set. */
export function cancelCorners(): boolean {
  const { isCalibrating } = keystone;
  exitKeystoneCalibration(false);
  return isCalibrating;
}

function resetKeystoneCorners(): void {
  if (keystone.home) setCorners(keystone.home);
}

function bindHandle(at: number): void {
  const handle = byId(`kh${at}`, HTMLElement);
  handle.addEventListener('pointerdown', (event) => {
    event.preventDefault();
    handle.setPointerCapture(event.pointerId);
  });
  handle.addEventListener('pointermove', (event) => {
    const { corners, home } = keystone;
    if (!corners || !home || !handle.hasPointerCapture(event.pointerId)) return;
    const finger = { x: event.clientX / innerWidth, y: event.clientY / innerHeight };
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
}

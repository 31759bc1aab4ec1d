import * as v from 'valibot';
import { fullscreen } from '../../canvas/fullscreen.ts';
import { setBodyState } from '../../shell/body-state.ts';
import { byId } from '../../shell/dom.ts';
import type { Corners } from '../../shell/homography.ts';
import { services } from '../../shell/services.ts';
import { readRecord, removeText, writeRecord } from '../../shell/storage.ts';
import { mapCorners } from './corners.ts';
import { warpOnto, warpStyle } from './warp.ts';

const CORNERS = 'zqlt_keystone';
const HOME = 'zqlt_keystone_home';
const PAN = 'zqlt_pan';

const pointSchema = v.object({ x: v.number(), y: v.number() });
const cornersSchema = v.tuple([pointSchema, pointSchema, pointSchema, pointSchema]);
const panSchema = v.object({ x: v.optional(v.number(), 0), y: v.optional(v.number(), 0) });

/** Corners as fractions of the window's width and height. */
export const keystone = {
  /** Where the canvas's corners lie, on the screen and in frames for the projector; null for the flat picture. */
  corners: null as Corners | null,
  /** Where they lay before the first correction. */
  home: null as Corners | null,
  isCalibrating: false,
};

export function storeKeystone(): void {
  writeRecord(CORNERS, keystone.corners);
}

export function storeHome(): void {
  writeRecord(HOME, keystone.home);
}

let warps = 0;

/** Brings the canvas onto its corners. False when it has none: then the full-screen view places it. */
export function renderKeystoneWarp(): boolean {
  if (!keystone.corners) return false;
  const canvas = byId('pixelCanvas', HTMLCanvasElement);
  const corners = mapCorners(keystone.corners, ({ x, y }) => ({ x: x * innerWidth, y: y * innerHeight }));
  const warp = warpOnto(canvas.width, canvas.height, corners);
  if (warp) canvas.style.transform = warpStyle(warp);

  const [topLeft, , bottomRight] = corners.map(({ x, y }) => `${Math.round(x)},${Math.round(y)}`);
  byId('keystoneReport', HTMLElement).textContent = [
    `[keystone] calls=${++warps}`,
    `src=${canvas.width}×${canvas.height}`,
    `dst TL=${topLeft} BR=${bottomRight}`,
    warp ? 'STATUS=OK' : 'ERROR=no map onto these corners\nSTATUS=ERR',
  ].join('\n');
  return true;
}

/** The corners go with the picture when it is shifted, by so many window pixels. */
export function syncKeystoneCornersWithPan(right: number, down: number): void {
  const shift = ({ x, y }: { x: number; y: number }) => ({
    x: x + right / innerWidth,
    y: y + down / innerHeight,
  });
  if (!keystone.corners) return;
  keystone.corners = mapCorners(keystone.corners, shift);
  keystone.home = keystone.home && mapCorners(keystone.home, shift);
  storeKeystone();
  storeHome();
}

export function savePan(): void {
  writeRecord(PAN, { x: fullscreen.panX, y: fullscreen.panY });
}

/** Back to the flat picture. Its home corners and the pan stay. */
function dropKeystone(): void {
  keystone.corners = null;
  removeText(CORNERS);
  updateKeystoneBtnState();
}

function clearKeystoneState(): void {
  keystone.home = null;
  keystone.isCalibrating = false;
  setBodyState('keystone-calibrating', false);
  Object.assign(fullscreen, { panX: 0, panY: 0 });
  removeText(HOME);
  removeText(PAN);
  dropKeystone();
}

export function updateKeystoneBtnState(): void {
  const isOn = keystone.corners !== null || keystone.isCalibrating;
  byId('keystoneBtn', HTMLElement).classList.toggle('keystone-active', isOn);
}

export function startKeystone(): void {
  Object.assign(services, { clearKeystoneState, dropKeystone, renderKeystoneWarp });
  keystone.corners = readRecord(CORNERS, cornersSchema);
  keystone.home = readRecord(HOME, cornersSchema);
  const pan = readRecord(PAN, panSchema);
  if (pan) Object.assign(fullscreen, { panX: pan.x, panY: pan.y });
  updateKeystoneBtnState();
}

import * as v from 'valibot';
import { fullscreen } from '../../canvas/fullscreen.ts';
import { assign } from '../../shell/assign.ts';
import { setBodyState } from '../../shell/body-state.ts';
import { byId } from '../../shell/dom.ts';
import type { Corners, Point } from '../../shell/homography.ts';
import { services } from '../../shell/services.ts';
import { readRecord, removeText, writeRecord } from '../../shell/storage.ts';
import { mapCorners } from './corners.ts';
import { warpOnto, warpStyle } from './warp.ts';

const CORNERS = 'zqlt_keystone';
const HOME = 'zqlt_keystone_home';
const PAN = 'zqlt_pan';
const VIEW = 'zqlt_keystone_view';

const pointSchema = v.object({ x: v.number(), y: v.number() });
const cornersSchema = v.tuple([pointSchema, pointSchema, pointSchema, pointSchema]);
const panSchema = v.object({ x: v.optional(v.number(), 0), y: v.optional(v.number(), 0) });

const viewSchema = v.object({ width: v.number(), height: v.number() });

/** Corners as fractions of the window's width and height. */
export const keystone = {
  /** The window in which they were set. A phone that is turned afterwards must not bend the picture on the table. */
  view: null as v.InferOutput<typeof viewSchema> | null,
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
  writeRecord(VIEW, keystone.view);
}

/** Where the window in which the corners were set lies in the present one, as large as fits. */
function viewBox() {
  const { width, height } = keystone.view ?? { width: innerWidth, height: innerHeight };
  const scale = Math.min(innerWidth / width, innerHeight / height);
  return {
    left: (innerWidth - width * scale) / 2,
    top: (innerHeight - height * scale) / 2,
    width: width * scale,
    height: height * scale,
  };
}

/** A corner in window pixels. */
export function toWindow({ x, y }: Point): Point {
  const { left, top, width, height } = viewBox();
  return { x: left + x * width, y: top + y * height };
}

/** A point of the window as a corner is kept. */
export function fromWindow({ x, y }: Point): Point {
  const { left, top, width, height } = viewBox();
  return { x: (x - left) / width, y: (y - top) / height };
}

/** Brings the canvas onto its corners. False when it has none: then the full-screen view places it. */
export function renderKeystoneWarp(): boolean {
  if (!keystone.corners) return false;
  const canvas = byId('pixelCanvas', HTMLCanvasElement);
  const corners = mapCorners(keystone.corners, toWindow);
  const warp = warpOnto(canvas.width, canvas.height, corners);
  if (warp) canvas.style.transform = warpStyle(warp);
  return true;
}

/** The corners go with the picture when it is shifted, by so many window pixels. */
export function syncKeystoneCornersWithPan(right: number, down: number): void {
  const { width, height } = viewBox();
  const shift = ({ x, y }: Point) => ({ x: x + right / width, y: y + down / height });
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
  markKeystoneButton();
}

function clearKeystoneState(): void {
  keystone.home = null;
  keystone.view = null;
  keystone.isCalibrating = false;
  setBodyState('keystone-calibrating', false);
  assign(fullscreen, { panX: 0, panY: 0 });
  removeText(HOME);
  removeText(VIEW);
  removeText(PAN);
  dropKeystone();
}

export function markKeystoneButton(): void {
  const isOn = keystone.corners !== null || keystone.isCalibrating;
  byId('keystoneBtn', HTMLElement).classList.toggle('keystone-active', isOn);
}

export function startKeystone(): void {
  assign(services, { clearKeystoneState, dropKeystone, renderKeystoneWarp });
  keystone.corners = readRecord(CORNERS, cornersSchema);
  keystone.home = readRecord(HOME, cornersSchema);
  keystone.view = readRecord(VIEW, viewSchema);
  const pan = readRecord(PAN, panSchema);
  if (pan) assign(fullscreen, { panX: pan.x, panY: pan.y });
  markKeystoneButton();
}

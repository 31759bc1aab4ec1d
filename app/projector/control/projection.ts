import type { BeadingSession } from '../../pattern/beading.ts';
import { assign } from '../../shell/assign.ts';
import { byId } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { fetchWithTimeout, succeeds } from '../../shell/http.ts';
import { isLayerOpen } from '../../shell/layers.ts';
import { FRAME_H, FRAME_W } from '../frame/geometry.ts';
import type { ProjectedPattern } from '../frame/placement.ts';
import { renderFrame } from '../frame/render.ts';
import { jpegText } from '../jpeg.ts';
import {
  CONTROL_TIMEOUT_MS,
  FRAME_TIMEOUT_MS,
  ProjectorBoxProtocol,
  type ProjectorConnection,
} from '../protocol.ts';
import { readCalibration, readConnection } from '../records.ts';
import { openingState, type ProjectorPageState } from '../state.ts';
import { createFramePush } from './push.ts';

const FRAME_QUALITY = 0.8;
const SOLID_QUALITY = 0.88;

/** The page's state; each opening begins anew. */
export let page: ProjectorPageState;
export let projected: ProjectedPattern;

/** The box as it was known when the page was opened. */
export const connection: ProjectorConnection & { ip: string } = {
  notifyUrl: '',
  frameUrl: '',
  token: '',
  ip: '',
};

let frame: CanvasRenderingContext2D;
/** Whether the table shows what was sent last. */
let isShown = false;
let push: ReturnType<typeof createFramePush> | undefined;
let showPage: () => void;

export function beginProjection(session: BeadingSession, showOnPage: () => void): void {
  const { pixelGrid: grid, cols, rows } = session;
  projected = { grid, cols, rows };
  assign(connection, readConnection());
  connection.ip = /\/\/([\d.]+)/.exec(connection.notifyUrl || connection.frameUrl)?.[1] ?? '';
  page = { ...openingState(session, readCalibration()), connected: connection.frameUrl !== '' };
  showPage = showOnPage;

  const canvas = byId('pcFrameCanvas', HTMLCanvasElement);
  canvas.width = FRAME_W;
  canvas.height = FRAME_H;
  frame = canvas.getContext('2d') as CanvasRenderingContext2D;
  push?.clearPending();
  isShown = false;
  refusals = 0;
  push = createFramePush({
    isOpen: () => connection.frameUrl !== '',
    isWanted: () => isLayerOpen('pcPage'),
    encode: (solid) => {
      if (solid) clearFrame();
      else renderFrame(frame, page, projected);
      return jpegText(canvas, solid ? SOLID_QUALITY : FRAME_QUALITY);
    },
    post: (body) =>
      fetchWithTimeout(ProjectorBoxProtocol.frame(connection), FRAME_TIMEOUT_MS, {
        method: 'POST',
        body,
      }).then(({ ok }) => ok),
    onSent,
  });
}

/** A single frame may be lost on its way. */
const REFUSALS_FOR_LOST = 3;
let refusals = 0;

function onSent(taken: boolean): void {
  const wasShown = isShown;
  isShown = taken;
  refusals = taken ? 0 : refusals + 1;
  if (taken && !wasShown) myToast('已投影');
  if (taken === page.connected || (!taken && refusals < REFUSALS_FOR_LOST)) return;
  page.connected = taken;
  if (!taken) myToast('投影没有接收画面：请检查电源与 Wi-Fi，或在右上角断开后重新扫码');
  changed('same');
}

/**
 * Every change of the state ends here. The page shows it, and so does the light: `now` after a direct action, `soon`
 * while a value is being moved, or `same` when the frame isn't touched.
 */
export function changed(light: 'now' | 'soon' | 'same'): void {
  showPage();
  if (light !== 'same') renderAndPush(light === 'now');
}

/** The frame is drawn only when its turn to be sent comes: a finger on a slider is quicker than any box. */
function renderAndPush(force: boolean): void {
  if (force) push?.clearPending();
  push?.pushFrame(force);
}

/** Sends the frame once more, or darkens it wholly. Whether the box has taken it; null when a newer one took its place. */
export const project = async (what: 'frame' | 'black'): Promise<boolean | null> =>
  (await push?.pushLast(what === 'black')) ?? null;

function clearFrame(): void {
  frame.fillStyle = '#000000';
  frame.fillRect(0, 0, FRAME_W, FRAME_H);
}

/** Tells the box its share of the settings: scale, stretch and brightness. It may have others from an earlier time. */
export function sendSettings(): void {
  if (connection.frameUrl)
    void ask(ProjectorBoxProtocol.pageSettings(connection, page.calib, page.brightness));
}

/** Whether the box agreed within a few seconds. */
export const ask = (address: string): Promise<boolean> => succeeds(address, CONTROL_TIMEOUT_MS);

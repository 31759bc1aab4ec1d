import { assign } from '../shell/assign.ts';
import { inBodyState } from '../shell/body-state.ts';
import { byId, onPress } from '../shell/dom.ts';
import { myToast } from '../shell/feedback.ts';
import { fetchWithTimeout } from '../shell/http.ts';
import { afterDrawing } from '../shell/pace.ts';
import { services } from '../shell/services.ts';
import { jpegText } from './jpeg.ts';
import { mapCorners } from './keystone/corners.ts';
import { keystone, toWindow } from './keystone/keystone.ts';
import { warpForFrame } from './keystone/warp.ts';
import { type BoxView, FRAME_TIMEOUT_MS, ProjectorBoxProtocol } from './protocol.ts';
import { readConnection, storeBases } from './records.ts';

/** The box that full-screen pictures go to. It stays the same until another code is read or the app starts anew. */
const link = { notifyUrl: '', frameUrl: '' };

/** How the box is to show the pictures. It isn't asked how it does at the start. */
const boxView: BoxView = { rotate: 0, scale: 1, mirror: false };

const connection = () => ({ ...link, token: readConnection().token });

/** Takes over the addresses of a code just read, and wakes the box without waiting for it. */
export function initProjection(notifyUrl: string, frameUrl: string): void {
  assign(link, { notifyUrl, frameUrl });
  storeBases(notifyUrl, frameUrl);
  if (notifyUrl) call(ProjectorBoxProtocol.activate(connection()));
}

/** Sends a request whose answer doesn't matter. */
function call(address: string): void {
  fetch(address, { mode: 'no-cors', cache: 'no-store' }).catch(() => {});
}

let underWay = new AbortController();

/**
 * Sends the canvas that the phone shows, warped as it is shown; a picture still under way is given up for it. Without a
 * box, or with nothing to show, nothing happens. Null when a newer picture took this one's place.
 */
async function sendFrame(): Promise<boolean | null> {
  underWay.abort();
  const cancel = new AbortController();
  underWay = cancel;
  try {
    const canvas = link.frameUrl && visibleCanvas();
    if (!canvas) return false;
    const picture = keystone.corners ? warpForFrame(canvas, mapCorners(keystone.corners, toWindow)) : canvas;
    const body = await jpegText(picture, 0.9);
    const address = ProjectorBoxProtocol.frame(connection());
    const reply = await fetchWithTimeout(address, FRAME_TIMEOUT_MS, { method: 'POST', body, cancel });
    return reply.ok;
  } catch (error) {
    if (underWay !== cancel) return null;
    console.warn('[projector]', error);
    return false;
  }
}

/** Sends the picture for someone who has asked for it, and says what became of it while they are there. */
async function project(): Promise<void> {
  const sent = await sendFrame();
  if (!inBodyState('perler-mode')) return;
  if (sent) pulse('projectBtn');
  else if (sent === false) myToast(link.frameUrl ? '投屏失败：投影未响应' : '未连接投影');
}

/** The pattern canvas, or the largest other one while a page shows that instead. */
function visibleCanvas(): HTMLCanvasElement | undefined {
  const area = ({ width, height }: HTMLCanvasElement) => width * height;
  const shown = [...document.querySelectorAll('canvas')].filter(
    (canvas) => area(canvas) > 0 && canvas.checkVisibility({ visibilityProperty: true }),
  );
  return (
    shown.find(({ id }) => id === 'pixelCanvas') ??
    shown.reduce<HTMLCanvasElement | undefined>(
      (largest, canvas) => (largest && area(largest) >= area(canvas) ? largest : canvas),
      undefined,
    )
  );
}

function changeBoxView(change: Partial<BoxView>): void {
  assign(boxView, change);
  if (link.notifyUrl) call(ProjectorBoxProtocol.viewSettings(connection(), boxView));
}

function pulse(id: string): void {
  const { classList } = byId(id, HTMLElement);
  classList.add('pulse');
  setTimeout(() => classList.remove('pulse'), 300);
}

export function startFrameSender(): void {
  const { notifyUrl, frameUrl } = readConnection();
  assign(link, { notifyUrl, frameUrl });
  services.sendFrame = sendFrame;
  // The top bar's button presses this one.
  onPress('projectBtn', () => afterDrawing(() => void project()));
  onPress('projRotateBtn', () => {
    changeBoxView({ rotate: ((boxView.rotate + 90) % 360) as BoxView['rotate'] });
    pulse('projRotateBtn');
  });
  onPress('projMirrorBtn', () => {
    changeBoxView({ mirror: !boxView.mirror });
    pulse('projMirrorBtn');
  });
  onPress('projScaleBtn', () => changeBoxView({ scale: Math.max(0.1, boxView.scale - 0.1) }));
  onPress('projScaleUpBtn', () => changeBoxView({ scale: Math.min(5, boxView.scale + 0.1) }));
}

/*
 * Asks the phone again and again for the picture it casts, draws each new one, and tells its size
 * or the lost connection in the status line.
 */
import './cast-pages.css';
import { byId } from '../../shell/dom.ts';
import { askForFrame, POLL_MS, showFrame } from './frames.ts';

const canvas = byId('c', HTMLCanvasElement);
const status = byId('status', HTMLElement);

let lastFrame: string | undefined;
let failures = 0;

/** Asks the phone that served this page what it casts. */
async function poll(): Promise<void> {
  try {
    const frame = await askForFrame('/state');
    failures = 0;
    if (!frame || frame === lastFrame) return;
    lastFrame = frame;
    if (await showFrame(canvas, frame)) status.textContent = `${canvas.width}×${canvas.height}`;
  } catch {
    failures++;
    // Three failures in a row still read as connecting, the fourth as cut off.
    status.textContent = failures > 3 ? '投屏已断开 — 请刷新页面' : '连接中...';
  }
}

setInterval(poll, POLL_MS);
void poll();

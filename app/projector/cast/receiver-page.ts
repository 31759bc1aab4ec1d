/*
 * Shows on another screen what a phone casts: the native side announces an address, which is then
 * polled for pictures.
 */
import './cast-pages.css';
import { byId } from '../../shell/dom.ts';
import { answerNative } from '../../shell/native.ts';
import { askForFrame, POLL_MS, showFrame } from './frames.ts';

const canvas = byId('c', HTMLCanvasElement);
const message = byId('msg', HTMLElement);

let source = '';
let polling: ReturnType<typeof setInterval> | undefined;

async function poll(): Promise<void> {
  // If another phone is announced during the request, this answer is outdated and is dropped.
  const asked = source;
  try {
    const frame = await askForFrame(`${asked}/state`);
    if (frame && asked === source && (await showFrame(canvas, frame))) canvas.hidden = false;
  } catch {
    // The last picture stays until the phone answers again.
  }
}

answerNative('__onCastDiscovered', (url) => {
  if (url === source) return;
  source = url;
  message.textContent = '已连接！正在接收画面…';
  message.classList.add('connected');
  // Otherwise each new address would add one more timer.
  clearInterval(polling);
  polling = setInterval(poll, POLL_MS);
});

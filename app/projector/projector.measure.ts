/*
 * Measures the projector page in the running app with a board of 104 × 104 beads. It stores the
 * connection of a bench box, starts a beading session and opens the control page. First it times
 * drawing and encoding on a canvas of its own, then it drags a slider on the page and watches the
 * frames go out. The two parts run one after the other, so neither slows the other down.
 */
import { createSession } from '../beading/session.ts';
import { beadingRun } from '../canvas/beading-run.ts';
import { editor } from '../canvas/state.ts';
import { openProjectorControlPage } from './control/page.ts';
import { page, projected } from './control/projection.ts';
import { FRAME_H, FRAME_W } from './frame/geometry.ts';
import { renderFrame } from './frame/render.ts';
import { jpegText } from './jpeg.ts';
import { storeBases, storeToken } from './records.ts';

const SIDE = 104;
const BOX = '/api/projector-box/bench';

/** A full board with its legend; then the legend is dragged about while the box takes 100 ms for each frame. */
export async function measure() {
  const { code } = await (await fetch(BOX)).json();
  const [, notify, frame, token] = /notify=(.*)&frame=(.*)&token=(.*)/.exec(code) ?? [];
  storeToken(token);
  storeBases(notify, frame);
  await fetch(`${BOX}/settings`, { method: 'PATCH', body: '{"delayMs":100}' });
  const palette = editor.activePalette;
  // Index 7x + 13y, wrapped at the palette's length, spreads the colours over the board: bead (2,
  // 1) asks for 27.
  const pixelColors = Array.from({ length: SIDE }, (_, y) =>
    Array.from({ length: SIDE }, (_, x) => palette[(x * 7 + y * 13) % palette.length]),
  );
  beadingRun.session = createSession(
    { pixelColors, colorMap: new Map(), cols: SIDE, rows: SIDE, cellSize: 1 },
    {},
  );
  openProjectorControlPage();
  const times = await drawingTimes();
  return { beads: SIDE * SIDE, ...times, ...(await dragLegend()) };
}

async function drawingTimes() {
  const canvas = document.createElement('canvas');
  canvas.width = FRAME_W;
  canvas.height = FRAME_H;
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  const median = async (work: () => unknown) => {
    const times: number[] = [];
    for (let round = 0; round < 15; round++) {
      const started = performance.now();
      await work();
      times.push(performance.now() - started);
    }
    // The middle of 15 sorted times: seven are no slower and seven no faster, so a slow first
    // round hardly counts.
    return times.sort((one, other) => one - other)[7];
  };
  const draw = () => renderFrame(context, page, projected);
  const send = () => {
    draw();
    return jpegText(canvas, 0.8);
  };
  const [drawn, encoded] = [await median(draw), await median(send)];
  // One corner moved by a hundredth of the board's width makes the frame a warped one. It is put
  // back afterwards, because the page shares this calibration with the drag that follows.
  page.calib.nine[0].dx = 0.01;
  const warped = await median(send);
  page.calib.nine[0].dx = 0;
  return { drawn, encoded, warped };
}

/** Moves the legend at every 16 ms, and looks at what leaves the phone when. */
async function dragLegend() {
  const tabs = [...document.querySelectorAll<HTMLElement>('#pcPage .tool')];
  tabs.find((button) => button.textContent?.includes('画面'))?.click();
  const slider = document.querySelector('#pcPage input[aria-label="图例位置"]') as HTMLInputElement;
  await pause(500);

  let movedAt = 0;
  let encodedMove = 0;
  const sent: { at: number; age: number }[] = [];
  const canvas = document.querySelector('#pcFrameCanvas') as HTMLCanvasElement;
  // Notes which slider move a picture can contain at the latest. With a move at 1000 ms, encoding
  // from 1010 and sending at 1040, the picture is 40 ms old.
  canvas.toBlob = (...parameters) => {
    encodedMove = movedAt;
    HTMLCanvasElement.prototype.toBlob.apply(canvas, parameters);
  };
  const { fetch } = window;
  window.fetch = (address, init) => {
    const at = performance.now();
    // Requests by other methods, such as polls, are passed on uncounted.
    if (init?.method === 'POST') sent.push({ at, age: at - encodedMove });
    return fetch(address, init);
  };
  const until = performance.now() + 2000;
  while (performance.now() < until) {
    slider.value = String((Number(slider.value) + 5) % 105);
    movedAt = performance.now();
    // Setting a value from a script fires no event, so the page has to be told.
    slider.dispatchEvent(new Event('input'));
    await pause(16);
  }
  window.fetch = fetch;
  return {
    frames: sent.length,
    shortestGap: Math.min(...sent.slice(1).map(({ at }, i) => at - sent[i].at)),
    oldest: Math.max(...sent.map(({ age }) => age)),
  };
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

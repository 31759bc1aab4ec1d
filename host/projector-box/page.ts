/** The table under a projector box: what it projects falls on a drawn pegboard. `?box=NAME` picks the box. */
import { html, render } from 'lit-html';
import { renderSVG } from 'uqr';
import type { BoxSettings, BoxState } from './box.ts';
import { lightOnTable, PITCH, pegboard, type Stand } from './light.ts';

const box = `/api/projector-box/${new URLSearchParams(location.search).get('box') ?? 'mine'}`;
const LOOK_MS = 150;
const BOARDS = [52, 78, 104, 120];
const KEYS = [
  ['up', '▲'],
  ['left', '◀'],
  ['ok', 'OK'],
  ['right', '▶'],
  ['down', '▼'],
  ['back', '返回'],
];

const element = <T extends Element>(selector: string) => document.querySelector(selector) as T;
const canvas = element<HTMLCanvasElement>('#board');
const light = element<HTMLImageElement>('#light');
let board = pegboard(104);
let stand: Stand = 'straight';
let shown = '';

/**
 * Peg centres must agree with `pixelOnPeg`, which counts from the middle of the board. With 104
 * columns the canvas is 1050 wide, so its middle lies at 525 and the first peg at 10: 515 to the
 * left, just as (0 + 0.5 - 52) * 10 gives there.
 */
function layBoard(): void {
  const { cols, rows, x, y } = board;
  canvas.width = (cols + 1) * PITCH;
  canvas.height = (rows + 1) * PITCH;
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.fillStyle = '#3b3d41';
  context.fillRect(0, 0, canvas.width, canvas.height);
  for (let column = 0; column < cols; column++) {
    for (let row = 0; row < rows; row++) {
      context.fillStyle = '#7d8087';
      context.beginPath();
      // An end angle of 7 lies beyond a full turn of about 6.28, so the arc closes to a whole
      // disc.
      context.arc((column + 1) * PITCH, (row + 1) * PITCH, PITCH * 0.2, 0, 7);
      context.fill();
    }
  }
  canvas.style.left = `${x - canvas.width / 2}px`;
  canvas.style.top = `${y - canvas.height / 2}px`;
}

function project({ code, frames, picture, showsCode }: BoxState): void {
  light.style.transform = lightOnTable(picture, stand).toString();
  light.style.filter = `brightness(${0.3 + picture.brightness * 0.07})`;
  // The server's route doesn't read what follows the question mark; a changed `frames` only makes
  // a new address, without which the image would keep the old frame.
  const wanted = showsCode
    ? `data:image/svg+xml,${encodeURIComponent(renderSVG(code, { whiteColor: '#fff', blackColor: '#000' }))}`
    : `${box}/frame?${frames}`;
  // This runs at every look, several times a second; only a changed address may set the image
  // loading again.
  if (wanted !== shown) light.src = wanted;
  shown = wanted;
}

const tell = (settings: Partial<BoxSettings>) =>
  fetch(`${box}/settings`, { method: 'PATCH', body: JSON.stringify(settings) });

function controls({ code, settings, passthrough }: BoxState) {
  // `on` is what the box last reported, and a change sends its opposite: with a `delayMs` of 0 the
  // box is told 800, with 800 it is told 0.
  const fault = (text: string, on: boolean, settingsOf: (on: boolean) => Partial<BoxSettings>) => html`
    <label>${text}<input type="checkbox" .checked=${on} @change=${() => tell(settingsOf(!on))}></label>`;
  // A new size also puts the board back where `pegboard` begins it, wherever it was dragged
  // before.
  const lay = ({ target }: Event) => {
    board = pegboard(Number((target as HTMLSelectElement).value));
    layBoard();
  };
  // Rendered anew at every look, yet lit-html touches only values that differ from the last
  // render. So the chosen board size and the slider keep what the person set, as their starting
  // values here never change.
  return html`
    <h2>连接码</h2>
    <div .innerHTML=${renderSVG(code)}></div>
    <code>${code}</code>
    <h2>遥控器${passthrough ? '（由手机接管）' : ''}</h2>
    <div class="remote">
      ${KEYS.map(([key, text]) => html`<button class=${key} @click=${() => fetch(`${box}/press/${key}`, { method: 'POST' })}>${text}</button>`)}
    </div>
    <h2>桌面</h2>
    <select @change=${lay}>
      ${BOARDS.map((side) => html`<option value=${side} ?selected=${side === 104}>${side}×${side} 豆板</option>`)}
    </select>
    <label>投影仪放歪了<input type="checkbox" @change=${() => {
      stand = stand === 'askew' ? 'straight' : 'askew';
    }}></label>
    <label>凑近看<input type="range" min="0.52" max="4" step="0.01" value="0.52" @input=${({
      target,
    }: Event) => {
      element<HTMLElement>('#table').style.setProperty('--near', (target as HTMLInputElement).value);
    }}></label>
    <h2>故障</h2>
    ${fault('反应慢', settings.delayMs > 0, (on) => ({ delayMs: on ? 800 : 0 }))}
    ${fault('丢掉画面', settings.dropping.length > 0, (on) => ({ dropping: on ? ['/frame'] : [] }))}
    ${fault('拒绝配对码', settings.refusing, (refusing) => ({ refusing }))}
    ${fault('断开网络', settings.gone, (gone) => ({ gone }))}`;
}

async function look(): Promise<void> {
  try {
    const state: BoxState = await (await fetch(box)).json();
    project(state);
    render(controls(state), element<HTMLElement>('aside'));
  } catch (error) {
    console.warn('the server is away', error);
  }
  // Set only after the answer or the failure, so looks never overlap, and a server that is away is
  // simply asked again.
  setTimeout(look, LOOK_MS);
}

// Only the board moves under a drag; the light stays, as `project` doesn't read `board`.
canvas.addEventListener('pointermove', ({ buttons, movementX, movementY }) => {
  if (!buttons) return;
  board = { ...board, x: board.x + movementX * 1.4, y: board.y + movementY * 1.8 };
  layBoard();
});

layBoard();
void look();

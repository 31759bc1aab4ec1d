/*
 * Lets the user set up a sheet of helper lines, see it in a small preview and take it to the full
 * screen. Type and colour live in `chosen`, the numbers in the sliders themselves, and `sheet`
 * joins both anew whenever something is drawn. Preview and final sheet go through the same
 * `paintHelperGrid`, so they differ only in scale and line width.
 */
import { takeCanvas } from '../../canvas/show.ts';
import { editor } from '../../canvas/state.ts';
import { assign } from '../../shell/assign.ts';
import { goBack } from '../../shell/back-router.ts';
import { byId, onPress, showPressed } from '../../shell/dom.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { enterSameScreen, forgetEntry } from '../same-screen.ts';
import {
  type GridType,
  isLines,
  lineWidth,
  paintHelperGrid,
  SHEET_WIDTH,
  sheetHeight,
} from './grid-sheet.ts';

const chosen = { type: 'mi' as GridType, colour: '#cc0000' };

const slider = (id: string): HTMLInputElement => byId(id, HTMLInputElement);

const sheet = () => ({
  ...chosen,
  columns: slider('gridCnt').valueAsNumber,
  rows: slider('gridRows').valueAsNumber,
  lineScale: slider('gridScale').valueAsNumber,
});

function openGridPage(): void {
  openLayer('ghPage');
  // Comes before `showChoice`, which reads the slider values that this may change.
  adaptSliders();
  showChoice();
}

export function closeGridPage(): void {
  // An entry that still waits for the projector would otherwise open the full screen after the
  // page is gone.
  forgetEntry();
  closeLayer('ghPage');
}

const LINE_COUNTS: Partial<Record<GridType, number>> = { hline: 20, vline: 16 };

/** Lines are counted otherwise than columns. */
function adaptSliders(): void {
  const count = slider('gridCnt');
  const lines = isLines(chosen.type);
  byId('gridCntLabel', HTMLElement).textContent = lines ? '线数' : '列数';
  byId('gridRowRow', HTMLElement).hidden = lines;
  // The limits must change before the value: a slider that still ends at 10 would cut 20 down to
  // 10. On the way back to squares the browser itself brings a count such as 16 down to 10.
  assign(count, lines ? { min: '6', max: '20' } : { min: '1', max: '10' });
  if (lines) count.value = String(LINE_COUNTS[chosen.type]);
}

function showChoice(): void {
  const { columns, rows, lineScale } = sheet();
  byId('gridCntVal', HTMLElement).textContent = String(columns);
  byId('gridRowVal', HTMLElement).textContent = String(rows);
  byId('gridScaleVal', HTMLElement).textContent = lineScale.toFixed(1);
  for (const option of choices('gtab-chip')) showPressed(option, option.dataset.t === chosen.type);
  for (const option of choices('gh-swatch')) showPressed(option, option.dataset.c === chosen.colour);
  drawPreview();
}

const choices = (name: string) => document.querySelectorAll<HTMLElement>(`#ghPage .${name}`);

const PREVIEW_HEIGHT = 300;
const THINNEST_LINE = 1.6;

/** Drawn small rather than shrunk: the thin lines of a shrunk sheet vanish. */
function drawPreview(): void {
  const canvas = byId('ghPreviewCanvas', HTMLCanvasElement);
  const context = canvas.getContext('2d');
  const room = Math.max(160, byId('ghPreviewWrap', HTMLElement).clientWidth - 24);
  const height = sheetHeight(sheet());
  // A sheet 960 high in a room of 400 gets the smaller of 0.323 and 0.3125, and never more than 1,
  // so it is shown 388 by 300.
  const scale = Math.min(room / SHEET_WIDTH, PREVIEW_HEIGHT / height, 1);
  const shown = [SHEET_WIDTH, height].map((side) => Math.max(1, Math.round(side * scale)));
  assign(canvas.style, { width: `${shown[0]}px`, height: `${shown[1]}px` });
  // The canvas has device pixels, its style CSS pixels. Setting the size also clears the canvas
  // and resets its transform, so scales do not pile up from one preview to the next.
  [canvas.width, canvas.height] = shown.map((side) => Math.round(side * devicePixelRatio));
  if (!context) return;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.scale(scale * devicePixelRatio, scale * devicePixelRatio);
  // The width is in sheet pixels and shrinks with the rest: at a scale of 0.3125 a line needs 5.12
  // of them to show as 1.6.
  paintHelperGrid(context, sheet(), Math.max(lineWidth(sheet()), THINNEST_LINE / scale));
}

function drawSheet(): void {
  editor.sheet = null;
  // Heights can be fractions, as nine columns and one row give 244.4, but a canvas has whole
  // pixels.
  const size = { width: SHEET_WIDTH, height: Math.floor(sheetHeight(sheet())) };
  const context = takeCanvas('calligraphy', size);
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, size.width, size.height);
  paintHelperGrid(context, sheet(), lineWidth(sheet()));
}

export function startGrids(): void {
  services.openGridPage = openGridPage;
  onPress('ghPageBack', goBack);
  // `drawSheet` runs only once the entry goes ahead, and reads the settings as they are then.
  onPress('ghEnterBtn', () => enterSameScreen('gh', drawSheet));
  for (const id of ['gridCnt', 'gridRows', 'gridScale']) slider(id).addEventListener('input', showChoice);
  // The chips and swatches are looked up once, so they must be in the document by now.
  for (const option of choices('gtab-chip')) {
    option.addEventListener('click', () => {
      chosen.type = option.dataset.t as GridType;
      adaptSliders();
      showChoice();
    });
  }
  for (const option of choices('gh-swatch')) {
    option.addEventListener('click', () => {
      chosen.colour = option.dataset.c ?? chosen.colour;
      showChoice();
    });
  }
}

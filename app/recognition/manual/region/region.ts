import { html, render } from 'lit-html';
import { byId, onPress, onSinglePress } from '../../../shell/dom.ts';
import { closeLayer, openLayer } from '../../../shell/layers.ts';
import { pictureSize } from '../../../shell/picture.ts';
import type { Box, ManualLattice, ManualRegion } from '../../fitted-lattice.ts';
import { type Lines, snapCorner, snapMoved, snapSides } from '../crop-box.ts';
import { bindBox, fitStage, placeBox } from '../stage.ts';

const FIRST_BOX: Box = { L: 8, R: 92, T: 8, B: 92 };
/** How far, in per cent, the first box goes for a line. */
const FIRST_REACH = 5;
/** Layout pixels from which a line catches a side under the finger. */
const REACH = 10;

let lattice: ManualLattice;
let lines: Lines;
let region: ManualRegion;

/** Lets the user crop the chart to its cells. The box keeps to the lattice's lines. */
export function openRegion(next: ManualLattice, address: string): void {
  lattice = next;
  openLayer('mrPage');
  byId('mrImg', HTMLImageElement).src = address;
  const stage = fitStage('mrStage', { width: next.origW, height: next.origH });
  const { width, height } = pictureSize(next.img);
  lines = {
    vertical: linesAlong(next.gridOffsetX, next.cellImg, width),
    horizontal: linesAlong(next.gridOffsetY, next.cellImg, height),
    reachX: (REACH / stage.width) * 100,
    reachY: (REACH / stage.height) * 100,
  };
  drawLines();
  const box = snapSides(FIRST_BOX, { ...lines, reachX: FIRST_REACH, reachY: FIRST_REACH });
  setBox(box.R - box.L >= FIRST_REACH && box.B - box.T >= FIRST_REACH ? box : FIRST_BOX);
}

/** Every line through one of them, in per cent of the length. */
function linesAlong(offset: number, pitch: number, length: number): number[] {
  const first = ((offset % pitch) + pitch) % pitch;
  const count = Math.floor((length + 1 - first) / pitch) + 1;
  return Array.from({ length: Math.max(0, count) }, (_, i) => ((first + i * pitch) / length) * 100);
}

function drawLines(): void {
  const upright = lines.vertical.map((at) => html`<i style="left:${at.toFixed(2)}%"></i>`);
  const level = lines.horizontal.map((at) => html`<i class="level" style="top:${at.toFixed(2)}%"></i>`);
  render([...upright, ...level], byId('mrGridOverlay', HTMLElement));
}

function setBox(box: Box): void {
  const { width, height } = pictureSize(lattice.img);
  const cells = (percent: number, length: number) =>
    Math.max(1, Math.round(((percent / 100) * length) / lattice.cellImg));
  region = { ...box, cols: cells(box.R - box.L, width), rows: cells(box.B - box.T, height) };
  placeBox('mrCrop', box);
  render(
    html`<b>当前网格：${region.cols}×${region.rows} 格</b> · 拖框体移动 / 拖四角调边界 · 自动吸附格线`,
    byId('mrTip', HTMLElement),
  );
}

/** With the box as the user has left it. */
export function reopenRegion(): void {
  openLayer('mrPage');
}

export function closeRegion(): void {
  closeLayer('mrPage');
}

export function startRegion(road: { confirm(region: ManualRegion): void; back(): void }): void {
  onPress('mrBack', road.back);
  onSinglePress('mrDone', () => road.confirm(region));
  bindBox('mrCrop', {
    box: () => region,
    change: (box, corner) => setBox(corner ? snapCorner(box, corner, lines) : snapMoved(box, lines)),
  });
}

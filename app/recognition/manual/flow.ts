import { codeKey } from '../../../lane/colour/codes.ts';
import { myToast } from '../../shell/feedback.ts';
import { hideLoading, showLoading } from '../../shell/loading.ts';
import { askShell } from '../../shell/native.ts';
import { loadPicture, type Picture, pictureSize, readableCanvas } from '../../shell/picture.ts';
import { FramedLegend, RecognitionResult } from '../answer.ts';
import { fbOptedOut, fbSubmitGridcrop } from '../feedback/feedback.ts';
import { readInWorker } from '../page-reader/in-worker.ts';
import type { PageReading } from '../page-reader/read.ts';
import { recognition } from '../session.ts';
import { forgetAlign, openAlign, reopenAlign, startAlign } from './align/align.ts';
import {
  type Box,
  boxOnSource,
  cellsIn,
  cellsOnSource,
  legendLattice,
  type ManualChart,
  type ManualLattice,
  type ManualRegion,
} from './lattice.ts';
import { closeLegendBox, openLegendBox, setLegendBusy, startLegendBox } from './legend-box/legend-box.ts';
import { closeRegion, openRegion, reopenRegion, startRegion } from './region/region.ts';

/** Takes over once the cells are read. */
interface Road {
  apply(result: RecognitionResult): void;
  /** The page has read the chart itself, on the working copy `img`. */
  applyOwn(reading: OwnReading): void;
}

export interface OwnReading extends PageReading {
  img: Picture;
}

let road: Road;
let chart: ManualChart | null = null;
let lattice: ManualLattice | null = null;
let region: ManualRegion | null = null;
/** Counts the user's steps: an answer that was asked for on an earlier one comes too late. */
let step = 0;

const LONGEST_SIDE = 2000;

/** Opens the manual road on a chart's picture. All its steps work on a copy that isn't too large for them. */
export async function openManualAlign(picture: Picture, uri: string): Promise<void> {
  await alignOn(picture, uri, uri);
}

async function alignOn(picture: Picture, address: string, srcUri: string | null): Promise<void> {
  const { width, height } = pictureSize(picture);
  const shrink = Math.min(1, LONGEST_SIDE / Math.max(width, height));
  const resizeWidth = Math.max(1, Math.round(width * shrink));
  const resizeHeight = Math.max(1, Math.round(height * shrink));
  const mine = ++step;
  const img =
    shrink < 1
      ? await createImageBitmap(picture, { resizeWidth, resizeHeight, resizeQuality: 'high' })
      : picture;
  if (mine !== step) return;
  releasePicture();
  chart = { img, origW: width, origH: height, address, srcUri };
  openAlign(chart);
}

export async function startManualAlignFromFile(file: File, srcUri: string | null): Promise<void> {
  const address = URL.createObjectURL(file);
  const picture = await loadPicture(address);
  if (picture) return alignOn(picture, address, srcUri);
  URL.revokeObjectURL(address);
  alert('图片加载失败');
}

function releasePicture(): void {
  if (chart?.address.startsWith('blob:')) URL.revokeObjectURL(chart.address);
}

/** Leaves the manual road from wherever the user is on it. */
export function exitManualFlow(): void {
  step++;
  forgetAlign();
  closeRegion();
  closeLegendBox();
  releasePicture();
  chart = null;
  lattice = null;
  region = null;
}

function onLattice(fitted: ManualLattice): void {
  lattice = fitted;
  if (chart) openRegion(fitted, chart.address);
}

export function backToManualAlign(): void {
  closeRegion();
  reopenAlign();
}

function onRegion(cropped: ManualRegion): void {
  if (!chart || !lattice) return;
  region = cropped;
  fbSubmitGridcrop(lattice, cropped);
  closeRegion();
  openLegendBox({ width: chart.origW, height: chart.origH }, chart.address);
}

export function backToManualRegion(): void {
  step++;
  closeLegendBox();
  reopenRegion();
}

const canAsk = (operation: 'uploadAndRecognizeAdj' | 'uploadAndRecognizeLegend'): boolean =>
  !!window.RecognizeBridge?.[operation] && window.RecognizeBridge.isReady?.() === true && !!lattice?.srcUri;

async function onLegendFramed(box: Box): Promise<void> {
  const mine = ++step;
  const legend = await readLegend(box);
  if (mine === step) await readCells(legend);
}

/** Reads the framed legend. It never holds up the chart: without it, reading goes on. */
async function readLegend(box: Box): Promise<FramedLegend | null> {
  if (!lattice?.srcUri || !region || !canAsk('uploadAndRecognizeLegend')) {
    myToast('云端识别不可用，按无图例生成');
    return null;
  }
  const { srcUri } = lattice;
  const cells = JSON.stringify(legendLattice(lattice, region));
  const frame = JSON.stringify(boxOnSource(box, lattice));
  const mine = step;
  setLegendBusy(true);
  try {
    const reply = await askShell('__onLegendResult', FramedLegend, (callback) =>
      window.RecognizeBridge?.uploadAndRecognizeLegend?.(srcUri, cells, frame, !fbOptedOut(), callback),
    );
    if (mine !== step) return null;
    if (reply?.ok && reply.legend) {
      myToast(`图例识别到 ${Object.keys(reply.legend).length} 色，已应用`);
      return reply;
    }
    myToast('图例识别无结果，按无图例继续');
  } catch (error) {
    console.warn('[legend-only]', error);
    myToast('识别发起失败，按无图例继续');
  }
  setLegendBusy(false);
  return null;
}

/** Has every cell read with the user's lattice: by the cloud in full resolution, else by the page itself. */
async function readCells(legend: FramedLegend | null): Promise<void> {
  const mine = ++step;
  closeLegendBox();
  if (canAsk('uploadAndRecognizeAdj')) {
    const result = await askCloud();
    if (mine !== step) return;
    if (result) {
      addLegend(result, legend);
      exitManualFlow();
      road.apply(result);
      return;
    }
  }
  await readOnPage(legend);
}

const MOST_CELLS = 40_000;

/** Without the cloud, the page reads the chart itself. */
async function readOnPage(framed: FramedLegend | null): Promise<void> {
  if (!lattice || !region) return;
  const mine = step;
  const cells = cellsIn(lattice, region);
  if (cells.cols * cells.rows > MOST_CELLS) {
    alert(`网格过大（${cells.cols}×${cells.rows}）\n请检查格距是否太小`);
    reopenRegion();
    return;
  }
  showLoading('本地识别中（OCR + 聚类，约需数秒）…');
  try {
    const { img } = lattice;
    const { width, height } = pictureSize(img);
    const copy = readableCanvas(width, height);
    copy.drawImage(img, 0, 0);
    const anchors = framed?.blockOf ? new Map(Object.entries(framed.blockOf)) : null;
    const reading = await readInWorker({
      picture: copy.getImageData(0, 0, width, height),
      lattice: cells,
      anchors,
    });
    if (mine !== step) return;
    for (const line of reading.log) console.info(line);
    for (const [code, quantity] of quantitiesOf(framed)) reading.declared.set(code, quantity);
    exitManualFlow();
    road.applyOwn({ ...reading, img });
  } catch (error) {
    console.error('[manual]', error);
    alert(`识别失败：${error instanceof Error ? error.message : error}`);
    reopenRegion();
  } finally {
    hideLoading();
  }
}

/** The cloud's reading; null when there is none with cells in it, which the user is told. */
async function askCloud(): Promise<RecognitionResult | null> {
  if (!lattice?.srcUri || !region) return null;
  const { srcUri } = lattice;
  const cells = JSON.stringify(cellsOnSource(lattice, region));
  recognition.lastRecognizeUri = srcUri;
  showLoading('云端识别中（全分辨率读码）…');
  console.info('[manual-cloud]', cells);
  try {
    const result = await askShell('__onMaCloudResult', RecognitionResult, (callback) =>
      window.RecognizeBridge?.uploadAndRecognizeAdj?.(srcUri, cells, callback),
    );
    if (result?.ok && result.grid?.length) return result;
    console.warn('[manual-cloud]', result?.reason ?? result?.message);
    myToast('云端识别失败，改本地识别');
  } catch (error) {
    console.warn('[manual-cloud]', error);
    myToast('云端识别发起失败，改本地识别');
  } finally {
    hideLoading();
  }
  return null;
}

/** Quantities of the framed legend fill in what the cloud has not read itself. */
function addLegend(result: RecognitionResult, framed: FramedLegend | null): void {
  const known = new Set(Object.keys(result.legend ?? {}).map(codeKey));
  const added = quantitiesOf(framed).filter(([code]) => !known.has(code));
  if (framed) result.legend = { ...result.legend, ...Object.fromEntries(added) };
}

/** What the framed legend itself says. */
const quantitiesOf = (framed: FramedLegend | null): [code: string, quantity: number][] =>
  Object.entries(framed?.legend ?? {}).flatMap(([code, quantity]) =>
    quantity && quantity > 0 && !framed?.legendUnverified?.includes(code) ? [[codeKey(code), quantity]] : [],
  );

export function startManualRoad(from: Road): void {
  road = from;
  startAlign({ confirm: onLattice, leave: exitManualFlow });
  startRegion({ confirm: onRegion, back: backToManualAlign });
  startLegendBox({ confirm: onLegendFramed, skip: () => void readCells(null), back: backToManualRegion });
}

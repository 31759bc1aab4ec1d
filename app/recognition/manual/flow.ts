/*
 * Takes a chart picture through aligning, cropping and legend framing, then has its cells read and
 * hands the outcome to the road given at the start. Each step's confirm callback stores its result
 * in module state and opens the next page, so a later step can count on the earlier results. One
 * AbortController is shared by all waiting work: entering a new step aborts it, and code after an
 * await checks its signal before touching pages or state. `startManualRoad` has to run first, as
 * it sets `road` and wires the three pages.
 */
import { hideLoading, showLoading } from '../../shell/loading.ts';
import { atMost, loadPicture, type Picture, pictureSize } from '../../shell/picture.ts';
import type { FramedLegend, RecognitionResult } from '../answer.ts';
import { sendFittedLattice } from '../feedback/feedback.ts';
import type { Box, ManualChart, ManualLattice, ManualRegion } from '../fitted-lattice.ts';
import type { PageReading } from '../page-reader/read.ts';
import { recognition } from '../session.ts';
import { forgetAlign, openAlign, reopenAlign, startAlign } from './align/align.ts';
import {
  closeLegendBox,
  openLegendBox,
  reopenLegendBox,
  setLegendBusy,
  startLegendBox,
} from './legend-box/legend-box.ts';
import { canAskCloud, readByCloud, readByPage, readLegend } from './readers.ts';
import { closeRegion, openRegion, reopenRegion, startRegion } from './region/region.ts';

/** Takes over once the cells are read. */
interface Road {
  apply(result: RecognitionResult): void;
  /** The page has read the chart itself, on the working copy `img`. */
  applyOwn(reading: OwnReading): void;
}

/**
 * Carries the working copy along, because the module's own state is already cleared when the
 * reading is handed over.
 */
export interface OwnReading extends PageReading {
  img: Picture;
}

let road: Road;
let chart: ManualChart | null = null;
let lattice: ManualLattice | null = null;
let region: ManualRegion | null = null;

let waiting = new AbortController();

/** Whatever was asked for on an earlier step, nobody waits for any more. */
function nextStep(): AbortSignal {
  // Work already under way holds the old signal, so the old controller must be aborted before it
  // is replaced.
  waiting.abort();
  waiting = new AbortController();
  return waiting.signal;
}

const LONGEST_SIDE = 2000;

/** Opens the manual road on a chart's picture. All its steps work on a copy that isn't too large for them. */
export async function openManualAlign(picture: Picture, uri: string): Promise<void> {
  await alignOn(picture, uri, uri);
}

async function alignOn(picture: Picture, address: string, srcUri: string | null): Promise<void> {
  // The size is taken before shrinking, since `origW` and `origH` describe the full picture and
  // not the working copy.
  const { width, height } = pictureSize(picture);
  const signal = nextStep();
  const img = await atMost(picture, LONGEST_SIDE);
  // Another picture was opened, or the user left, while this one was being shrunk; the current
  // chart must stay untouched.
  if (signal.aborted) return;
  // Reads the old chart's address, so it has to come before `chart` is overwritten.
  releasePicture();
  chart = { img, origW: width, origH: height, address, srcUri };
  openAlign(chart);
}

export async function startManualAlignFromFile(file: File, srcUri: string | null): Promise<void> {
  const address = URL.createObjectURL(file);
  const picture = await loadPicture(address);
  if (picture) return alignOn(picture, address, srcUri);
  // No chart has taken over this address, so `releasePicture` would never free it.
  URL.revokeObjectURL(address);
  alert('图片加载失败');
}

function releasePicture(): void {
  if (chart?.address.startsWith('blob:')) URL.revokeObjectURL(chart.address);
}

/** Leaves the manual road from wherever the user is on it. */
export function exitManualFlow(): void {
  // Ends any reading still under way, which would otherwise go on to use the state cleared below.
  nextStep();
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
  sendFittedLattice(lattice, cropped);
  closeRegion();
  // The legend page needs the size only for its proportions, so the original size serves as well
  // as the copy's.
  openLegendBox({ width: chart.origW, height: chart.origH }, chart.address);
}

export function backToManualRegion(): void {
  nextStep();
  closeLegendBox();
  reopenRegion();
}

async function onLegendFramed(box: Box): Promise<void> {
  if (!lattice || !region) return;
  const signal = nextStep();
  setLegendBusy(true);
  const framed = await readLegend(lattice, region, box, signal);
  // An aborted reading also yields null, so the signal, not the result, tells whether to go on; a
  // mere null still leads to the cells being read without a legend.
  if (!signal.aborted) await readCells(framed);
}

/** Has every cell read with the user's lattice, by the cloud or else by the page. */
async function readCells(framed: FramedLegend | null): Promise<void> {
  if (!lattice || !region) return;
  // Kept in locals because `exitManualFlow` sets `lattice` to null before they are used.
  const { img, srcUri } = lattice;
  const signal = nextStep();
  closeLegendBox();
  // A call that comes after this reading has ended must not bring the legend page back, hence the
  // check of the signal.
  const cover = (text: string) => showLoading(text, () => signal.aborted || backToLegendBox());
  if (canAskCloud(lattice)) {
    cover('云端识别中（全分辨率读码）…');
    const result = await readByCloud(lattice, region, framed, signal);
    if (signal.aborted) return;
    if (result) {
      hideLoading();
      // This aborts the reading's own signal too, so the check for an abort has to stand before
      // it.
      exitManualFlow();
      recognition.chartUri = srcUri;
      road.apply(result);
      return;
    }
  }
  // Reached when the cloud can't be asked and also when it gave nothing usable; the same signal
  // covers both attempts.
  cover('本地识别中（OCR + 聚类，约需数秒）…');
  try {
    const reading = await readByPage(lattice, region, framed, signal);
    if (signal.aborted) return;
    hideLoading();
    exitManualFlow();
    recognition.chartUri = srcUri;
    road.applyOwn({ ...reading, img });
  } catch (error) {
    if (signal.aborted) return;
    console.error('[manual]', error);
    hideLoading();
    alert(error instanceof Error ? error.message : error);
    // The flow has not been left, so lattice and region are still there, and the user can go back
    // from here to correct the pitch.
    reopenRegion();
  }
}

function backToLegendBox(): void {
  nextStep();
  reopenLegendBox();
}

export function startManualRoad(from: Road): void {
  road = from;
  startAlign({ confirm: onLattice, leave: exitManualFlow });
  startRegion({ confirm: onRegion, back: backToManualAlign });
  startLegendBox({ confirm: onLegendFramed, skip: () => void readCells(null), back: backToManualRegion });
}

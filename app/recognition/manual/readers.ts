import { codeKey } from '../../../lane/colour/codes.ts';
import { myToast } from '../../shell/feedback.ts';
import { askShell } from '../../shell/native.ts';
import { pictureSize, readableCanvas } from '../../shell/picture.ts';
import { FramedLegend, RecognitionResult } from '../answer.ts';
import { isTrainingRefused } from '../feedback/feedback.ts';
import {
  type Box,
  boxOnSource,
  cellsIn,
  cellsOnSource,
  legendLattice,
  type ManualLattice,
  type ManualRegion,
} from '../fitted-lattice.ts';
import { readInWorker } from '../page-reader/in-worker.ts';
import type { PageReading } from '../page-reader/read.ts';

/**
 * Who reads a chart that was aligned by hand: the cloud its legend and its cells, else the page itself. Once `signal` is
 * aborted nobody waits any more, and nothing is said.
 */
function bridgeFor(
  operation: 'uploadAndRecognizeAdj' | 'uploadAndRecognizeLegend',
  { srcUri }: ManualLattice,
) {
  const bridge = window.RecognizeBridge;
  return srcUri && bridge?.[operation] && bridge.isReady?.() === true ? { bridge, srcUri } : null;
}

/** Reads the framed legend. It never holds up the chart: without it, reading goes on. */
export async function readLegend(
  lattice: ManualLattice,
  region: ManualRegion,
  box: Box,
  signal: AbortSignal,
): Promise<FramedLegend | null> {
  const cloud = bridgeFor('uploadAndRecognizeLegend', lattice);
  if (!cloud) {
    myToast('云端识别不可用，按无图例生成');
    return null;
  }
  const cells = JSON.stringify(legendLattice(lattice, region));
  const frame = JSON.stringify(boxOnSource(box, lattice));
  try {
    const reply = await askShell('__onLegendResult', FramedLegend, (callback) =>
      cloud.bridge.uploadAndRecognizeLegend?.(cloud.srcUri, cells, frame, !isTrainingRefused(), callback),
    );
    if (signal.aborted) return null;
    if (reply?.ok && reply.legend) {
      myToast(`图例识别到 ${Object.keys(reply.legend).length} 色，已应用`);
      return reply;
    }
    console.info('[legend-only]', reply?.reason);
    myToast('图例识别无结果，按无图例继续');
  } catch (error) {
    console.warn('[legend-only]', error);
    myToast('识别发起失败，按无图例继续');
  }
  return null;
}

export const canAskCloud = (lattice: ManualLattice): boolean =>
  bridgeFor('uploadAndRecognizeAdj', lattice) !== null;

/** The cloud's reading of every cell in full size; null when there is none with cells in it, which the user is told. */
export async function readByCloud(
  lattice: ManualLattice,
  region: ManualRegion,
  framed: FramedLegend | null,
  signal: AbortSignal,
): Promise<RecognitionResult | null> {
  const cloud = bridgeFor('uploadAndRecognizeAdj', lattice);
  const cells = JSON.stringify(cellsOnSource(lattice, region));
  console.info('[manual-cloud]', cells);
  try {
    const result = await askShell('__onMaCloudResult', RecognitionResult, (callback) =>
      cloud?.bridge.uploadAndRecognizeAdj?.(cloud.srcUri, cells, callback),
    );
    if (signal.aborted) return null;
    if (result?.ok && result.grid?.length) return withLegend(result, framed);
    console.warn('[manual-cloud]', result?.reason ?? result?.message);
    myToast('云端识别失败，改本地识别');
  } catch (error) {
    console.warn('[manual-cloud]', error);
    myToast('云端识别发起失败，改本地识别');
  }
  return null;
}

/** Quantities of the framed legend fill in what the cloud has not read itself. */
function withLegend(result: RecognitionResult, framed: FramedLegend | null): RecognitionResult {
  const known = new Set(Object.keys(result.legend ?? {}).map(codeKey));
  const added = quantitiesOf(framed).filter(([code]) => !known.has(code));
  return framed ? { ...result, legend: { ...result.legend, ...Object.fromEntries(added) } } : result;
}

/** What the framed legend itself says. */
const quantitiesOf = (framed: FramedLegend | null): [code: string, quantity: number][] =>
  Object.entries(framed?.legend ?? {}).flatMap(([code, quantity]) =>
    quantity && quantity > 0 && !framed?.legendUnverified?.includes(code) ? [[codeKey(code), quantity]] : [],
  );

const MOST_CELLS = 40_000;

/** The page's own reading, on the working copy. Rejects with what the user should be told. */
export async function readByPage(
  lattice: ManualLattice,
  region: ManualRegion,
  framed: FramedLegend | null,
  signal: AbortSignal,
): Promise<PageReading> {
  const cells = cellsIn(lattice, region);
  if (cells.cols * cells.rows > MOST_CELLS) {
    throw new Error(`网格过大（${cells.cols}×${cells.rows}）\n请检查格距是否太小`);
  }
  const { width, height } = pictureSize(lattice.img);
  const copy = readableCanvas(width, height);
  copy.drawImage(lattice.img, 0, 0);
  const picture = copy.getImageData(0, 0, width, height);
  const anchors = framed?.blockOf ? new Map(Object.entries(framed.blockOf)) : null;
  const reading = await readInWorker({ picture, lattice: cells, anchors }, signal).catch((error) => {
    throw new Error(`识别失败：${error instanceof Error ? error.message : error}`);
  });
  for (const line of reading.log) console.info(line);
  for (const [code, quantity] of quantitiesOf(framed)) reading.declared.set(code, quantity);
  return reading;
}

import { type Picture, pictureSize } from '../../shell/picture.ts';
import type { RecognitionResult } from '../answer.ts';
import { BLANK, type CheckBead, UNREAD } from '../check-beads.ts';
import { cellsIn, type ManualLattice, type ManualRegion } from '../fitted-lattice.ts';
import { latticeOf } from '../lattice.ts';

/** A lattice as training records carry it: the first cell's top left corner, the pitch, and the number of cells. */
interface RecordedGrid {
  offX: number;
  offY: number;
  cell: number;
  cols: number;
  rows: number;
}

/** The chart that the current pattern was read from, in pixels of its source picture. */
export interface FeedbackContext {
  alignPath: 'manual' | 'cloud';
  srcUri: string | null;
  imgW: number | null;
  imgH: number | null;
  grid: RecordedGrid;
  cellReader: string | null;
}

const rounded = (value: number, decimals: number): number =>
  Math.round(value * 10 ** decimals) / 10 ** decimals;

/** The lattice with origins of `decimals` places and the mean pitch. */
function gridOf(result: RecognitionResult, decimals: number): RecordedGrid | null {
  const lattice = latticeOf(result);
  if (!lattice) return null;
  return {
    offX: rounded(lattice.originX, decimals),
    offY: rounded(lattice.originY, decimals),
    cell: rounded((lattice.pitchX + lattice.pitchY) / 2, 3),
    cols: Math.trunc(result.cols ?? 0),
    rows: Math.trunc(result.rows ?? 0),
  };
}

export function contextOfResult(result: RecognitionResult, srcUri: string | null): FeedbackContext | null {
  const grid = gridOf(result, 2);
  if (!grid) return null;
  return { alignPath: 'cloud', srcUri, imgW: null, imgH: null, grid, cellReader: result.cellReader ?? null };
}

/** The lattice that the user confirmed, beside the one that was found: the same, on this road. */
export function foundCropRecord(result: RecognitionResult, picture: Picture | null) {
  const lattice = latticeOf(result) ?? { originX: 0, originY: 0, pitchX: 0 };
  const offX = rounded(lattice.originX, 1);
  const offY = rounded(lattice.originY, 1);
  const pitch = rounded(lattice.pitchX, 3);
  const cols = Math.trunc(result.cols ?? 0);
  const rows = Math.trunc(result.rows ?? 0);
  const size = picture ? pictureSize(picture) : { width: 0, height: 0 };
  return {
    kind: 'gridcrop',
    alignPath: 'cloud',
    imgW: size.width,
    imgH: size.height,
    crop: { l: 0, r: 100, t: 0, b: 100 },
    grid: { cell: pitch, offX, offY, cols, rows },
    auto: { src: 'cloud', fnVer: result.ver ?? null, offX, offY, pitch, cols, rows },
  };
}

export function manualCropRecord(lattice: ManualLattice, region: ManualRegion) {
  const { width, height } = pictureSize(lattice.img);
  return {
    kind: 'gridcrop',
    imgW: width,
    imgH: height,
    crop: { l: region.L, r: region.R, t: region.T, b: region.B },
    grid: {
      cell: lattice.cellImg,
      offX: lattice.gridOffsetX,
      offY: lattice.gridOffsetY,
      cols: region.cols,
      rows: region.rows,
    },
    auto: null,
  };
}

export function contextOfManual(lattice: ManualLattice, region: ManualRegion): FeedbackContext {
  const { originX, originY, pitchX } = cellsIn(lattice, region);
  const { width, height } = pictureSize(lattice.img);
  const scaleX = lattice.origW / width;
  return {
    alignPath: 'manual',
    srcUri: lattice.srcUri,
    imgW: lattice.origW,
    imgH: lattice.origH,
    grid: {
      offX: rounded(originX * scaleX, 2),
      offY: rounded((originY * lattice.origH) / height, 2),
      cell: rounded(pitchX * scaleX, 3),
      cols: region.cols,
      rows: region.rows,
    },
    cellReader: null,
  };
}

interface CellFixes {
  /** Cells that the reader had left unread. */
  unread: number[];
  /** Cell, bead code as read, bead code as corrected. */
  fixes: { i: number; f: string; t: string }[];
}

/** What the user changed since the prediction. Unread cells count as empty on both sides. */
export function cellFixes(beads: readonly CheckBead[], predicted: ReadonlyMap<number, string>): CellFixes {
  const plain = (key: string) => (key === UNREAD ? BLANK : key);
  const known = beads.flatMap(({ id, key }) => {
    const before = predicted.get(id);
    return before === undefined ? [] : [{ id, before, key }];
  });
  return {
    unread: known.filter(({ before }) => before === UNREAD).map(({ id }) => id),
    fixes: known
      .map(({ id, before, key }) => ({ i: id, f: plain(before), t: plain(key) }))
      .filter(({ f, t }) => f !== t),
  };
}

export function readFailRecord(result: RecognitionResult) {
  const { originX, originY, pitchX, pitchY, scale, cols, rows, unreadRatio } = result;
  return {
    kind: 'readfail',
    reason: result.reason || 'unread_limit',
    cellReader: result.cellReader ?? null,
    readBackend: result.readBackend ?? null,
    prepareMode: result.prepareMode ?? null,
    unreadN: result.unreadN ?? 0,
    unreadRatio: unreadRatio === undefined ? null : rounded(unreadRatio, 4),
    cols: cols ?? null,
    rows: rows ?? null,
    imgW: result.imageW ?? null,
    imgH: result.imageH ?? null,
    grid: gridOf(result, 2),
    geomRaw:
      originX === undefined
        ? null
        : { originX, originY, pitchX, pitchY: pitchY ?? null, scale: scale || 1, cols, rows },
    legend: result.legend ?? null,
    legendQtyOcr: result.legendQtyOcr ?? null,
    unread: result.unread ?? null,
  };
}

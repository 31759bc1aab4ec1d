import type { GridGeometry } from '../../lane/geometry/lattice.ts';
import { type Picture, pictureSize } from '../shell/picture.ts';

/** A chart under manual alignment. What is measured on it is in pixels of the working copy. */
export interface ManualChart {
  /** The picture itself, or a smaller copy of a large one. */
  img: Picture;
  origW: number;
  origH: number;
  /** Where the picture can be shown from, in full size. */
  address: string;
  /** Where the phone's shell finds the picture; null when only the page has it. */
  srcUri: string | null;
}

/** The lattice that was fitted by hand: its pitch, and any one of its corners. */
export interface ManualLattice extends Omit<ManualChart, 'address'> {
  cellImg: number;
  gridOffsetX: number;
  gridOffsetY: number;
}

/** A part of a picture, its sides in per cent. */
export interface Box {
  L: number;
  R: number;
  T: number;
  B: number;
}

/** The part that holds the pattern, with the cells that were shown to the user. */
export interface ManualRegion extends Box {
  cols: number;
  rows: number;
}

/** A side may lie this share of a cell past the line that is meant. */
const PAST_LINE = 0.05;
/** A last cell may stick out of the region by this share. */
const PAST_SIDE = 0.15;

/** The cells of the lattice that lie in the region, in pixels of the working copy. */
export function cellsIn(lattice: ManualLattice, region: Box): GridGeometry {
  const { cellImg: pitch, gridOffsetX, gridOffsetY } = lattice;
  const { width, height } = pictureSize(lattice.img);
  const along = (offset: number, from: number, to: number): [origin: number, count: number] => {
    const origin = offset + Math.ceil((from - offset) / pitch - PAST_LINE) * pitch;
    return [origin, Math.max(1, Math.floor((to - origin) / pitch + PAST_SIDE))];
  };
  const [originX, cols] = along(gridOffsetX, (region.L / 100) * width, (region.R / 100) * width);
  const [originY, rows] = along(gridOffsetY, (region.T / 100) * height, (region.B / 100) * height);
  return { originX, originY, pitchX: pitch, pitchY: pitch, cols, rows };
}

const rounded = (value: number, decimals: number): number => Number(value.toFixed(decimals));

/** The same cells on the picture in full size, as the engine is asked to read them. */
export function cellsOnSource(lattice: ManualLattice, region: Box): GridGeometry {
  const { originX, originY, pitchX, pitchY, cols, rows } = cellsIn(lattice, region);
  const { width, height } = pictureSize(lattice.img);
  const across = lattice.origW / width;
  const down = lattice.origH / height;
  return {
    originX: rounded(originX * across, 1),
    originY: rounded(originY * down, 1),
    pitchX: rounded(pitchX * across, 3),
    pitchY: rounded(pitchY * down, 3),
    cols,
    rows,
  };
}

/** What the reading of a legend needs to know of the lattice. */
export function legendLattice(lattice: ManualLattice, region: ManualRegion) {
  const { originX, originY, pitchX } = cellsOnSource(lattice, region);
  const { cols, rows } = region;
  const { origW: imgW, origH: imgH } = lattice;
  return { cell: rounded(pitchX, 2), offX: originX, offY: originY, cols, rows, imgW, imgH };
}

export function boxOnSource({ L, R, T, B }: Box, { origW, origH }: ManualLattice) {
  const at = (percent: number, size: number) => Math.round((percent / 100) * size);
  return { x0: at(L, origW), y0: at(T, origH), x1: at(R, origW), y1: at(B, origH) };
}

import { codeKey } from '../../lane/colour/codes.ts';
import { editor } from '../canvas/state.ts';
import { getCellSize } from '../pattern/cell-size.ts';
import { countBead } from '../pattern/counts.ts';
import { MARD_PALETTE } from '../pattern/palettes.ts';
import type { Bead, ChartSource, ColorMap, PixelData } from '../pattern/types.ts';
import type { RecognitionResult } from './answer.ts';
import { latticeOf, placesOf } from './lattice.ts';

/** The colour of codes that no palette has. */
export const UNLISTED = '#888888';
const chartColours = new Map(MARD_PALETTE.map(({ name, hex }) => [name, hex]));

/** A printed code's colour. Charts use MARD codes, whatever palette the user has chosen for photos. */
export const codeColour = (code: string): string =>
  chartColours.get(code) ?? editor.activePalette.find(({ name }) => name === code)?.hex ?? UNLISTED;

/** The pattern of a read chart; null when the result has no grid. */
export function patternOf(result: RecognitionResult, chart: ChartSource['img'] | null): PixelData | null {
  const { cols, rows, grid, unread = [], unreadN = 0 } = result;
  if (!cols || !rows || !grid) return null;
  const colorMap: ColorMap = new Map();
  const pixelColors = Array.from({ length: rows }, (_, gy) =>
    Array.from({ length: cols }, (_, gx): Bead | null => {
      const code = grid[gy * cols + gx];
      if (!code) return null;
      const name = codeKey(code);
      const bead = { name, hex: codeColour(name) };
      countBead(colorMap, bead);
      return bead;
    }),
  );
  return {
    pixelColors,
    colorMap,
    cols,
    rows,
    cellSize: getCellSize(Math.max(cols, rows)),
    chart: sourceOf(result, chart),
    unread: new Set(unread),
    unreadN,
    ...(result.canReviewPartial === true && { reviewedBlank: new Set<number>() }),
  };
}

function sourceOf(result: RecognitionResult, img: ChartSource['img'] | null): ChartSource | null {
  const lattice = latticeOf(result);
  const places = placesOf(result);
  if (!lattice || !places || !img) return null;
  const { originX, originY, pitchX, pitchY } = lattice;
  return { img, firstX: originX, firstY: originY, cell: (pitchX + pitchY) / 2, places };
}

/** The colours of a list that has no grid, by code. */
export function coloursOfList({ legend }: RecognitionResult): ColorMap {
  const entries = Object.entries(legend ?? {}).map(([code, quantity]) => {
    const name = codeKey(code);
    return [name, { name, hex: codeColour(name), count: quantity ?? 1 }] as const;
  });
  return new Map(entries);
}

interface LegendExpectations {
  /** Code → quantity that the legend declares. */
  expected: Map<string, number>;
  /** Codes whose quantity is only a count of the grid. */
  unverified: Set<string>;
}

export function expectationsOf({ legend, legendUnverified = [] }: RecognitionResult): LegendExpectations {
  const unverified = new Set(legendUnverified.map(codeKey));
  const declared = Object.entries(legend ?? {})
    .map(([code, quantity]) => [codeKey(code), quantity ?? 0] as const)
    .filter(([code, quantity]) => quantity > 0 && !unverified.has(code));
  return { expected: new Map(declared), unverified };
}

import { cellsByCode } from '../../cells/buckets.ts';
import type { CellCodes } from '../../cells/cell-codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';

/** Where a cell is looked at, as shares of its sides: print covers some of these places, never all. */
const PLACES = [
  [0.5, 0.5],
  [0.28, 0.28],
  [0.72, 0.28],
  [0.28, 0.72],
  [0.72, 0.72],
];

const saturation = (colour: Rgb): number => {
  const brightest = Math.max(...colour);
  return brightest ? (brightest - Math.min(...colour)) / brightest : 0;
};

/** The mean colours of some codes' beads, each bead taken where it is most colourful: that is neither print nor gloss. */
export function vividColours(
  { rgb, w, h }: PixelImage,
  { originX, originY, pitchX, pitchY, cols }: GridGeometry,
  codes: CellCodes,
  wanted: ReadonlySet<string>,
): Map<string, Rgb> {
  const vividest = (cell: number): Rgb[] => {
    const seen = PLACES.flatMap(([across, down]): Rgb[] => {
      const x = Math.floor(originX + ((cell % cols) + across) * pitchX);
      const y = Math.floor(originY + (Math.floor(cell / cols) + down) * pitchY);
      const at = (y * w + x) * 3;
      return x >= 0 && y >= 0 && x < w && y < h ? [[rgb[at], rgb[at + 1], rgb[at + 2]]] : [];
    });
    if (!seen.length) return [];
    return [seen.reduce((best, colour) => (saturation(colour) > saturation(best) ? colour : best))];
  };
  const mean = (colours: readonly Rgb[], channel: number) =>
    Math.round(colours.reduce((sum, colour) => sum + colour[channel], 0) / colours.length);
  return new Map(
    [...cellsByCode(codes)].flatMap(([code, cells]) => {
      const colours = wanted.has(code) ? cells.flatMap(vividest) : [];
      return colours.length ? [[code, [mean(colours, 0), mean(colours, 1), mean(colours, 2)]]] : [];
    }),
  );
}

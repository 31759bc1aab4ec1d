import { cropPlace } from '../../cells/crop.ts';
import { cellMedian, isOneColour } from '../../cells/patch.ts';
import { type Axis, allOf, type Box, cellsOf, type Lattice, lineIn, type Span } from '../../geometry/axis.ts';
import { cutOut, geometryOf } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { isPlainCell } from '../borders.ts';
import { hasLinedPaper } from './lined-box.ts';
import { isEmptyLine } from './running-lines.ts';

/** In every how many cells of a line print is looked for at first. */
const FEW = 5;

/**
 * Of two charts with lines that a box was laid around, the larger one: on the paper between them no lines run. Null where
 * there is only one.
 */
export function findLargerPart(image: PixelImage, lattice: Lattice, box: Box): Box | null {
  const loc = geometryOf(lattice);
  const isPaper = (axis: Axis, line: number): boolean => {
    const colours = cellsOf(lineIn(box, axis, line)).map((place) =>
      cellMedian(cropPlace(image, loc, ...place)),
    );
    // Cells of a checked ground differ by more.
    return colours.every((colour) => isOneColour(colour, colours[0]));
  };
  for (const axis of ['X', 'Y'] as const) {
    const isBare = (line: number, every: number) =>
      cellsOf(lineIn(box, axis, line)).every(
        (place, i) => i % every > 0 || isPlainCell(image, lattice, ...place),
      );
    // Some cells tell that most lines hold print, and lines between them that most others are the chart's.
    // Dots in empty cells hide the lines from whoever looks along a whole row.
    const isLined = (line: number) =>
      isEmptyLine(image, lattice, lineIn(box, axis, line)) ||
      hasLinedPaper(image, cutOut(lattice, { ...box, [axis]: [line, line] })) === true;
    const gap = findInner(box[axis], (line) => isBare(line, FEW)).filter(
      (line) => !isLined(line) && isBare(line, 1) && isPaper(axis, line),
    );
    if (!gap.length) continue;
    const [first, last] = box[axis];
    const parts: Span[] = [
      [first, gap[0] - 1],
      [gap[gap.length - 1] + 1, last],
    ];
    const [one, two] = parts;
    const larger: Box = { ...box, [axis]: one[1] - one[0] >= two[1] - two[0] ? one : two };
    // Where only beads have borders, paper lies between the parts of one figure, too.
    return hasLinedPaper(image, cutOut(lattice, larger)) === false ? null : larger;
  }
  return null;
}

/** Bare lines that have others before and after them. */
function findInner([from, to]: Span, isBare: (line: number) => boolean): number[] {
  let [first, last] = [from, to];
  while (first < to && isBare(first)) first++;
  while (last > first && isBare(last)) last--;
  return allOf([first, last - 1]).filter(isBare);
}

/** The picture with paper in place of all that lies further than half a cell from a box. */
export function blankAround({ rgb, w, h }: PixelImage, { X, Y }: Lattice, box: Box): PixelImage {
  const edge = ({ origin, pitch }: Lattice[Axis], cell: number) => origin + cell * pitch;
  const [left, right] = [edge(X, box.X[0] - 0.5), edge(X, box.X[1] + 1.5)];
  const [top, bottom] = [edge(Y, box.Y[0] - 0.5), edge(Y, box.Y[1] + 1.5)];
  const beside = Math.round(left > 0 ? left : Math.min(w - 1, right));
  const paper = 3 * (Math.round((top + bottom) / 2) * w + beside);
  const blanked = new Uint8Array(rgb.length);
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const at = 3 * (y * w + x);
      const isKept = x > left && x < right && y > top && y < bottom;
      for (let i = 0; i < 3; i++) blanked[at + i] = rgb[(isKept ? at : paper) + i];
    }
  }
  return { rgb: blanked, w, h };
}

import type { InkComponent } from '../../glyph/ink.ts';
import { boxSize } from '../../image/pixel-box.ts';

/** Tells by its outline what a piece of print can't be. All places are pixels of a mask `maskW` wide. */
interface Outline {
  w: number;
  h: number;
  /** Per row the runs of ink, each as its first and last column from the left edge on. */
  runs: [first: number, last: number][][];
}

function outlineOf(piece: InkComponent, maskW: number): Outline {
  const { w, h } = boxSize(piece);
  const runs: Outline['runs'] = Array.from({ length: h }, () => []);
  for (const pixel of [...piece.pts].sort((a, b) => a - b)) {
    const x = (pixel % maskW) - piece.x0;
    const row = runs[Math.floor(pixel / maskW) - piece.y0];
    const run = row.at(-1);
    if (run && run[1] === x - 1) run[1] = x;
    else row.push([x, x]);
  }
  return { w, h, runs };
}

const thirdOf = ({ h }: Outline): number => Math.max(1, Math.floor(h / 3));
const isForked = (row: Outline['runs'][number]): boolean => row.length >= 2;

/** How many rows of the upper or the lower third are as asked. */
function countRows(
  outline: Outline,
  part: 'top' | 'bottom',
  test: (row: Outline['runs'][number]) => boolean,
) {
  const third = thirdOf(outline);
  const rows = part === 'top' ? outline.runs.slice(0, third) : outline.runs.slice(-third);
  return rows.filter(test).length;
}

const mostRows = (outline: Outline): number => Math.max(1, Math.ceil(0.6 * thirdOf(outline)));

/** An upright stroke like a thin 1. A table's rule is one too, but as solid as no printed digit. */
export function isStroke(piece: InkComponent, maskW: number, exceptRules: boolean): boolean {
  const { w, h, runs } = outlineOf(piece, maskW);
  if (h < 6 || runs.filter((row) => row.length).length < 0.8 * h) return false;
  const centres = runs.flatMap((row) => {
    const pixels = row.reduce((count, [first, last]) => count + last - first + 1, 0);
    const sum = row.reduce((total, [first, last]) => total + ((last - first + 1) * (first + last)) / 2, 0);
    return pixels ? [sum / pixels] : [];
  });
  const mean = centres.reduce((sum, centre) => sum + centre, 0) / centres.length;
  const variance = centres.reduce((sum, centre) => sum + (centre - mean) ** 2, 0) / centres.length;
  const solid = piece.pts.length / (w * h);
  const isRule = variance < 0.05 && ((w <= 1 && solid >= 0.95) || (w <= 2 && solid >= 0.9));
  return variance < 0.5 && !(exceptRules && isRule);
}

/** The "x" before a quantity: two strokes that cross in the middle. */
export function isCross(piece: InkComponent, maskW: number): boolean {
  const outline = outlineOf(piece, maskW);
  const { w, h, runs } = outline;
  const need = Math.max(1, Math.floor(thirdOf(outline) / 2));
  const middle = runs[Math.floor((h - 1) / 2)].reduce((count, [first, last]) => count + last - first + 1, 0);
  return (
    w / h >= 0.55 &&
    w / h <= 1.6 &&
    countRows(outline, 'top', isForked) >= need &&
    countRows(outline, 'bottom', isForked) >= need &&
    middle <= Math.max(2, 0.5 * w)
  );
}

/** A letter such as H or R, wider than digits are: print that begins with one is a code. */
export function isCodeLetter(piece: InkComponent, maskW: number): boolean {
  const outline = outlineOf(piece, maskW);
  const ratio = outline.w / outline.h;
  const need = mostRows(outline);
  if (countRows(outline, 'bottom', isForked) < need) return false;
  const isUpright = countRows(outline, 'top', isForked) >= need;
  const startsLeft = countRows(outline, 'top', (row) => row.length === 1 && row[0][0] <= 1) >= need;
  return (ratio >= 0.68 && isUpright) || (ratio >= 0.6 && startsLeft);
}

import type { ModelSession } from '../core/sessions.ts';
import { type GridGeometry, isLattice, isSquare } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { liesOnLines } from '../lattice/edges/on-lines.ts';
import type { KnownLines, LocateAgain, LocateOptions } from '../lattice/final-checks.ts';
import { settleOnCodes } from './calibrate.ts';
import { readingClearness } from './code-clearness.ts';
import { focusOnCodes } from './code-size.ts';
import { followPrint } from './follow-print.ts';
import { settleOrigin } from './origin.ts';
import { quartersToUpright } from './reading-direction.ts';

/** Codes are less clear where a lattice cuts through them. */
const UNREADABLE = 0.4;
const READABLE = 0.45;
/** On a dim or blurred photograph so much is readable, and on a wrong lattice still nothing. */
const PARTLY = 0.12;
const NOTHING = 0.05;
/** Cells whose codes can't be read are longer than wide by more only where an axis is wrong. */
const SQUARE = 1.12;

/**
 * A lattice on which hardly a code can be read may have the wrong pitch: it found lines between letters, or missed some.
 * Has it found again in `other` ways and with the pitches that are likely then; null where none of them makes the codes
 * readable.
 */
export async function findReadable(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  locateAgain: LocateAgain,
  other: readonly LocateOptions[] = [],
): Promise<GridGeometry | null> {
  const now = await readingClearness(model, image, loc);
  if (now >= UNREADABLE) return null;
  const isReadable = async (next: GridGeometry) =>
    next !== loc && (await readingClearness(model, image, next)) >= UNREADABLE;
  const closer = await focusOnCodes(model, image, loc);
  // Where a lattice lies on the chart's lines, only the codes may stand beside the middle of their cells.
  const onCodes = loc.isSure || liesOnLines(image, loc) ? await settleOnCodes(model, image, closer) : closer;
  if (await isReadable(onCodes)) return null;
  if (isSquare(loc)) {
    // Codes may run out of their cells though these are right.
    const onPrint = await followPrint(model, image, await followPrint(model, image, loc, 'Y'), 'X');
    if (await isReadable(onPrint)) return null;
  }
  let best: GridGeometry | null = null;
  let clearest = now < NOTHING ? PARTLY : Math.max(READABLE, 2 * now);
  for (const coarse of joinedCells(loc)) {
    const clear = await readingClearness(model, image, coarse);
    if (clear > clearest) [best, clearest] = [coarse, clear];
  }
  const likely = likelyLines(loc).map((lines) => ({ lines, corrections: 2 }));
  for (const opts of [...other, ...likely]) {
    const found = await locateAgain(opts);
    if (!isLattice(found)) continue;
    // Codes may stand on their side.
    if (await quartersToUpright(model, image, found, false)) return found;
    const onCodes = await settleOrigin(model, image, found);
    const clear = await readingClearness(model, image, onCodes);
    if (clear > clearest) [best, clearest] = [onCodes, clear];
  }
  if (!best) return null;
  const again = await locateAgain({ lines: best, corrections: 2 });
  return isLattice(again) ? again : best;
}

/**
 * Rings have two edges in each cell, which pass for lines a third of the pitch apart; in a spreadsheet's wide cells the
 * codes themselves may look like a line between two.
 */
const joinedCells = (loc: GridGeometry): GridGeometry[] => [
  joined(loc, 3, 3),
  joined(loc, 2, 1),
  joined({ ...loc, originX: loc.originX + loc.pitchX, cols: loc.cols - 1 }, 2, 1),
];

/** A lattice whose cells are so many of another one's, across and down. */
const joined = (loc: GridGeometry, across: number, down: number): GridGeometry => ({
  originX: loc.originX,
  originY: loc.originY,
  pitchX: across * loc.pitchX,
  pitchY: down * loc.pitchY,
  cols: Math.floor(loc.cols / across),
  rows: Math.floor(loc.rows / down),
});

/**
 * Cells are square: where they aren't, one axis is wrong, and the other one may be halved. Else both may lie half a cell
 * off, or be halved, but never doubled: codes that stand in the corners of their cells read well in cells half as large, too.
 */
function likelyLines({ pitchX, pitchY, originX, originY }: GridGeometry): KnownLines[] {
  if (Math.max(pitchX, pitchY) < SQUARE * Math.min(pitchX, pitchY)) {
    return [
      { pitchX, pitchY, originX: originX + pitchX / 2, originY: originY + pitchY / 2 },
      { pitchX: 2 * pitchX, pitchY: 2 * pitchY },
    ];
  }
  return [pitchX, pitchY, 2 * pitchX, 2 * pitchY].map((pitch) => ({ pitchX: pitch, pitchY: pitch }));
}

import type { CellCodes } from '../../lane/cells/cell-codes.ts';
import { isBlank, isPlain } from '../../lane/cells/crop.ts';
import { cellMedian, markIn, middleColour } from '../../lane/cells/patch.ts';
import { colourDistance, type Rgb } from '../../lane/colour/lab.ts';
import type { RecognitionRun } from '../../lane/driver/state.ts';
import type { CellPatch } from '../../lane/image/types.ts';
import { median, quantile } from '../../lane/math/numeric.ts';

/** A cell that the model finds as surely empty holds no bead, whatever is drawn there … */
const SURELY_EMPTY = 0.9;
/** … unless its colour is this far from that of the others: then the print was too askew or blurred to be seen. */
const OTHER_COLOUR = 80;
/** Print differs from a cell's colour by more, also where it is pale; a bold line may run along the cell's edge. */
const FAINT = 24;
/** One bead's cells on a photograph differ by less, mostly. */
const SAME_COLOUR = 40;
/** Fewer empty cells don't tell what all of them show. */
const ENOUGH = 12;
const NEARLY_ALL = 0.95;
/** More printed cells tell no better how strong their print is. */
const SOME = 200;

/** Whether a cell of a photographed chart lies beyond the photo's edge: nobody can know what is in it. */
export function isCutOff({ grid: { loc }, picture: { taken } }: RecognitionRun, cell: number): boolean {
  if (!taken) return false;
  const [column, row] = [cell % loc.cols, Math.floor(cell / loc.cols)];
  const [x, y] = taken.at(loc.originX + (column + 0.5) * loc.pitchX, loc.originY + (row + 0.5) * loc.pitchY);
  return x < 0 || y < 0 || x > taken.w || y > taken.h;
}

/** Cells with something printed in them that no code was read from. */
export function unreadCells(run: RecognitionRun, grid: CellCodes): number[] {
  const { cells } = run.grid;
  const uncoded = [...grid.keys()].filter((i) => !grid[i]);
  const colours = new Map(uncoded.map((i) => [i, cellMedian(cells[i])]));
  const ground = middleColour([...colours.values()]);
  const onGround = uncoded.filter((i) => colourDistance(colours.get(i) ?? ground, ground) < OTHER_COLOUR);
  const found = onGround.filter((i) => isBare(run, i));
  const bare = new Set(run.picture.taken ? bareOnPhoto(run, grid, ground, onGround, found) : found);
  const holdsNothing = (i: number, colour = cellMedian(cells[i])) =>
    bare.has(i) || isBlank(cells[i], colour) || isPlain(cells[i], colour);
  return uncoded.filter((i) => isCutOff(run, i) || !holdsNothing(i, colours.get(i)));
}

function isBare({ grid: { cells, logits, loc }, picture }: RecognitionRun, cell: number): boolean {
  if ((logits?.emptiness[cell] ?? 0) >= SURELY_EMPTY) return true;
  // Where codes stand in the middle of their cells, those with nothing there have none.
  const areInMiddle = !picture.taken && !loc.codeDrift;
  return areInMiddle && markIn(cells[cell]) < FAINT;
}

/** Judges the cells `found` bare by what shows where nothing is printed: a screen's own dots, or a camera's noise. */
function bareOnPhoto(
  run: RecognitionRun,
  grid: CellCodes,
  ground: Rgb,
  onGround: number[],
  found: number[],
): number[] {
  const { cells, colours } = run.grid;
  const grain = found.map((i) => markIn(cells[i]));
  // What shows as much as cells with a code holds one, too, in print that the model never saw or too small for it.
  if (grain.length >= ENOUGH && median(grain) >= median(someRead(run, grid).map(markIn))) return [];
  // Where more beads than empty cells have the ground's colour, it is that of beads whose print was lost in parts.
  const beadsOnGround = grid.filter((code, i) => code && colourDistance(colours[i], ground) < SAME_COLOUR);
  if (beadsOnGround.length > onGround.length) return found;
  const strongest = grain.length < ENOUGH ? 0 : quantile(grain, NEARLY_ALL);
  return [...found, ...onGround.filter((i) => markIn(cells[i]) <= strongest)];
}

function someRead({ grid: { cells } }: RecognitionRun, grid: CellCodes): CellPatch[] {
  const read = cells.filter((_, i) => grid[i]);
  return read.filter((_, i) => i % Math.ceil(read.length / SOME) === 0);
}

/** Cells in a colour of their own and without a code: a picture of plain squares is full of them. */
export function uncodedBeads({ grid: { colours } }: RecognitionRun, grid: CellCodes): number {
  const bare = colours.filter((_, i) => !grid[i]);
  const ground = middleColour(bare);
  return bare.filter((colour) => colourDistance(colour, ground) >= OTHER_COLOUR).length;
}

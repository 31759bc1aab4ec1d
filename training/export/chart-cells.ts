import { cropCell, cropCells, isPlain } from '../../lane/cells/crop.ts';
import { CELL, cellMedian } from '../../lane/cells/patch.ts';
import { LETTERS } from '../../lane/colour/codes.ts';
import type { GridGeometry } from '../../lane/geometry/lattice.ts';
import type { CellPatch } from '../../lane/image/types.ts';
import type { Random } from '../charts/random.ts';
import { type Chart, legibility } from '../charts/truth.ts';
import type { CellLabel } from './cell-record.ts';

/** From this much of a cell on a crop shows two codes in part, and no reading is right. */
const OFF_LATTICE = 0.25;

/** The lattice as a finder reports it: a pixel or two off, its pitch not quite right; sometimes badly off. */
export function foundLattice(random: Random, lattice: GridGeometry, off: boolean): GridGeometry {
  const { pitchX, pitchY, cols, rows } = lattice;
  const error = (pitch: number) => Math.max(-2, Math.min(2, random.normal(0.03) * pitch));
  const slip = off ? random.between(OFF_LATTICE, 0.5) * random.pick([-1, 1]) : 0;
  const across = random.chance(0.6);
  const stretchX = random.normal(0.0012) * pitchX;
  const stretchY = random.normal(0.0012) * pitchY;
  return {
    cols,
    rows,
    pitchX: pitchX + stretchX,
    pitchY: pitchY + stretchY,
    originX: lattice.originX + error(pitchX) - (stretchX * cols) / 2 + (across ? slip * pitchX : 0),
    originY: lattice.originY + error(pitchY) - (stretchY * rows) / 2 + (across ? 0 : slip * pitchY),
  };
}

/** The lattice with the cells around it too, which hold ruler numbers or margin. */
export const widened = (lattice: GridGeometry): GridGeometry => ({
  ...lattice,
  originX: lattice.originX - lattice.pitchX,
  originY: lattice.originY - lattice.pitchY,
  cols: lattice.cols + 2,
  rows: lattice.rows + 2,
});

/** The cells of a chart that its models are asked about, `size` pixels a side. */
export function* cellsOf(
  random: Random,
  { picture, truth }: Chart,
  size: number,
): Generator<[CellPatch, CellLabel]> {
  const { print, codes, padded, lattice } = truth;
  if (!print) return;
  const off = random.chance(0.03);
  const found = widened(foundLattice(random, lattice, off));
  const patches = cropCells(picture, found);
  for (const [i, small] of patches.entries()) {
    const patch = size === CELL ? small : cropCell(picture, found, i, { size });
    const column = (i % found.cols) - 1;
    const row = Math.floor(i / found.cols) - 1;
    const outside = column < 0 || row < 0 || column >= lattice.cols || row >= lattice.rows;
    const code = outside ? null : codes[row * lattice.cols + column];
    const plain = isPlain(small, cellMedian(small));
    if (code === null) {
      // The engine doesn't ask about plain cells; a few are shown, since other readers do.
      if (random.chance(plain ? 0.05 : outside ? 0.5 : 1)) yield [patch, { kind: 'empty' }];
      continue;
    }
    const clear = legibility(print, code);
    // What nobody can read teaches little but to guess.
    if (plain || random.chance((0.75 - clear) / 0.3)) continue;
    const letter = LETTERS.indexOf(code[0]);
    const number = Number(code.slice(1));
    yield [
      patch,
      { kind: off ? 'off-lattice' : 'code', letter, number, twoDigits: padded || number > 9, clear },
    ];
  }
}

import type { Box, Lattice } from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';
import { median } from '../../math/numeric.ts';
import { isPlainCell, measureBorders } from '../borders.ts';

/** Fewer borders tell nothing. */
const ENOUGH = 12;
/** Lines stand out by as many levels of brightness, and by so many times as much as paper without any. */
const FAINTEST = 2;
const CLEAR = 3;

/** Whether lines run between a chart's empty cells, but not between those beside it: these are bare paper, then. */
export function endWithLines(image: PixelImage, lattice: Lattice, chart: Box, beside: Box): boolean {
  const columns = measureBorders(image, lattice, 'X');
  const rows = measureBorders(image, lattice, 'Y');
  const isPlain = (column: number, row: number) => isPlainCell(image, lattice, column, row);
  const strengthIn = ({ X, Y }: Box): number | null => {
    const borders: number[] = [];
    for (let row = Y[0]; row <= Y[1]; row++) {
      for (let column = X[0]; column <= X[1]; column++) {
        if (!isPlain(column, row)) continue;
        if (column > X[0] && isPlain(column - 1, row)) borders.push(columns.at(column, row));
        if (row > Y[0] && isPlain(column, row - 1)) borders.push(rows.at(row, column));
      }
    }
    return borders.length < ENOUGH ? null : median(borders);
  };
  const [inside, outside] = [strengthIn(chart), strengthIn(beside)];
  return inside !== null && outside !== null && inside >= Math.max(FAINTEST, CLEAR * outside);
}

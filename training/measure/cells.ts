import { cropCells, isPlain } from '../../lane/cells/crop.ts';
import { blankProbability, codeOf, scoreCells } from '../../lane/cells/model.ts';
import { CELL, cellMedian } from '../../lane/cells/patch.ts';
import { normCode } from '../../lane/colour/codes.ts';
import type { ModelSession } from '../../lane/core/sessions.ts';
import { type Chart, legibility } from '../charts/truth.ts';

/** What a cell model makes of printed codes that a person can read, and of cells without a bead. */
export interface CellFigures {
  codes: number;
  right: number;
  /** Codes that the engine would lose, because it takes their cells for empty. */
  lost: number;
  /** Codes that could get lost on a watermarked chart. */
  doubtful: number;
  empty: number;
  /** Empty cells that were left empty. */
  leftEmpty: number;
}

export async function measureCells(model: ModelSession, { picture, truth }: Chart): Promise<CellFigures> {
  const figures = { codes: 0, right: 0, lost: 0, doubtful: 0, empty: 0, leftEmpty: 0 };
  if (!truth.print) return figures;
  const { print, codes } = truth;
  const patches = cropCells(picture, truth.lattice);
  const printed = [...patches.keys()].filter((i) => !isPlain(patches[i], cellMedian(patches[i])));
  for (let start = 0; start < printed.length; start += 512) {
    const batch = printed.slice(start, start + 512);
    const scores = await scoreCells(
      model,
      batch.map((i) => patches[i]),
      CELL,
    );
    for (const [j, i] of batch.entries()) {
      const blank = blankProbability(scores, j) ?? 0;
      const code = codes[i];
      if (code === null) {
        figures.empty++;
        if (blank >= 0.5) figures.leftEmpty++;
      } else if (legibility(print, code) >= 1) {
        figures.codes++;
        if (normCode(codeOf(scores, j)) === code) figures.right++;
        if (blank >= 0.5) figures.lost++;
        if (blank >= 0.02) figures.doubtful++;
      }
    }
  }
  return figures;
}

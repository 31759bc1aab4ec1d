import { cropCells, isPlain } from '../../lane/cells/crop.ts';
import { readMargin } from '../../lane/cells/logits.ts';
import { blankProbability, codeOf, scoreCells } from '../../lane/cells/model.ts';
import { normCode } from '../../lane/colour/codes.ts';
import { CELL, cellMedian } from '../../lane/colour/stats.ts';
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
  /** Wrong by so much that nothing later questions the read. */
  surelyWrong: number;
  empty: number;
  /** Empty cells that were left empty. */
  leftEmpty: number;
}

export const NO_CELLS: CellFigures = {
  codes: 0,
  right: 0,
  lost: 0,
  doubtful: 0,
  surelyWrong: 0,
  empty: 0,
  leftEmpty: 0,
};

const SURE_MARGIN = 3;

export async function measureCells(model: ModelSession, { picture, truth }: Chart): Promise<CellFigures> {
  const figures = { ...NO_CELLS };
  if (!truth.print) return figures;
  const { print, codes } = truth;
  const patches = cropCells(picture.rgb, picture.w, picture.h, truth.lattice);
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
        const right = normCode(codeOf(scores, j)) === code;
        if (right) figures.right++;
        else if (readMargin(scores.letter, scores.num, j) >= SURE_MARGIN) figures.surelyWrong++;
        if (blank >= 0.5) figures.lost++;
        if (blank >= 0.02) figures.doubtful++;
      }
    }
  }
  return figures;
}

import { blankProbability, codeOf, scoreCells } from '../../lane/cells/model.ts';
import { normCode } from '../../lane/colour/codes.ts';
import { CELL } from '../../lane/colour/stats.ts';
import type { ModelSession } from '../../lane/core/sessions.ts';
import { testContext } from '../../lane/core/testing.ts';
import { legendCodeCell } from '../../lane/legend/code-cell.ts';
import type { Chart } from '../charts/truth.ts';

export interface LegendFigures {
  codes: number;
  right: number;
  /** Codes that a recheck would not count, because the model takes their cells for empty. */
  lost: number;
}

export const NO_LEGENDS: LegendFigures = { codes: 0, right: 0, lost: 0 };

/** What the legend model reads on a chart's colour blocks, given their true boxes and colours. */
export async function measureLegend(model: ModelSession, { picture, truth }: Chart): Promise<LegendFigures> {
  const { legend } = truth;
  if (!legend.length) return NO_LEGENDS;
  const patches = legend.map(({ box, colour }) =>
    legendCodeCell(testContext(), picture.rgb, picture.w, {
      x0: Math.round(box.x),
      x1: Math.round(box.x + box.w) - 1,
      y0: Math.round(box.y),
      y1: Math.round(box.y + box.h) - 1,
      cc: [...colour],
    }),
  );
  const scores = await scoreCells(model, patches, CELL);
  return {
    codes: legend.length,
    right: legend.filter(({ code }, i) => normCode(codeOf(scores, i)) === code).length,
    lost: legend.filter((_, i) => (blankProbability(scores, i) ?? 0) >= 0.5).length,
  };
}

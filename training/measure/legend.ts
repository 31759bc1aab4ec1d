import { blankProbability, codeOf, scoreCells } from '../../lane/cells/model.ts';
import { CELL } from '../../lane/cells/patch.ts';
import { normCode } from '../../lane/colour/codes.ts';
import type { ModelSession } from '../../lane/core/sessions.ts';
import { testContext } from '../../lane/core/testing.ts';
import { findCode } from '../../lane/legend/code-cell.ts';
import { cellOfMask } from '../../lane/legend/render-cell.ts';
import type { Random } from '../charts/random.ts';
import type { Chart } from '../charts/truth.ts';
import { blockAt, isWhole, scanImage } from '../export/legend-blocks.ts';

export interface LegendFigures {
  codes: number;
  right: number;
  /** Codes that a recheck would not count, because the model takes their cells for empty. */
  lost: number;
}

/** What the legend model reads on a chart's colour blocks, where cutting them out left the code whole. */
export async function measureLegend(
  model: ModelSession,
  random: Random,
  { picture, truth }: Chart,
): Promise<LegendFigures | null> {
  const [scan, scale] = scanImage(random, picture);
  const read = truth.legend.flatMap(({ box, code, glyphs }) => {
    const block = blockAt(random, scan, box, scale);
    if (!block) return [];
    const ink = findCode(testContext(), scan, block);
    const places = glyphs.map((place) => place * scale - block.x0);
    return isWhole(ink, places) ? [{ code, patch: cellOfMask(ink) }] : [];
  });
  if (!read.length) return null;
  const scores = await scoreCells(
    model,
    read.map(({ patch }) => patch),
    CELL,
  );
  return {
    codes: read.length,
    right: read.filter(({ code }, i) => normCode(codeOf(scores, i)) === code).length,
    lost: read.filter((_, i) => (blankProbability(scores, i) ?? 0) >= 0.5).length,
  };
}

import { normCode } from '../../lane/colour/codes.ts';
import type { EngineContext } from '../../lane/core/context.ts';
import { recognize } from '../../lane/driver/run.ts';
import { pngOf } from '../charts/pixels.ts';
import { type Chart, legibility } from '../charts/truth.ts';

export interface RunFigures {
  charts: number;
  /** Every legible bead right, and none where there is none. */
  perfect: number;
  beads: number;
  right: number;
  /** Codes answered for cells without a bead. */
  invented: number;
}

/** What a user gets to see of a chart: from the picture's file to the grid of codes. */
export async function measureRun(ctx: EngineContext, { picture, truth }: Chart): Promise<RunFigures | null> {
  const { print, codes, lattice } = truth;
  if (!print) return null;
  const answer = await recognize(ctx, pngOf(picture));
  const codeAt = (x: number, y: number): string | null => {
    if (!answer.ok) return null;
    const column = Math.floor((x - answer.originX) / answer.pitchX);
    const row = Math.floor((y - answer.originY) / answer.pitchY);
    const isInside = column >= 0 && row >= 0 && column < answer.cols && row < answer.rows;
    const code = isInside ? answer.grid[row * answer.cols + column] : null;
    return code && normCode(code);
  };
  const figures: RunFigures = { charts: 1, perfect: 0, beads: 0, right: 0, invented: 0 };
  for (const [i, code] of codes.entries()) {
    const read = codeAt(
      lattice.originX + ((i % lattice.cols) + 0.5) * lattice.pitchX,
      lattice.originY + (Math.floor(i / lattice.cols) + 0.5) * lattice.pitchY,
    );
    if (code === null) figures.invented += Number(read !== null);
    else if (legibility(print, code) >= 1) {
      figures.beads++;
      figures.right += Number(read === code);
    }
  }
  if (!figures.beads) return null;
  figures.perfect = Number(figures.right === figures.beads && !figures.invented);
  return figures;
}

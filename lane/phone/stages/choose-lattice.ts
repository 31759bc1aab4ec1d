import type { EngineContext } from '../../core/context.ts';
import { deduced } from '../lattice/candidates.ts';
import { chosen, contest } from '../lattice/contest.ts';
import { scoreEdges } from '../lattice/edge-cells.ts';
import { givenLattice } from '../lattice/given.ts';
import { addFromRulers, addMeasured, askForLines } from '../lattice/measured.ts';
import type { PhoneRun } from '../state.ts';
import { contradictsTitle } from './title.ts';

/**
 * Settles which cells are the chart's. The lattice found holds when its edges read as codes of the key and the title
 * agrees; else others are tried as well, unless all that the chart's print tells of it is used already.
 */
export async function chooseLattice(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { loc, rulers } = run;
  const given = givenLattice(run);
  if (given) {
    run.choice = chosen(given, '端侧几何', -1);
    return;
  }
  const found = deduced(run);
  run.linesReport = await askForLines(ctx, run, found);
  if (!rulers) {
    const { share } = await scoreEdges(ctx, run, loc, { cells: 32, seed: 777 });
    if (share >= neededFor(run)) {
      run.choice = chosen(loc, 'locate', share);
      const { rows, cols } = loc;
      run.selector = [{ tag: 'locate', rows, cols, ring: share, dCells: rows * cols - run.key.sum }];
      return;
    }
    if (run.isSettled) return;
  }
  if (rulers && !contradictsTitle(run, rulers)) {
    run.choice = chosen(rulers, '标尺PP', 1);
    return;
  }
  if (rulers) found.add({ tag: '标尺直读', ...rulers });
  await addMeasured(ctx, run, found);
  const { sum } = run.key;
  const off = ({ rows, cols }: { rows: number; cols: number }) => Math.abs(rows * cols - sum);
  if (sum > 0) found.list.sort((a, b) => off(a) - off(b));
  await addFromRulers(ctx, run, found);
  run.choice = await contest(ctx, run, found.list);
}

/** A ruler taken for cells makes a fifth of the outermost ones illegible; small print now and then a single one. */
const FOUND = 0.9;
const NAMED = 0.8;
/** Where rulers on both axes have counted the cells, the edges only have to show that it doesn't lie between them. */
const COUNTED = 0.5;

/** The share of legible edge cells with which the lattice found holds. Against the title it never does by itself. */
function neededFor({ loc, title, isCounted }: PhoneRun): number {
  if (!title?.cols || !title.rows) return isCounted ? COUNTED : FOUND;
  return title.cols === loc.cols && title.rows === loc.rows ? NAMED : Number.POSITIVE_INFINITY;
}

/*
 * Reads rulers and titles off flat test charts and prints, for each kind, the share read right,
 * the number of wrong readings and the time. The readers are given the true lattice, so an error
 * in finding the grid plays no part. Each chart adds its four sides to one tally and its title to
 * another.
 */
import { createContext } from '../lane/core/context.ts';
import { getSessions } from '../lane/core/model-sessions.ts';
import { other } from '../lane/geometry/axis.ts';
import { gridOf } from '../lane/geometry/lattice.ts';
import { nodeHost } from '../lane/node/host.ts';
import { readNumberedLine } from '../lane/rulers/numbered-lines.ts';
import { LIKELY_END } from '../lane/rulers/size.ts';
import { readTitle } from '../lane/text/read-title.ts';
import { TEST_KINDS, testCharts } from './charts/test-charts.ts';
import { percent } from './measure/figures.ts';

/** Charts that lie as drawn: on others, rulers are read once the photograph was straightened. */
const FLAT = TEST_KINDS.filter((kind) => !/sheet|monitor|photo|screenshot/.test(kind));

const SIDES = ['top', 'bottom', 'left', 'right'] as const;

/**
 * Prints how many rulers and titles are read right, and how many wrong ones would be believed. After the bench's name
 * may stand a part of the kinds' names, how many charts of each, and a seed.
 */
export async function bench(part = '', charts = '20', seed = '0'): Promise<void> {
  const ctx = createContext({ ...nodeHost, env: {} });
  const { cell } = await getSessions(ctx);
  for (const kind of FLAT.filter((name) => name.includes(part))) {
    const sides = { all: 0, right: 0, wrong: 0, ms: 0 };
    const titles = { all: 0, right: 0, wrong: 0, ms: 0 };
    for (const { picture, truth } of testCharts(Number(charts), kind, Number(seed))) {
      const { cols, rows } = truth.lattice;
      const lattice = gridOf(truth.lattice);
      for (const side of SIDES) {
        const axis = side === 'top' || side === 'bottom' ? 'X' : 'Y';
        const line = side === 'top' || side === 'left' ? -1 : lattice[other(axis)].count;
        const start = performance.now();
        const found = await readNumberedLine(cell, picture, truth.lattice, axis, line);
        sides.ms += performance.now() - start;
        sides.all += Number(truth.rulers[side] && truth.rulers.every === 1);
        // A reading with too small a lead at either end counts as unread, not as wrong.
        if (!found || Math.min(...found.lead) < LIKELY_END) continue;
        const { ends, step } = found;
        const last = lattice[axis].count - 1;
        // Indices start at 0: with 50 columns, a ruler of step 1 must end at 49, while one of step
        // 10 may stop earlier.
        const isRight = truth.rulers[side] && !ends[0] && (step === 1 ? ends[1] === last : ends[1] <= last);
        if (!isRight) sides.wrong++;
        else if (truth.rulers.every === 1) sides.right++;
      }
      const start = performance.now();
      const size = await readTitle(ctx, picture, truth.lattice, false);
      titles.ms += performance.now() - start;
      const names = /\d[x×]\d/.test(truth.title?.text ?? '');
      titles.all += Number(names);
      if (size && size.cols === cols && size.rows === rows) titles.right++;
      else if (size) titles.wrong++;
    }
    // `wrong` can include readings that `all` leaves out, such as a ruler found where none is
    // printed. The time is per chart, so for rulers it covers all four sides.
    const figures = ({ all, right, wrong, ms }: typeof sides, each: number) =>
      `${percent(right, all, 97)} right, ${wrong} wrong of ${all}, ${(ms / Math.max(1, each)).toFixed(0)} ms`;
    console.log(`  ${kind.padEnd(30)} rulers ${figures(sides, Number(charts))}`);
    console.log(`  ${''.padEnd(30)} titles ${figures(titles, Number(charts))}`);
  }
}

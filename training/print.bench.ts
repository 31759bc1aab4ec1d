import { createContext } from '../lane/core/context.ts';
import { getSessions } from '../lane/core/model-sessions.ts';
import type { Axis } from '../lane/lattice/axis.ts';
import { gridOf } from '../lane/lattice/geometry.ts';
import { nodeHost } from '../lane/node/host.ts';
import { findNumberedLines } from '../lane/rulers/lattice-numbers.ts';
import { isTrusted } from '../lane/rulers/size.ts';
import { readTitle } from '../lane/text/read-title.ts';
import { TEST_KINDS, testCharts } from './charts/test-charts.ts';
import { percent } from './measure/figures.ts';

/** Charts that lie as drawn: on others, rulers are read once the photograph was straightened. */
const FLAT = TEST_KINDS.filter((kind) => !/sheet|monitor|photo|screenshot/.test(kind));

const SIDES = { top: 'X', bottom: 'X', left: 'Y', right: 'Y' } as const satisfies Record<string, Axis>;

/**
 * Prints how many rulers and titles are read right, and how many wrong ones would be believed. After the bench's name
 * may stand a part of the kinds' names, how many charts of each, and a seed.
 */
export async function bench(part = '', charts = '20', seed = '0'): Promise<void> {
  const ctx = createContext({ ...nodeHost, env: {} });
  const { chipDigitText } = await getSessions(ctx);
  if (!chipDigitText) throw new Error('the digit model is missing');
  for (const kind of FLAT.filter((name) => name.includes(part))) {
    const sides = { all: 0, right: 0, wrong: 0, ms: 0 };
    const titles = { all: 0, right: 0, wrong: 0, ms: 0 };
    for (const { picture, truth } of testCharts(Number(charts), kind, Number(seed))) {
      const { cols, rows } = truth.lattice;
      const lattice = gridOf(truth.lattice);
      for (const axis of ['X', 'Y'] as const) {
        const printed = Object.entries(SIDES).filter(
          ([side, along]) => along === axis && truth.rulers[side as keyof typeof SIDES],
        );
        const start = performance.now();
        const found = await findNumberedLines(chipDigitText, picture, lattice, axis, false);
        if (printed.length && truth.rulers.every === 1) {
          sides.all += printed.length;
          sides.ms += performance.now() - start;
        }
        for (const line of found.filter((numbered) => isTrusted(numbered, lattice[axis]))) {
          const { first, count, step } = line;
          const isWhole = count === lattice[axis].count;
          if (first !== 0 || (step === 1 ? !isWhole : count > lattice[axis].count)) sides.wrong++;
          else if (step === 1) sides.right++;
        }
      }
      const start = performance.now();
      const size = await readTitle(ctx, picture, truth.lattice, false);
      titles.ms += performance.now() - start;
      const names = /\d[x×]\d/.test(truth.title?.text ?? '');
      titles.all += Number(names);
      if (size && size.cols === cols && size.rows === rows) titles.right++;
      else if (size) titles.wrong++;
    }
    const figures = ({ all, right, wrong, ms }: typeof sides, each: number) =>
      `${percent(right, all, 97)} right, ${wrong} wrong of ${all}, ${(ms / Math.max(1, each)).toFixed(0)} ms`;
    console.log(`  ${kind.padEnd(30)} rulers ${figures(sides, sides.all)}`);
    console.log(`  ${''.padEnd(30)} titles ${figures(titles, Number(charts))}`);
  }
}

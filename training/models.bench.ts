/*
 * Draws charts from fixed seeds, puts the shipped models through the measure functions and prints
 * the shares that come out. `bench` opens the models once and hands them on in turn; each bench
 * gets its figures from `measureAll`, adds them up with `total` and prints them. A missed aim
 * shows only in the printed text, and the run goes on.
 */
import { createContext, type EngineContext } from '../lane/core/context.ts';
import { getSessions } from '../lane/core/model-sessions.ts';
import type { ModelSession, ModelSessions } from '../lane/core/sessions.ts';
import { nodeHost } from '../lane/node/host.ts';
import { drawAnyChart } from './charts/any-chart.ts';
import { type Face, heldOutFaces } from './charts/fonts.ts';
import { Random } from './charts/random.ts';
import { sentLegend, sentSwatches, type Way } from './charts/swatches.ts';
import type { Chart } from './charts/truth.ts';
import { measureCells } from './measure/cells.ts';
import { percent, total } from './measure/figures.ts';
import { measureLattice } from './measure/lattice.ts';
import { measureLegend } from './measure/legend.ts';

/** Seeds far from those that trainings start with. */
const FIRST_SEED = 0x4e1d_0000;

/** What `measure` says of `count` charts; always the same ones, printed with faces kept out of training. */
async function measureAll<Figures>(
  count: number,
  draw: (random: Random, faces: readonly Face[]) => Chart,
  measure: (chart: Chart, random: Random) => Promise<Figures | null>,
): Promise<{ chart: Chart; figures: Figures }[]> {
  const measured = [];
  for (let i = 0; i < count; i++) {
    // Each chart has its own generator, so a larger `count` adds charts without changing the
    // earlier ones. `measure` goes on drawing from it after `draw`, so the order of these calls
    // matters.
    const random = new Random(FIRST_SEED + i);
    const chart = draw(random, heldOutFaces());
    const figures = await measure(chart, random);
    // Charts that can't be judged answer null and drop out, so fewer than `count` may be added up.
    if (figures) measured.push({ chart, figures });
  }
  return measured;
}

async function benchLattices(ctx: EngineContext, models: ModelSessions): Promise<void> {
  const lattices = await measureAll(200, drawAnyChart, (chart) => measureLattice(ctx, models, chart));
  const report = (kind: string, aim: number, isOne: (chart: Chart) => boolean) => {
    const among = lattices.filter(({ chart }) => isOne(chart));
    // The total of no charts has no figures and would print as "undefined charts".
    if (!among.length) return;
    const { charts, exact, near } = total(among.map(({ figures }) => figures));
    console.log(
      `lattice, ${kind}: ${charts} charts, exact ${percent(exact, charts, aim)}, at most one line off ${percent(near, charts)}`,
    );
  };
  report('all', 98, () => true);
  // A chart counts under each of its tags, so these lines may add up to more than the first.
  for (const tag of new Set(lattices.flatMap(({ chart }) => chart.truth.tags))) {
    report(tag, 93, ({ truth }) => truth.tags.includes(tag));
  }
  report('cells under 12 px', 93, ({ truth }) => truth.lattice.pitchX < 12);
}

async function benchCells(model: ModelSession, way: Way, aim: number): Promise<void> {
  const cells = await measureAll(
    60,
    (random, faces) => sentSwatches(random, faces, way),
    (chart) => measureCells(model, chart),
  );
  const { codes, right, lost, doubtful, empty, leftEmpty } = total(cells.map(({ figures }) => figures));
  // Shares are of all codes together, so charts with many codes weigh more. Codes taken for empty
  // (blank at 0.5 or more) are also among the "nearly so" (0.02 or more).
  console.log(
    `cells, ${way}: ${codes} codes, right ${percent(right, codes, aim)}, taken for empty ${percent(lost, codes, '<0.05')}, ` +
      `nearly so ${percent(doubtful, codes, '<1')}; ${empty} empty cells, left empty ${percent(leftEmpty, empty)}`,
  );
}

async function benchLegend(model: ModelSession): Promise<void> {
  const legends = await measureAll(40, sentLegend, (chart, random) => measureLegend(model, random, chart));
  const { codes, right, lost } = total(legends.map(({ figures }) => figures));
  console.log(
    `legend: ${codes} codes, right ${percent(right, codes, 99.5)}, taken for empty ${percent(lost, codes)}`,
  );
}

/** Measures the shipped models by what the stages that use them make of their answers. */
export async function bench(): Promise<void> {
  const ctx = createContext({ ...nodeHost, log: () => {} });
  const models = await getSessions(ctx);
  await benchLattices(ctx, models);
  await benchCells(models.cell, 'exported', 99.9);
  await benchCells(models.cell, 'passed around', 99);
  await benchCells(models.cell, 'photographed', 97);
  await benchCells(models.cell, 'on paper', 97);
  await benchCells(models.cell, 'monitor', 97);
  await benchLegend(models.cellLegend);
}

import { createContext } from '../lane/core/context.ts';
import { getSessions } from '../lane/core/model-sessions.ts';
import { nodeHost } from '../lane/node/host.ts';
import { drawAnyChart } from './charts/any-chart.ts';
import { heldOutFaces } from './charts/fonts.ts';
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
  draw: (random: Random) => Chart,
  measure: (chart: Chart, random: Random) => Promise<Figures | null>,
): Promise<{ chart: Chart; figures: Figures }[]> {
  const measured = [];
  for (let i = 0; i < count; i++) {
    const random = new Random(FIRST_SEED + i);
    const chart = draw(random);
    const figures = await measure(chart, random);
    if (figures) measured.push({ chart, figures });
  }
  return measured;
}

/** Measures the shipped models by what the stages that use them make of their answers. */
export async function bench(): Promise<void> {
  const ctx = createContext({ ...nodeHost, log: () => {} });
  const models = await getSessions(ctx);
  const faces = heldOutFaces();

  const lattices = await measureAll(
    200,
    (random) => drawAnyChart(random, faces),
    (chart) => measureLattice(ctx, models, chart),
  );
  const line = (kind: string, among: typeof lattices, aim: number) => {
    if (!among.length) return;
    const { charts, exact, near } = total(among.map(({ figures }) => figures));
    console.log(
      `lattice, ${kind}: ${charts} charts, exact ${percent(exact, charts, aim)}, at most one line off ${percent(near, charts)}`,
    );
  };
  line('all', lattices, 98);
  for (const tag of new Set(lattices.flatMap(({ chart }) => chart.truth.tags))) {
    line(
      tag,
      lattices.filter(({ chart }) => chart.truth.tags.includes(tag)),
      93,
    );
  }
  line(
    'cells under 12 px',
    lattices.filter(({ chart }) => chart.truth.lattice.pitchX < 12),
    93,
  );

  const ways: [Way, number][] = [
    ['exported', 99.9],
    ['passed around', 99],
    ['photographed', 97],
  ];
  for (const [way, aim] of ways) {
    const cells = await measureAll(
      60,
      (random) => sentSwatches(random, faces, way),
      (chart) => measureCells(models.cell, chart),
    );
    const { codes, right, lost, doubtful, empty, leftEmpty } = total(cells.map(({ figures }) => figures));
    console.log(
      `cells, ${way}: ${codes} codes, right ${percent(right, codes, aim)}, taken for empty ${percent(lost, codes, '<0.05')}, ` +
        `nearly so ${percent(doubtful, codes, '<1')}; ${empty} empty cells, left empty ${percent(leftEmpty, empty)}`,
    );
  }

  const legends = await measureAll(
    40,
    (random) => sentLegend(random, faces),
    (chart, random) => measureLegend(models.cellLegend, random, chart),
  );
  const { codes, right, lost } = total(legends.map(({ figures }) => figures));
  console.log(
    `legend: ${codes} codes, right ${percent(right, codes, 99.5)}, taken for empty ${percent(lost, codes)}`,
  );
}

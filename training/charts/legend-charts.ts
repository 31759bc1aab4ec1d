import { drawColourList, sentList } from './colour-list.ts';
import { BEADS } from './colours.ts';
import { heldOutFaces } from './fonts.ts';
import { LAYOUTS } from './legends/layouts.ts';
import { chooseLook, type LaidOutLegend, type LegendKind } from './look.ts';
import { drawPage } from './page.ts';
import { Random } from './random.ts';
import type { Chart } from './truth.ts';
import { passAround, photographed } from './wear.ts';

/** Far from the seeds of training charts and of the other test charts. */
const FIRST_SEED = 0x1e6e_0000;

/** Legends whose entries are a coloured field with its print. */
export const LEGEND_KINDS = [
  'blocks',
  'wide',
  'capsules',
  'badges',
  'chips',
  'bars',
  'list',
  'spots',
  'table',
] as const satisfies LegendKind[];

/** Legends as single apps lay them out. */
export const LEGEND_LAYOUTS = Object.keys(LAYOUTS) as LaidOutLegend[];

const GREYS = BEADS.filter(({ colour }) => {
  const brightest = Math.max(...colour);
  return brightest >= 91 && brightest <= 204 && brightest - Math.min(...colour) < 20;
});

/** How large the legend is printed, and what then happened to the chart. */
const SENT = {
  clean: { text: [18, 30], send: (_, page) => page },
  typical: { text: [17, 28], send: (random, page) => passAround(random, page, random.size(0.75, 1.25)) },
  'small print': { text: [11, 14], send: (random, page) => passAround(random, page, random.between(0.9, 1)) },
  photographed: { text: [22, 32], send: photographed },
} satisfies Record<string, { text: [number, number]; send(random: Random, page: Chart): Chart }>;

export type LegendWay = keyof typeof SENT;
export const LEGEND_WAYS = Object.keys(SENT) as LegendWay[];

function* seeds(way: LegendWay, count: number, seed: number): Generator<Random> {
  for (let i = 0; i < count; i++) {
    yield new Random(FIRST_SEED + seed * 0x1000 + LEGEND_WAYS.indexOf(way) * 0x100 + i);
  }
}

/** Charts with a legend, in fonts that no model was trained on; the same ones at every call. */
export function* legendCharts(kind: LegendKind, way: LegendWay, count: number, seed = 0): Generator<Chart> {
  const { text, send } = SENT[way];
  for (const random of seeds(way, count, seed)) {
    const look = chooseLook(random, heldOutFaces(), {
      cols: random.whole(20, 56),
      rows: random.whole(20, 56),
      pitch: random.whole(26, 40),
      printed: true,
      inkStrength: 1,
      codeSize: random.between(0.4, 0.5),
      screen: false,
      legend: kind,
      legendText: random.whole(...text),
      ...(kind === 'app-greys' && { beads: GREYS }),
      // Apps put them nowhere else.
      ...(kind in LAYOUTS && { legendPlace: 'below' }),
    });
    yield send(random, drawPage(random, look));
  }
}

/** Screenshots that show nothing but a list of colours. */
export function* colourLists(way: LegendWay, count: number, seed = 0): Generator<Chart> {
  for (const random of seeds(way, count, seed)) {
    const list = drawColourList(random, heldOutFaces());
    if (way === 'clean') yield list;
    if (way === 'typical') yield sentList(random, list);
  }
}

import { createEngine } from '../lane/engine.ts';
import type { PixelImage } from '../lane/image/types.ts';
import { nodeHost } from '../lane/node/host.ts';
import {
  colourLists,
  LEGEND_KINDS,
  LEGEND_LAYOUTS,
  LEGEND_WAYS,
  type LegendWay,
  legendCharts,
} from './charts/legend-charts.ts';
import type { LegendKind } from './charts/look.ts';
import type { Chart } from './charts/truth.ts';
import { percent, total } from './measure/figures.ts';

interface KeyFigures {
  charts: number;
  /** All codes of the key, and none besides. */
  exactKeys: number;
  /** All quantities as printed. */
  exactQuantities: number;
  quantities: number;
  /** Another number than the printed one, given as printed. */
  wrong: number;
}

/** Reads charts by the whole road from picture to answer, and compares their keys with what is printed. */
function createReader() {
  let picture: PixelImage;
  const decode = () => picture;
  const engine = createEngine({
    ...nodeHost,
    log: () => {},
    decoders: { png: decode, jpeg: decode, libvips: async () => null },
  });
  return async (chart: Chart): Promise<KeyFigures> => {
    picture = chart.picture;
    const answer = await engine.recognize(new Uint8Array());
    const legend = (answer.ok && answer.legend) || {};
    const printed = new Set(answer.ok ? answer.legendQtyOcr : []);
    const { legend: entries } = chart.truth;
    const counts = new Map(entries.filter(({ counted }) => counted).map(({ code, count }) => [code, count]));
    return {
      charts: 1,
      exactKeys: Number(
        entries.length === Object.keys(legend).length && entries.every(({ code }) => code in legend),
      ),
      exactQuantities: Number(
        [...counts].every(([code, count]) => printed.has(code) && legend[code] === count),
      ),
      quantities: entries.length,
      wrong: [...printed].filter((code) => legend[code] !== counts.get(code)).length,
    };
  };
}

/** Aims in percent, for keys and for quantities alike. */
const AIMS = { clean: 98, typical: 97, 'small print': 90, photographed: 90 };
/** What each app's own layout has to reach by itself. */
const LAYOUT_AIMS: Partial<Record<LegendWay, number>> = { clean: 95, typical: 95 };

/**
 * Prints how well the keys of charts are read. After the bench's name may stand a part of the legends' names, how many
 * charts of each kind, and a seed.
 */
export async function bench(part = '', charts = '8', seed = '0'): Promise<void> {
  const read = createReader();
  const readAll = async (name: string, drawn: Iterable<Chart>, aim?: number) => {
    const figures: KeyFigures[] = [];
    for (const chart of drawn) figures.push(await read(chart));
    if (figures.length) report(name, figures, aim);
    return figures;
  };
  const measure = (kind: LegendKind, way: LegendWay, aim?: number) =>
    readAll(`${way}, ${kind}`, legendCharts(kind, way, Number(charts), Number(seed)), aim);
  const isWanted = (kind: string) => kind.includes(part);
  for (const way of LEGEND_WAYS) {
    const all: KeyFigures[] = [];
    for (const kind of LEGEND_KINDS.filter(isWanted)) all.push(...(await measure(kind, way)));
    if (all.length) report(way, all, AIMS[way]);
    for (const layout of LEGEND_LAYOUTS.filter(isWanted)) await measure(layout, way, LAYOUT_AIMS[way]);
    if (isWanted('colour-list'))
      await readAll(`${way}, colour-list`, colourLists(way, Number(charts), Number(seed)), LAYOUT_AIMS[way]);
  }
}

function report(name: string, parts: readonly KeyFigures[], aim?: number): void {
  const { charts, exactKeys, exactQuantities, quantities, wrong } = total(parts);
  console.log(
    `${name}: ${charts} charts, keys exact ${percent(exactKeys, charts, aim)}, ` +
      `quantities ${percent(exactQuantities, charts, aim)}, wrong ones given as printed ${percent(wrong, quantities, '<0.5')}`,
  );
}

import type { GridGeometry } from '../../../lane/image/types.ts';
import { readBottomLegend } from './bottom-legend.ts';
import { brightness, type ReadCell, readCell } from './cells.ts';
import { type Cluster, clustersOf, nameOf } from './clusters.ts';
import { mergeRareColours, type NamedCell } from './few-colours.ts';
import { CHART_BEADS, chartBead, type Rgb, rounded } from './palette.ts';
import type { Pixels } from './print.ts';
import { readColourKey } from './swatches.ts';
import { createWordReader } from './words.ts';

export interface Chart {
  picture: Pixels;
  lattice: GridGeometry;
  /** Colours of the legend that the user has framed, by code. */
  anchors: Map<string, Rgb> | null;
}

export interface PageReading {
  /** Bead codes row by row; null where no bead lies. */
  grid: (string | null)[];
  /** What the chart itself says of its quantities, by code. */
  declared: Map<string, number>;
  log: string[];
}

const LEAST_KEY = 3;
const MOST_COLOURS = 20;

/** Reads a chart without a model and without a network: by its colours, and by its codes where they can be read. */
export function readByHand({ picture, lattice, anchors }: Chart): PageReading {
  const { originX, originY, pitchX, pitchY, cols, rows } = lattice;
  const words = createWordReader(CHART_BEADS.map(({ name }) => name));
  const cells = Array.from({ length: cols * rows }, (_, i) =>
    readCell(picture, lattice, i % cols, Math.floor(i / cols), words),
  );
  const bottom = originY + rows * pitchY;
  const grid = { left: originX, top: originY, right: originX + cols * pitchX, bottom };
  const key = readColourKey(picture, grid, pitchX, words);
  const hasKey = key.quantities.size >= LEAST_KEY;

  const named = nameCells(cells, anchors ?? (hasKey ? key.colours : new Map()));
  mergeRareColours(named, MOST_COLOURS);
  const declared = hasKey
    ? key.quantities
    : new Map([...countCodes(cells), ...readBottomLegend(picture, bottom)]);
  return {
    grid: named.map((cell) => cell?.bead.name ?? null),
    declared,
    log: [
      ...key.log,
      `[manual] ${[...words.outcomes].map(([outcome, count]) => `${outcome} ${count}`).join(' · ')}`,
    ],
  };
}

function nameCells(cells: readonly ReadCell[], anchors: ReadonlyMap<string, Rgb>): (NamedCell | null)[] {
  const named: (NamedCell | null)[] = cells.map(() => null);
  for (const cluster of clustersOf(cells)) {
    const name = isPaper(cluster) ? null : nameOf(cluster, cells, anchors);
    for (const i of cluster.cells) {
      // White beads look like paper: their code tells them.
      const bead = name?.bead ?? chartBead(cells[i].code);
      named[i] = bead ? { bead, isVoted: name?.isVoted ?? true } : null;
    }
  }
  return named;
}

/** Near white, as paper is that lines and noise have touched. */
function isPaper({ colour }: Cluster): boolean {
  const whole = rounded(colour);
  return Math.max(...whole) - Math.min(...whole) <= 12 && brightness(whole) >= 230;
}

function countCodes(cells: readonly ReadCell[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { code } of cells) if (code) counts.set(code, (counts.get(code) ?? 0) + 1);
  return counts;
}

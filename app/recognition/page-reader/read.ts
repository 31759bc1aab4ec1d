import type { Rgb } from '../../../lane/colour/lab.ts';
import type { GridGeometry } from '../../../lane/geometry/lattice.ts';
import { settleLattice } from '../../../lane/lattice/settle.ts';
import { readBottomLegend } from './bottom-legend.ts';
import { brightness, colourOfCell, commonPrints, inkOfCell } from './cells.ts';
import { type Cluster, clustersOf } from './clusters.ts';
import { readColourKey } from './colour-key.ts';
import { mergeRareColours, type NamedCell } from './few-colours.ts';
import { isLegible, nameOf } from './naming.ts';
import { chartBead, nearest } from './palette.ts';
import { luma, type Pixels, type Print, pieceOf } from './print.ts';

export interface Chart {
  picture: Pixels;
  lattice: GridGeometry;
  /** Colours of the legend that the user has framed, by code. */
  anchors: Map<string, Rgb> | null;
}

export interface PageReading {
  /** As it was given, moved onto the chart's lines where they are clear. */
  lattice: GridGeometry;
  /** Bead codes row by row; null where no bead lies. */
  grid: (string | null)[];
  /** What the chart itself says of its quantities, by code. */
  declared: Map<string, number>;
  log: string[];
}

const LEAST_KEY = 3;
const MOST_COLOURS = 20;

/** Reads a chart without a model and without a network: by its colours, and by its codes where they can be read. */
export function readByHand({ picture, lattice: given, anchors }: Chart): PageReading {
  const { width, height } = picture;
  const at = (x: number, y: number) => luma(picture, 4 * (y * width + x));
  const lattice = settleLattice({ width, height, at }, given);
  const { originX, originY, pitchX, pitchY, cols, rows } = lattice;
  const colours = Array.from({ length: cols * rows }, (_, i) =>
    colourOfCell(picture, lattice, i % cols, Math.floor(i / cols)),
  );
  const named: (NamedCell | null)[] = colours.map(() => null);
  for (const cluster of clustersOf(colours)) {
    const beads = beadsOf(picture, lattice, cluster);
    const name =
      beads.length > 0 && nameCluster(cluster.colour, commonPrints(picture, lattice, beads), anchors);
    if (name) for (const i of beads) named[i] = { ...name };
  }
  mergeRareColours(named, MOST_COLOURS);

  const bottom = originY + rows * pitchY;
  const grid = { left: originX, top: originY, right: originX + cols * pitchX, bottom };
  const key = readColourKey(picture, grid, pitchX);
  const declared = key.quantities.size >= LEAST_KEY ? key.quantities : readBottomLegend(picture, bottom);
  const codes = named.map((cell) => cell?.bead.name ?? null);
  return { lattice, grid: codes, declared: plausible(declared, codes), log: key.log };
}

/** A quantity further from what lies on the grid than this share was misread, not miscounted by the chart's author. */
const MOST_MISSED = 0.3;

function plausible(declared: Map<string, number>, codes: readonly (string | null)[]): Map<string, number> {
  const isNear = ([code, quantity]: [string, number]) => {
    const counted = codes.filter((other) => other === code).length;
    return Math.abs(quantity - counted) <= Math.max(2, MOST_MISSED * counted);
  };
  return new Map([...declared].filter(isNear));
}

/** Ink from which on a cell that looks like paper holds a bead. */
const LEAST_INK = 0.06;

/** The cluster's cells without those that are bare paper: white beads have its colour, but a code printed on them. */
function beadsOf(picture: Pixels, lattice: GridGeometry, { colour, cells }: Cluster): number[] {
  if (!looksLikePaper(colour)) return cells;
  const { cols } = lattice;
  return cells.filter((i) => inkOfCell(picture, lattice, i % cols, Math.floor(i / cols)) >= LEAST_INK);
}

const looksLikePaper = (colour: Rgb): boolean =>
  brightness(colour) > 190 && Math.max(...colour) - Math.min(...colour) <= 24;

/** Even the shortest code is wider than high by this factor. */
const WORD = 1.3;

function isWord(print: Print): boolean {
  const word = pieceOf(print, 0, print.width, 1);
  return word !== null && word.right - word.left >= WORD * (word.bottom - word.top);
}

const ANCHORED = 45;

function nameCluster(colour: Rgb, prints: Print[], anchors: Chart['anchors']): NamedCell | null {
  const anchor = nearest(anchors ?? [], ([, rgb]) => rgb, colour);
  const anchored = anchor && anchor.distance < ANCHORED && chartBead(anchor.thing[0]);
  if (anchored) return { bead: anchored, isVoted: true };
  const name = nameOf(colour, prints);
  // What is drawn on bare paper, such as crosses, is no code.
  if (looksLikePaper(colour) && !isLegible(name) && !prints.some(isWord)) return null;
  return { bead: name.bead, isVoted: isLegible(name) };
}

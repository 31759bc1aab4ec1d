import { countCells } from '../../cells/cell-codes.ts';
import { readMargin } from '../../cells/logits.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance } from '../../colour/lab.ts';
import type { LegendState } from '../../legend/legend.ts';
import type { ReadCells } from '../redecode.ts';
import { commonColour, recountUnprinted } from './anchors.ts';

/** White beads with a legible code are never so likely to be empty cells, nor so hard to read. */
const MAYBE_EMPTY = 0.05;
const HARDLY_READ = 1;
/** Strokes change their cell's colour by less. */
const FAINT = 60;

/**
 * A watermark's strokes on bare paper can pass for white or grey beads. Empties cells in which hardly anything could be
 * read, where the chart's key has no such beads or fewer.
 */
export function emptyStrokes({ codes, colours, logits }: ReadCells, legend: LegendState): void {
  const paper = commonColour(colours.filter((_, i) => codes[i] === null));
  if (!logits || !paper) return;
  const surplus = surplusOf(countCells(codes), legend);
  const isDoubtful = (i: number): boolean =>
    codes[i] !== null &&
    colourDistance(colours[i], paper) < FAINT &&
    (logits.emptiness[i] >= MAYBE_EMPTY || readMargin(logits, i) < HARDLY_READ);
  const doubtful = [...codes.keys()]
    .filter(isDoubtful)
    .sort((one, other) => logits.emptiness[other] - logits.emptiness[one]);
  for (const i of doubtful) {
    const code = codeKey(codes[i] as string);
    const left = surplus.get(code) ?? 0;
    if (left <= 0) continue;
    codes[i] = null;
    surplus.set(code, left - 1);
  }
  if (doubtful.some((i) => codes[i] === null)) recountUnprinted(legend, codes);
}

/** By how many cells each code exceeds what the chart's key says of it; nothing where that is silent. */
function surplusOf(
  counts: ReadonlyMap<string, number>,
  { declared, read, unverified }: LegendState,
): Map<string, number> {
  if (!declared || !read) return new Map();
  const known = new Set([...Object.keys(declared).map(codeKey), ...unverified]);
  return new Map(
    [...counts].map(([code, count]) => [code, count - (read.get(code) ?? (known.has(code) ? count : 0))]),
  );
}

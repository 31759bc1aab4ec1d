import { bucketsOf } from '../cells/buckets.ts';
import { type CellCodes, countCells } from '../cells/cell-codes.ts';
import type { CellLogits } from '../cells/logits.ts';
import { codeKey } from '../colour/codes.ts';
import { gateLab } from '../colour/gate-distance.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { Legend } from '../legend/legend.ts';
import { sum } from '../math/numeric.ts';
import { jointScore, type ModelCode, modelCode } from './print-scores.ts';
import { isMissing, quantitiesOf } from './quantities.ts';

/** From this share of the beads on the declared quantities say which codes lack cells. */
const COVERS = 0.7;
/** So many missing beads in all, as a share, make every large undeclared code suspect. */
const MANY_MISSING = 0.05;

/** How far a cell's colour may lie from that of a code's other cells. */
const SAME_COLOUR = 12;

/** The declared code that a cell's print fits best; the first one on ties. */
export function bestDeclared(logits: CellLogits, cell: number, declared: readonly ModelCode[]) {
  let best: ModelCode | null = null;
  let score = Number.NEGATIVE_INFINITY;
  for (const candidate of declared) {
    const value = jointScore(logits, cell, candidate);
    if (value > score) [best, score] = [candidate, value];
  }
  return { best, score };
}

/** How many cells of each undeclared code insist on it: their print fits it far better than any declared one. */
export function appealCounts(
  codes: CellCodes,
  logits: CellLogits,
  declared: readonly ModelCode[],
  margin: number,
): Map<string, number> {
  const known = new Set(declared.map(({ code }) => code));
  const counts = new Map<string, number>();
  for (const [i, code] of codes.entries()) {
    const key = code && codeKey(code);
    const own = code && modelCode(code);
    if (!key || !own || known.has(key)) continue;
    if (jointScore(logits, i, own) - bestDeclared(logits, i, declared).score <= margin) continue;
    counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return counts;
}

/** What the cells of a chart showed, and the codes that they have by now. */
export interface ReadCells {
  codes: CellCodes;
  colours: readonly Rgb[];
  logits: CellLogits | null;
}

export interface Redecoded {
  /** Cells that got another code. */
  changed: number;
  /** Cells that kept an undeclared one. */
  appealed: number;
  /** The share of beads that had a declared code before. */
  overlap: number;
}

/**
 * Gives cells with a code that the chart's key doesn't have the declared one that has their colour and fits their print
 * best, unless they insist on their own. Cells of declared codes keep theirs: those were settled by more than their own
 * print. Null when key and grid have too little in common for that.
 */
export function redecodeWithinKey(
  { setting }: EngineContext,
  { codes, colours, logits }: ReadCells,
  legend: Legend,
): Redecoded | null {
  const quantities = quantitiesOf(legend);
  const counts = countCells(codes);
  const beads = sum(counts.values());
  const overlap = beads ? sum([...counts].map(([code, n]) => (quantities.has(code) ? n : 0))) / beads : 0;
  if (!logits || !beads || overlap < setting('CD_OVERLAP_MIN')) return null;

  const labOf = (colour: Rgb) => gateLab(...colour);
  const declared = [...bucketsOf(codes, colours).values()].flatMap(({ code, colour }) => {
    const print = quantities.has(code) && modelCode(code);
    return print ? [{ ...print, lab: labOf(colour) }] : [];
  });
  const silenced = silencedCodes(counts, quantities, setting('CD_APPEAL_CAP'));
  const margin = setting('CD_APPEAL_MARGIN');
  let changed = 0;
  let appealed = 0;
  for (const [i, code] of codes.entries()) {
    if (code === null) continue;
    const key = codeKey(code);
    codes[i] = key;
    if (quantities.has(key)) continue;
    const lab = labOf(colours[i]);
    const alike = declared.filter((candidate) => colourDistance(candidate.lab, lab) <= SAME_COLOUR);
    const { best, score } = bestDeclared(logits, i, alike);
    const own = silenced.has(key) ? null : modelCode(code);
    if (!best || (own && jointScore(logits, i, own) - score > margin)) appealed++;
    else {
      codes[i] = best.code;
      changed++;
    }
  }
  return { changed, appealed, overlap };
}

/**
 * Large undeclared codes whose cells can't insist on them, because declared codes miss as many: such a code is one
 * misreading, made many times.
 */
function silencedCodes(
  counts: ReadonlyMap<string, number>,
  quantities: ReadonlyMap<string, number | null>,
  cap: number,
): Set<string> {
  const beads = sum(counts.values());
  if (sum(quantities.values()) / beads < COVERS) return new Set();
  const missing = new Map<string, number>();
  for (const [code, quantity] of quantities) {
    if (isMissing(counts.get(code), quantity)) continue;
    const lacks = Math.max(0, (quantity ?? 0) - (counts.get(code) ?? 0));
    missing.set(code[0], (missing.get(code[0]) ?? 0) + lacks);
  }
  const strict = sum(missing.values()) > MANY_MISSING * beads;
  const large = [...counts].filter(([code, n]) => n > cap && !quantities.has(code));
  return new Set(large.flatMap(([code]) => (strict || (missing.get(code[0]) ?? 0) > 0 ? [code] : [])));
}

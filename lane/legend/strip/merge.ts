import { type CellCodes, countCells } from '../../cells/cell-codes.ts';
import { LETTERS } from '../../colour/codes.ts';
import { hueApart } from '../../colour/hue.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { update } from '../../core/update.ts';
import {
  type Candidate,
  candidateOf,
  type GridEvidence,
  gridBonus,
  isPlausible,
  letterChoices,
  PLAUSIBLE,
  printScore,
} from './assignment.ts';
import { repairOrder } from './order.ts';
import type { StripBar, StripLegend } from './read-strip.ts';

const FEWEST_BARS = 3;
const FEWEST_CELLS = 50;

type Anchors = ReadonlyMap<string, Rgb>;

/**
 * A legend of a strip's bars whose codes agree with the grid's: by colour first, then by print. `anchors` are the colours
 * of the grid's codes. Codes whose hue their bar confirms are added to `endorsed`. Null when too little is known.
 */
export function mergeStripGroups(
  ctx: EngineContext,
  strip: StripLegend | null,
  codes: CellCodes,
  anchors: Anchors,
  endorsed: Set<string> | null = null,
): Record<string, number> | null {
  const groups = strip?.barGroups ?? (strip?.barsRaw ? [{ barsRaw: strip.barsRaw }] : []);
  const union: Record<string, number> = {};
  for (const { barsRaw } of groups) {
    const legend = mergeStripBars(ctx, barsRaw, codes, anchors, endorsed);
    // Of a code in several rows the first one counts.
    for (const code in legend) union[code] ??= legend[code];
  }
  return Object.keys(union).length ? union : null;
}

export function mergeStripBars(
  ctx: EngineContext,
  barsRaw: readonly StripBar[],
  codes: CellCodes,
  anchors: Anchors,
  endorsed: Set<string> | null = null,
): Record<string, number> | null {
  const counts = countCells(codes);
  const filled = codes.filter(Boolean).length;
  if (barsRaw.length < FEWEST_BARS || filled < FEWEST_CELLS) return null;
  const grid = { counts, many: Math.max(30, 0.05 * filled) };
  const bars = barsRaw.map(candidateOf);
  bindByColour(ctx, bars, grid, anchors);
  assignByPrint(ctx, bars, grid, anchors);
  repairOrder(ctx, bars, grid);
  squeezeLetters(bars, grid);
  for (const { code, colour } of endorsed ? bars : []) {
    const off = code && colour && hueApart(colour, code);
    if (code && typeof off === 'number' && off <= ctx.setting('LEG_PHBAND_T')) endorsed?.add(code);
  }
  return legendOf(bars, grid);
}

const isWhite = (colour: Rgb): boolean => colour.every((channel) => channel > 240);

interface Pair {
  bar: Candidate;
  code: string;
  value: number;
}

/** Gives each bar and each code away once, in the order of the pairs. */
function assign(pairs: readonly Pair[], bars: readonly Candidate[], isSure: boolean): void {
  const taken = new Set(bars.map(({ code }) => code));
  for (const { bar, code } of pairs) {
    if (bar.code || taken.has(code)) continue;
    update(bar, { code, isSure });
    taken.add(code);
  }
}

/** Bars with the colour of grid cells that have their letter. */
function bindByColour(
  ctx: EngineContext,
  bars: readonly Candidate[],
  { counts }: GridEvidence,
  anchors: Anchors,
): void {
  const pairs = bars.flatMap((bar) => {
    const { colour: own, topLetter } = bar;
    if (!own || isWhite(own)) return [];
    return [...counts.keys()].flatMap((code): Pair[] => {
      const colour = anchors.get(code);
      if (!colour || code[0] !== topLetter || speaksAgainst(ctx, bar, code)) return [];
      const value = colourDistance(own, colour);
      return value > ctx.setting('BAR_COL_CAP') ? [] : [{ bar, code, value }];
    });
  });
  assign(
    pairs.sort((a, b) => a.value - b.value),
    bars,
    true,
  );
}

/** On demand, very clear print is believed more than colour. */
function speaksAgainst({ setting }: EngineContext, bar: Candidate, code: string): boolean {
  const own = bar.topLetter + bar.likeliest[0];
  if (!setting('LEG_BAR_GVETO') || own === code) return false;
  const score = printScore(bar, own) ?? 0;
  const lead = score - (printScore(bar, code) ?? 0);
  return score >= setting('LEG_BAR_GV_SCORE') && lead >= setting('LEG_BAR_GV_MARG');
}

/** The other bars by what their print says best, or may say of codes that the grid has. */
function assignByPrint(
  { setting }: EngineContext,
  bars: readonly Candidate[],
  grid: GridEvidence,
  anchors: Anchors,
): void {
  const free = bars.filter(({ code }) => !code);
  const taken = new Set(bars.map(({ code }) => code));
  const pool = new Set([
    ...free.flatMap((bar) =>
      letterChoices(bar).flatMap((letter) => bar.likeliest.map((number) => letter + number)),
    ),
    ...[...grid.counts.keys()].filter((code) => !taken.has(code)),
  ]);
  const contradicts = (own: Rgb | null, code: string): boolean => {
    const colour = anchors.get(code);
    if (!own) return false;
    if (isWhite(own) && colour && !isWhite(colour)) return true;
    return setting('LEG_BAR_HUE') && (hueApart(own, code) ?? 0) > setting('LEG_BARHUE_T');
  };
  const pairs = free.flatMap((bar) =>
    [...pool].flatMap((code): Pair[] => {
      const score = printScore(bar, code);
      if (score === null || contradicts(bar.colour, code)) return [];
      return [{ bar, code, value: score + gridBonus(bar, code, grid) }];
    }),
  );
  assign(
    pairs.sort((a, b) => b.value - a.value),
    bars,
    false,
  );
}

/** Where a letter was lost in faint print, the neighbours tell which one is missing between theirs. */
function squeezeLetters(bars: readonly Candidate[], { counts }: GridEvidence): void {
  for (const [i, bar] of bars.entries()) {
    const number = bar.likeliest.slice(0, PLAUSIBLE).find((choice) => choice >= 10);
    if (!bar.code || bar.faintParts === 0 || number === undefined || (counts.get(bar.code) ?? 0) >= 20)
      continue;
    const before = bars.slice(0, i).findLast(({ code }) => code)?.code;
    const after = bars.slice(i + 1).find(({ code }) => code)?.code;
    const letter = before && after ? letterBetween(before[0], after[0]) : null;
    if (letter && !bars.some(({ code }) => code === letter + number)) bar.code = letter + number;
  }
}

/** The one letter between two others, as long as no code could have another. */
function letterBetween(before: string, after: string): string | null {
  const letter = LETTERS[LETTERS.indexOf(before) + 1];
  const isNext = (a: string, b: string) => b.charCodeAt(0) - a.charCodeAt(0) === 1;
  const isOnly = LETTERS.indexOf(after) - LETTERS.indexOf(before) === 2;
  return isOnly && isNext(before, letter) && isNext(letter, after) ? letter : null;
}

function legendOf(bars: readonly Candidate[], { counts, many }: GridEvidence): Record<string, number> | null {
  const legend: Record<string, number> = {};
  for (const { code, quantity } of bars) if (code) legend[code] = counts.get(code) || quantity || 1;
  for (const [code, cells] of counts) {
    if (!(code in legend) && cells >= many && bars.some((bar) => isPlausible(bar, code)))
      legend[code] = cells;
  }
  return Object.keys(legend).length < FEWEST_BARS ? null : legend;
}

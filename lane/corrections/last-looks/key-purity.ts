/*
 * Removes codes from the key that stand there only because many cells were misread the same way.
 * Declared codes whose cells look on average like another code become aliases; an alias either
 * turns out to be a missing code or leaves the key, and its cells go to the nearest colour that
 * remains. All this happens on a copied key and a copied array of codes. Grid and key are
 * overwritten at the very end, once the number of moved cells has proved plausible.
 */
import { cellsByCode } from '../../cells/buckets.ts';
import { type CellCodes, countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { LegendState } from '../../legend/legend.ts';
import { mean, median, sum } from '../../math/numeric.ts';
import { insists } from '../print-scores.ts';
import type { ReadCells } from '../redecode.ts';
import { isMeasured } from './anchors.ts';
import { replace } from './grid-colour.ts';
import { feedStarving, type Purified } from './starving-keys.ts';

const FEWEST_MEASURED = 6;
const REACH = 35;
/** More cells than this share of the beads can't all be misread alike. */
const MOST_MOVED = 0.5;

/** A code that came into the key by cells which were misread alike: they have the colour of another one. */
interface Alias {
  code: string;
  cells: number;
  colour: Rgb;
}

/**
 * Sorts beads back by colour whose digits were misread alike, so often that the wrong code came into the key. Answers
 * whether it found any.
 */
export function purifyKey(ctx: EngineContext, cells: ReadCells, legend: LegendState): boolean {
  const { declared, origins } = legend;
  if (!ctx.setting('LEG_ALIAS') || !declared || !origins) return false;
  const own = ownCodes(ctx, legend);
  if (own.size < FEWEST_MEASURED) return false;
  const keys = new Map(Object.entries(declared).map(([key, quantity]) => [codeKey(key), quantity]));
  // Own codes that the key has lost get a colour here too, because they may be claimed or restored
  // below.
  const anchors = new Map(
    [...new Set([...keys.keys(), ...own])].flatMap((code) => {
      const colour = anchorOf(ctx, legend, code);
      return colour ? [[code, colour] as const] : [];
    }),
  );
  if (!showColours(cells, own, anchors)) return false;
  const aliases = findAliases(ctx, cells, legend, new Set(keys.keys()), anchors);
  if (!aliases.length) return false;

  const pure: Purified = { keys, anchors, restored: new Set(), claimed: new Set() };
  // Aliases must be gone before cells are rehomed: rehome leaves any cell alone whose code is
  // still in the key.
  for (const { code } of aliases) keys.delete(code);
  const left = claimBuckets(ctx, cells.codes, legend, pure, aliases);
  for (const code of own) {
    if (keys.has(code) || left.some((alias) => alias.code === code)) continue;
    // The 0 holds the place until takeOver puts in the grid's count, or deletes the code again if
    // no cell took it. Printed and trusted codes are passed over there.
    keys.set(code, 0);
    pure.restored.add(code);
  }
  // Cells are moved in a copy, so that giving up on the next line leaves the caller's grid
  // untouched.
  const codes = [...cells.codes];
  if (!rehome(ctx, { ...cells, codes }, pure)) return false;
  feedStarving(ctx, { ...cells, codes }, legend, pure);
  replace(cells.codes, codes);
  takeOver(legend, pure, countCells(codes));
  return true;
}

/** Makes the pure key the chart's, with the grid's counts where nothing better is known. */
function takeOver(
  { declared, printed, trusted, unverified }: LegendState,
  { keys, restored, claimed }: Purified,
  counts: ReadonlyMap<string, number>,
): void {
  if (!declared) return;
  for (const code of [...keys.keys()]) {
    const count = counts.get(code);
    // Quantities that were printed or are trusted outrank whatever the grid counts.
    if (printed.has(code) || trusted.has(code)) continue;
    // A code without cells goes only if this run brought it back. Others keep the quantity they
    // had, even with no cell left.
    if (count) keys.set(code, count);
    else if (restored.has(code) || claimed.has(code)) keys.delete(code);
  }
  // The object is emptied and refilled rather than exchanged, so whoever else holds it sees the
  // new key. Its keys now have the form that codeKey gives.
  for (const key of Object.keys(declared)) delete declared[key];
  Object.assign(declared, Object.fromEntries(keys));
  for (const code of [...unverified]) if (!keys.has(code)) unverified.delete(code);
  for (const code of restored) if (keys.has(code)) unverified.add(code);
}

/** Codes may stand on bare paper, with their bead's colour only beside them. */
function showColours(
  { codes, colours }: ReadCells,
  own: ReadonlySet<string>,
  anchors: ReadonlyMap<string, Rgb>,
): boolean {
  // Measures how far cells with one of the chart's own codes are from that code's colour. A median
  // above 45 means that colours can't tell codes apart here, and so does having no such cell.
  const distances = codes.flatMap((code, i) => {
    const anchor = code !== null && own.has(codeKey(code)) && anchors.get(codeKey(code));
    return anchor ? [colourDistance(colours[i], anchor)] : [];
  });
  return distances.length > 0 && median(distances) <= ALIAS.own;
}

/** The codes that the chart's own key had, also those that were dropped since. */
function ownCodes({ setting }: EngineContext, legend: LegendState): Set<string> {
  const { origins, read, blockOf } = legend;
  const own = new Set([...(origins?.keys() ?? [])].filter((code) => isMeasured(legend, code)));
  // A code that was read beside a colour block belongs to the chart even when it isn't measured.
  if (setting('LEG_CHIP_RESTORE')) for (const code of read?.keys() ?? []) if (blockOf?.[code]) own.add(code);
  return own;
}

function anchorOf({ setting }: EngineContext, legend: LegendState, code: string): Rgb | undefined {
  const block = legend.blockOf?.[code];
  const bead = MARD.get(code);
  // The block shows the colour as this chart has it, so it comes first for measured codes, or for
  // all with the setting on. Otherwise the table's colour does, and each stands in where the other
  // is missing.
  return setting('LEG_CHIP_RESTORE') || isMeasured(legend, code) ? (block ?? bead) : (bead ?? block);
}

/**
 * Own, stray, wide and lead are colour distances; the two shares are of the cells of one code.
 */
const ALIAS = { cells: 8, own: 45, ownShare: 0.25, strayShare: 0.15, stray: 150, wide: 50, lead: 10 };
/** So many aliases, with so many of the beads, are no longer exceptions. */
const MOST_ALIASES = { count: 12, share: 0.45, single: 0.25 };

function findAliases(
  { setting }: EngineContext,
  { codes, colours }: ReadCells,
  legend: LegendState,
  keys: ReadonlySet<string>,
  anchors: ReadonlyMap<string, Rgb>,
): Alias[] {
  const cellsOf = cellsByCode(codes);
  const beads = sum([...cellsOf.values()].map((cells) => cells.length));
  const aliases = [...keys].flatMap((code): Alias[] => {
    const own = (cellsOf.get(code) ?? []).map((i) => colours[i]);
    if (isMeasured(legend, code) || own.length < ALIAS.cells) return [];
    const bead = MARD.get(code);
    const atHome = bead ? own.filter((colour) => colourDistance(colour, bead) <= ALIAS.own).length : 0;
    // A code is left alone once a quarter of its cells look right: with 40 cells, 10 within a
    // distance of 45 are enough.
    if (bead && atHome >= ALIAS.ownShare * own.length) return [];
    const colour = meanColour(own);
    // A code that the table doesn't know has no colour to be near to. Infinity lets it pass the
    // lead test below, so that only the reach decides.
    const apart = bead ? colourDistance(colour, bead) : Number.POSITIVE_INFINITY;
    const others = [...anchors].filter(([other]) => other !== code && keys.has(other));
    const best = nearestTwo(others, (anchor) => colourDistance(anchor, colour));
    // Cells far from their code's colour, with hardly any at home, are so surely misread that the
    // other code may be up to 50 away instead of 35.
    const isStray = apart >= ALIAS.stray && atHome < ALIAS.strayShare * own.length;
    const reach = setting('ALIAS_WIDE') && isStray ? ALIAS.wide : REACH;
    if (!best || best.distance > reach || apart - best.distance < ALIAS.lead) return [];
    return [{ code, cells: own.length, colour }];
  });
  const total = sum(aliases.map(({ cells }) => cells));
  // With 1000 beads, up to 12 aliases with 450 cells in all are accepted together. Beyond that,
  // the setting decides between the smallest ones and none.
  if (aliases.length <= MOST_ALIASES.count && total <= MOST_ALIASES.share * beads) return aliases;
  return setting('LEG_ALIAS_PROG') ? smallestOf(aliases, beads) : [];
}

/**
 * For 1000 beads and aliases of 300, 200, 200 and 100 cells, the 300 exceed the single limit of
 * 250. The others come in as 100, 200, 200 and use up the room of 450 after the second, so two
 * remain.
 */
function smallestOf(aliases: readonly Alias[], beads: number): Alias[] {
  let room = MOST_ALIASES.share * beads;
  return aliases
    .filter(({ cells }) => cells <= MOST_ALIASES.single * beads)
    .sort((one, other) => one.cells - other.cells)
    .slice(0, MOST_ALIASES.count)
    .filter(({ cells }) => {
      room -= cells;
      return room >= 0;
    });
}

const meanColour = (colours: readonly Rgb[]): Rgb => [
  mean(colours.map(([red]) => red)),
  mean(colours.map(([, green]) => green)),
  mean(colours.map(([, , blue]) => blue)),
];

const FED = 0.6;
const FEWEST_CLAIMED = 60;

/** A large alias with as many cells as a missing code declares is that code. Answers the aliases that stay unexplained. */
function claimBuckets(
  { setting }: EngineContext,
  codes: CellCodes,
  { read }: LegendState,
  { keys, anchors, claimed }: Purified,
  aliases: readonly Alias[],
): Alias[] {
  if (!setting('LEG_ORPHAN') || !read) return [...aliases];
  const counts = countCells(codes);
  return aliases.toReversed().filter(({ cells, colour }) => {
    if (cells < (setting('ORPHAN_MIN') ?? FEWEST_CLAIMED)) return true;
    const candidates = [...read].flatMap(([code, quantity]) => {
      const anchor = anchors.get(code);
      // A code that still has 60 percent of its declared cells isn't missing: one that declares
      // 100 is out of the running from 60 cells on.
      const isFed = keys.has(code) && (counts.get(code) ?? 0) >= FED * (quantity ?? 0);
      if (quantity === null || isFed || claimed.has(code) || !anchor) return [];
      const off = Math.abs(cells - quantity);
      const isNear = colourDistance(colour, anchor) <= setting('ORPHAN_DCOL');
      // The counts may differ by 8 percent, but by 5 at least: a quantity of 50 allows 5, one of
      // 200 allows 16.
      return isNear && off <= Math.max(5, Math.ceil(0.08 * quantity)) ? [{ code, off }] : [];
    });
    const [winner] = candidates.sort((one, other) => one.off - other.off);
    if (!winner) return true;
    keys.set(winner.code, cells);
    // The alias's measured colour replaces the anchor, so that rehome sends these very cells to
    // the claimed code.
    anchors.set(winner.code, colour);
    claimed.add(winner.code);
    return false;
  });
}

/** Gives cells outside the key its code of their colour. False when that would be most of the chart. */
function rehome(ctx: EngineContext, cells: ReadCells, { keys, anchors }: Purified): boolean {
  const { codes, colours, logits } = cells;
  const known = [...anchors].filter(([code]) => keys.has(code));
  const beads = codes.filter(Boolean).length;
  let moved = 0;
  for (const [i, code] of codes.entries()) {
    if (code === null || keys.has(codeKey(code))) continue;
    const best = nearestTwo(known, (anchor) => colourDistance(anchor, colours[i]));
    if (best && best.distance <= REACH) {
      codes[i] = best.code;
      // Without a near colour the cell is emptied, unless its print insists on the code against
      // the nearest one. Emptied cells don't count as moved.
      moved++;
    } else if (!best || !insists(ctx, logits, i, codeKey(code), best.code)) codes[i] = null;
  }
  return moved <= MOST_MOVED * beads;
}

/*
 * Replaces a chart's key with the codes that the text reader saw, provided that they account for
 * enough of the colours on the grid. takeOverKey first measures that coverage and, if it is too
 * low, leaves the key alone and only reports why. Otherwise rebuildKey collects the sure readings,
 * adds old codes whose colour is still unexplained, and then refills the review's key and trims
 * the legend to match. The old key must be searched before it is emptied. The cells' codes aren't
 * changed here.
 */
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { luma601 } from '../../image/luma.ts';
import { codesOnGrid, type KnownCode } from './colours.ts';
import {
  filled,
  forgetDropped,
  isJunk,
  isTailed,
  markPrinted,
  shorterCode,
  type TextReview,
} from './review.ts';

/**
 * With fewer pairs than this, high confidence can't make up for a sparsely read grid.
 */
const ENOUGH_PAIRS = 5;
/** Lighter colours around a code are the paper's. */
const PAPER = 240;

const percent = (share: number): string => `${Math.round(100 * share)}%`;

/**
 * Makes the codes that the text reader saw the key, with those others whose colour none of them explains, when it saw
 * enough of the grid's colours to be trusted with that.
 */
export function takeOverKey(ctx: EngineContext, review: TextReview): void {
  const { setting } = ctx;
  const { pairs, codes, report } = review;
  const grid = codesOnGrid(review);
  const { covered, groups } = coverage(ctx, review, grid);
  // An empty grid counts as a share of 0 instead of dividing by zero.
  const share = codes.length ? codes.filter(Boolean).length / codes.length : 0;
  const isFull = share >= setting('LEGKEY_SOLO_NN');
  // A single pair below the confidence limit is enough to make this false.
  const isSure =
    pairs.size >= ENOUGH_PAIRS && [...pairs.values()].every(({ conf }) => conf >= setting('LEGKEY_ADD_CONF'));
  const covClus = `${covered}/${groups}`;
  const isJunky = isJunk(ctx, review);
  const isSeen = groups > 0 && covered / groups >= setting('LEGKEY_SOLO_COV');
  if (isJunky || !isSeen || !(isFull || isSure)) {
    const why = `${isJunky ? 'frozen爆读 ' : ''}${isFull ? '' : `gridWeak非空率${percent(share)} `}`;
    // A refusal leaves a string in `report.solo`, a takeover an object.
    report.solo = `${why}blind covClus=${covClus} PP盲族维持自研`;
    return;
  }
  const exempt = !isFull && `非空率${percent(share)}豁免放行`;
  report.solo = filled({ covClus, exempt, ...rebuildKey(ctx, review, grid) });
}

/** How many of the grid's groups of like colours the text reader saw a code for. */
function coverage({ setting }: EngineContext, review: TextReview, grid: ReadonlyMap<string, KnownCode>) {
  const { pairs, seen, legend } = review;
  const near = setting('LEGKEY_SOLO_D');
  // Codes seen without a quantity count as read here, though only those in `pairs` can enter the
  // new key.
  const read = new Set([...pairs.keys(), ...seen]);
  // Colours that stand for a read code: its block in the legend, or the chip beside its text.
  // Chips of codes that are probably a shorter one and a stroke are left out.
  const anchors = [
    ...Object.entries(legend.blockOf ?? {}).flatMap(([code, colour]) => (read.has(code) ? [colour] : [])),
    ...[...pairs].flatMap(([code, { sw }]) => (isTailed(review, code) ? [] : (chipColour(sw) ?? []))),
  ];
  const groups: { colour: Rgb; codes: string[] }[] = [];
  // Rare codes count neither for nor against the text reader, as a few misread cells could make a
  // group.
  const frequent = [...grid.values()].filter(({ cells }) => cells >= setting('LEGKEY_SOLO_GC'));
  // The most frequent code comes first and gives its group the colour that later ones are compared
  // with. With F5 on 20 cells and F15 on 6 in the same colour, there is one group, F5's.
  for (const { code, colour } of frequent.sort((one, other) => other.cells - one.cells)) {
    const group = groups.find((known) => colourDistance(known.colour, colour) <= near);
    if (group) group.codes.push(code);
    else groups.push({ colour, codes: [code] });
  }
  // A group is covered by the name of any of its codes or by colour alone, so cells with a misread
  // code still count for the reader.
  const covered = groups.filter(
    ({ colour, codes }) =>
      codes.some((code) => read.has(code)) ||
      anchors.some((anchor) => colourDistance(anchor, colour) <= near),
  );
  return { covered: covered.length, groups: groups.length };
}

/**
 * The array lets flatMap and spreads take one colour or, with `?? []`, none.
 */
const chipColour = (colour: Rgb | null | undefined): [Rgb] | null =>
  colour && luma601(...colour) <= PAPER ? [colour] : null;

function rebuildKey(
  ctx: EngineContext,
  review: TextReview,
  grid: ReadonlyMap<string, KnownCode>,
): Record<string, unknown> {
  const { legend, declared, written } = review;
  const { kept, ...left } = keepRead(ctx, review);
  // Copied before rescueShown adds to `kept`: only codes from the text may be marked as printed.
  const fromText = [...kept.keys()];
  const rescued = rescueShown(ctx, review, grid, kept);
  // Emptied in place, not replaced, so that whoever holds the same object sees the new key.
  for (const key of Object.keys(declared)) delete declared[key];
  // Codes that the key had keep their old spelling; new ones go in as normalised.
  for (const [code, quantity] of kept) declared[written.get(code) ?? code] = quantity;
  for (const code of Object.keys(legend.blockOf ?? {})) if (!kept.has(code)) delete legend.blockOf?.[code];
  for (const code of fromText) markPrinted(legend, code);
  // Must follow the refill, since it drops what the legend's key no longer has.
  forgetDropped(legend);
  return { keys: kept.size, ...rescued, ...left };
}

/** What was surely read as text, with its quantities. */
function keepRead({ setting }: EngineContext, review: TextReview) {
  const [tailSupp, lowConf]: string[][] = [[], []];
  // A code read without a quantity is kept with null.
  const kept = new Map<string, number | null>();
  for (const [code, { qty, conf }] of review.pairs) {
    if (isTailed(review, code)) tailSupp.push(`${code}(尾粘早排,${shorterCode(code)}自研在册PP未读)`);
    else if (conf < setting('LEGKEY_ADD_CONF')) lowConf.push(`${code}@${conf.toFixed(2)}`);
    else kept.set(code, qty);
  }
  return { kept, tailSupp, lowConf };
}

/** Keeps those codes of the key, too, that the grid shows often and in a colour that no code kept so far has. */
function rescueShown(
  { setting }: EngineContext,
  { pairs, legend, declared, counts }: TextReview,
  grid: ReadonlyMap<string, KnownCode>,
  kept: Map<string, number | null>,
) {
  const [rescued, dropped, cand]: string[][] = [[], [], []];
  const coloursOf = (code: string): Rgb[] => [
    ...(grid.has(code) ? [(grid.get(code) as KnownCode).colour] : []),
    ...(legend.blockOf?.[code] ? [legend.blockOf[code]] : []),
    ...(chipColour(pairs.get(code)?.sw) ?? []),
  ];
  // `kept` grows during this loop, so of two old codes with like colours the earlier one is
  // rescued and the later one dropped.
  for (const [key, quantity] of Object.entries(declared)) {
    const code = codeKey(key);
    const shown = grid.get(code);
    const count = counts.get(code) ?? 0;
    if (kept.has(code)) continue;
    if (!shown || count < setting('LEGKEY_SOLO_RGC')) {
      dropped.push(`${key}:${quantity}`);
      continue;
    }
    const others = [...kept.keys()].flatMap(coloursOf);
    // When no kept code has a known colour, the minimum of nothing is Infinity and the code is
    // rescued.
    const apart = Math.min(...others.map((colour) => colourDistance(colour, shown.colour)));
    const block = legend.blockOf?.[code];
    // Only for the report; the legend's own block colour has no say in the choice.
    const own = block ? colourDistance(block, shown.colour).toFixed(0) : 'NA';
    cand.push(`${code}|gc${count}|d${apart.toFixed(0)}|anc${own}`);
    if (apart > setting('LEGKEY_SOLO_D')) {
      kept.set(code, quantity);
      rescued.push(`${code}:${quantity}(gc${count},d${apart.toFixed(0)})`);
    } else dropped.push(`${key}:${quantity}`);
  }
  return { rescued, dropped, cand };
}

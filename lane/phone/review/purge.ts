/*
 * Thins out the key by colour, merging codes that have too little evidence into better attested
 * ones or dropping them. Both purges take one snapshot of the grid's codes and colours, then
 * change the cells, the declared quantities and the key's blocks in place and note in the report
 * what became of each code. The snapshot isn't renewed, so cell counts and colours compared later
 * in a run are still those from before its first merge.
 */
import { countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { nearestTwo } from '../../colour/mard.ts';
import { PALETTE_MEDIANS } from '../../colour/medians.ts';
import { chromaOf } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import { median } from '../../math/numeric.ts';
import { codesOnGrid, colourOf, recode } from './colours.ts';
import { forgetDropped, isJunk, shorterCode, type TextReview } from './review.ts';

const FEWEST_PAIRS = 3;
/** Up to this distance a code may join one with fewer cells. */
const SAME = 12;

/** Merges codes that the text reader didn't see into the one that it saw whose colour is clearly nearest. */
export function purgeByColour(ctx: EngineContext, review: TextReview): void {
  const { setting } = ctx;
  const { pairs, legend, declared, report } = review;
  if (pairs.size < FEWEST_PAIRS || isJunk(ctx, review)) return;
  const grid = codesOnGrid(review);
  const keys = Object.keys(declared);
  const confirmed = keys.filter((key) => pairs.has(codeKey(key)));
  const purged: Record<string, string> = {};
  for (const key of keys) {
    const code = codeKey(key);
    const shown = grid.get(code);
    const colour = colourOf(review, grid, code);
    // A code without cells has nothing to move, and one with few cells and no block in the key has
    // no colour to compare.
    if (pairs.has(code) || !shown || !colour) continue;
    const known = confirmed.flatMap((other) => {
      const anchor = colourOf(review, grid, codeKey(other));
      return anchor ? [[other, anchor] as const] : [];
    });
    const best = nearestTwo(known, (anchor) => colourDistance(anchor, colour));
    const margin = best ? best.second - best.distance : 0;
    // Being near isn't enough, the runner-up must also lie clearly farther off: distances of 8 and
    // 11 leave a margin of 3, and the code stays if the setting asks for more.
    if (!best || best.distance > setting('LEGKEY_PURGE_D') || margin < setting('LEGKEY_PURGE_MARGIN'))
      continue;
    const target = codeKey(best.code);
    // At distance 15 a code with 40 cells doesn't join one with 30, but at 10 it would, whatever
    // the counts.
    if (best.distance > SAME && (grid.get(target)?.cells ?? 0) < shown.cells) continue;
    const moved = recode(review, code, best.code);
    if (legend.blockOf) {
      // The target keeps its own block if it has one.
      legend.blockOf[target] ??= colour;
      delete legend.blockOf[code];
    }
    delete declared[key];
    purged[key] = `→${best.code}(d${best.distance.toFixed(0)}/裕${margin.toFixed(0)},并${moved}格)`;
  }
  if (!Object.keys(purged).length) return;
  report.purged = purged;
  forgetDropped(legend);
}

const CHIP_NEAR = 15;
const SURVIVOR_NEAR = 25;

/** Takes codes out of the key for which neither its print nor its chips nor the quantities speak. */
export function purgeWithoutChip(review: TextReview): void {
  const { pairs, seen, legend, declared, codes, report } = review;
  const read = new Set([...pairs.keys(), ...seen]);
  const kin = new Set([...read].flatMap((code) => shorterCode(code) ?? []));
  const chips = chipColours(review);
  const grid = codesOnGrid(review);
  const counts = countCells(codes);
  // One sign is enough to keep a code. A quantity counts as a sign only if it differs from the
  // cells on the grid: 12 declared against 9 found keeps the code, 12 against 12 says nothing.
  const isBorneOut = (key: string): boolean => {
    const code = codeKey(key);
    const colour = colourOf(review, grid, code);
    return (
      read.has(code) ||
      kin.has(code) ||
      legend.printed.has(code) ||
      (declared[key] ?? 0) !== (counts.get(code) ?? 0) ||
      (colour !== undefined && chips.some((chip) => colourDistance(chip, colour) <= CHIP_NEAR)) ||
      isNearWhite(PALETTE_MEDIANS[code])
    );
  };
  // Unlike `colourOf`, this takes the grid's colour even from a single cell.
  const anchorOf = (key: string) => grid.get(codeKey(key))?.colour ?? legend.blockOf?.[codeKey(key)];
  const evicted = Object.keys(declared).filter((key) => !isBorneOut(key));
  if (!evicted.length) return;
  const survivors = Object.keys(declared).flatMap((key) => {
    const anchor = evicted.includes(key) ? undefined : anchorOf(key);
    return anchor ? [[key, anchor] as const] : [];
  });
  report.chipEvict = Object.fromEntries(
    evicted.map((key) => {
      // Has to come before the block is deleted below, which may be the only source of this
      // colour.
      const colour = anchorOf(key);
      const best = colour && nearestTwo(survivors, (anchor) => colourDistance(anchor, colour));
      // With no survivor near enough the target is null, and `recode` then empties the cells.
      const target = best && best.distance <= SURVIVOR_NEAR ? best.code : null;
      const moved = recode(review, codeKey(key), target);
      delete declared[key];
      delete legend.blockOf?.[codeKey(key)];
      if (target && moved) return [key, `→${target}并${moved}`];
      return [key, colour ? `删空${moved}` : '删零格'];
    }),
  );
  forgetDropped(legend);
}

/** White beads' chips can't be told from paper. */
const isNearWhite = (colour: Rgb | undefined): boolean =>
  colour !== undefined && Math.max(...colour) > 232 && chromaOf(colour) < 18;

const COLOURED = 15;
const FEWEST_PIXELS = 6;

/**
 * One colour per chip, from every second pixel in both directions. Greyish pixels such as paper or
 * black print are left out, and a chip with fewer than six coloured samples yields nothing.
 */
function chipColours({ image: { rgb, w }, strip }: TextReview): Rgb[] {
  return strip.rows.flatMap(({ by0, by1, chips }) =>
    chips.flatMap(([x0, x1]): Rgb[] => {
      const pixels: Rgb[] = [];
      for (let y = by0 + 1; y < by1; y += 2) {
        for (let x = x0 + 1; x < x1; x += 2) {
          const at = 3 * (y * w + x);
          const pixel: Rgb = [rgb[at], rgb[at + 1], rgb[at + 2]];
          if (chromaOf(pixel) > COLOURED) pixels.push(pixel);
        }
      }
      const channel = (of: 0 | 1 | 2) => median(pixels.map((pixel) => pixel[of]));
      return pixels.length < FEWEST_PIXELS ? [] : [[channel(0), channel(1), channel(2)]];
    }),
  );
}

/*
 * Corrects the codes of legend blocks by comparing their colours with those of known beads. One
 * pass moves blocks among easily confused codes, one checks a move against a tally of grid cells,
 * and one goes by colour alone. They all change the items and the shared claims in place, so an
 * earlier item's move decides which codes are free for the next. The tally must come from the same
 * evidence, because its indexes are those of the items.
 */
import type { CellCodes } from '../../cells/cell-codes.ts';
import { isColourTooWeak } from '../../colour/family.ts';
import { gateDistance, gateLab } from '../../colour/gate-distance.ts';
import { ciede2000, colourDistance, type Lab, type Rgb, rgbToLab } from '../../colour/lab.ts';
import { COMMON_MARD, MARD, nearestTwo } from '../../colour/mard.ts';
import { BEAD_LABS } from '../../colour/nearest.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { type Evidence, isClaimed, move, release, sharesHead } from './evidence.ts';
import { forCentres } from './grid-colours.ts';
import type { LegendItem } from './items.ts';

/* Corrections by colour: a block doesn't have its code's colour, but that of another bead. */

/** Moves blocks to a code that is easily confused with theirs, has their colour and stands in the grid. */
export function resolveContradictions(evidence: Evidence): void {
  // A move frees a code that another block may be waiting for.
  for (let pass = 0, moved = true; pass < 3 && moved; pass++) {
    moved = false;
    for (const item of evidence.items) {
      const better = contradicted(evidence, item);
      if (!better || isColourTooWeak(evidence.ctx, item.code, better)) continue;
      move(evidence, item, better);
      moved = true;
    }
  }
}

/**
 * Finds the nearest code that passes every test, or null when the block should stay. Blocks
 * without a quantity, already moved or proven aren't touched.
 */
function contradicted(evidence: Evidence, item: LegendItem): string | null {
  const { code: own, colour, quantity, movedFrom } = item;
  const bead = COMMON_MARD.get(own);
  if (!bead || quantity === null || movedFrom || evidence.proven.has(item)) return null;
  const off = gateDistance(colour, bead);
  if (off < 12) return null;
  const { counts, support } = evidence.grid;
  const distances = [...COMMON_MARD].map(([code, other]) => ({
    code,
    distance: gateDistance(colour, other),
  }));
  // Claimed and unlikely beads count here too, so a colour that fits two beads stays ambiguous
  // even if one of them is taken.
  const sorted = distances.map(({ distance }) => distance).sort((a, b) => a - b);
  let best: { code: string; distance: number } | null = null;
  for (const { code, distance } of distances) {
    if (code === own || isClaimed(evidence, code) || !sharesHead(code, own)) continue;
    if (!counts.has(code) && (support.get(code) ?? 0) < 2) continue;
    // The nearest bead is measured against the second, any other against the nearest. At distances
    // of 3 and 11 the first leads by 8 and passes; at 3 and 5 it leads by 2 and needs a block at
    // least 30 off its own code.
    const nextBest = distance === sorted[0] ? sorted[1] : sorted[0];
    if (distance > 6 || (off < 30 && nextBest - distance < 6)) continue;
    if (!best || distance < best.distance) best = { code, distance };
  }
  return best?.code ?? null;
}

/** Per item the grid's cells that have its block's colour more than any other's. */
export function tallyCells(
  { colours }: Evidence,
  image: PixelImage,
  loc: GridGeometry,
  codes: CellCodes,
  rows: number,
): number[] {
  const tally = colours.map(() => 0);
  // Null keeps the indexes in step with the items while near-white blocks win no cells.
  const blocks = colours.map((colour): Lab | null => (isNearWhite(colour) ? null : gateLab(...colour)));
  forCentres(image, loc, codes, rows, (_, colour) => {
    if (isNearWhite(colour)) return;
    const lab = gateLab(...colour);
    let nearest = -1;
    let least = 30;
    for (const [i, block] of blocks.entries()) {
      const distance = block ? colourDistance(lab, block) : Number.POSITIVE_INFINITY;
      // A distance of exactly 30 counts only while no block has been found; otherwise a tie stays
      // with the earlier block.
      if (distance < least || (nearest < 0 && distance === least)) {
        nearest = i;
        least = distance;
      }
    }
    if (nearest >= 0) tally[nearest]++;
  });
  return tally;
}

/** Moves blocks to the free bead that has their colour, when the grid has about as many such cells as they say. */
export function followTally(evidence: Evidence, tally: readonly number[]): void {
  const { ctx, items, colours, claims, grid } = evidence;
  for (const [i, item] of items.entries()) {
    const { code: own, quantity } = item;
    if (quantity === null || isNearWhite(colours[i])) continue;
    // Worked out anew for each item, as a move changes what is free. The block's own code stays
    // in, so it can win and end the matter.
    const free = [...COMMON_MARD].filter(([code]) => code === own || !isClaimed(evidence, code));
    const nearest = nearestTwo(free, (bead) => gateDistance(colours[i], bead));
    if (!nearest || nearest.code === own) continue;
    const { code, distance, second } = nearest;
    // A distance of 1 with the second at 8 is decisive, and outweighs an earlier move or the own
    // code's presence in the grid.
    const isDecisive = distance <= 2 && second - distance >= 6;
    if (distance > 12 || (second - distance < 6 && distance > 2)) continue;
    if (!isDecisive && (item.movedFrom || grid.counts.has(own))) continue;
    // When several blocks claim the code, it isn't clear which of them is wrong.
    if (claims.get(own) !== 1) continue;
    const cells = grid.counts.get(code);
    if (!ctx.setting('GUARD_OFF')) {
      // Neither count offers any beads to compare the quantity with.
      if (cells === undefined && tally[i] === 0) continue;
      if (quantity <= 2 && !isDecisive) continue;
    }
    const off = Math.min(
      Math.abs(tally[i] - quantity),
      cells === undefined ? Infinity : Math.abs(cells - quantity),
    );
    // A quantity of 100 allows 12 beads of difference, one of 20 allows 4. The closer of the two
    // counts is enough.
    if (off > Math.max(4, Math.ceil(0.12 * quantity)) || isColourTooWeak(ctx, own, code)) continue;
    move(evidence, item, code);
  }
}

/** Names blocks that are far from their code's colour after the one bead that they look like. */
export function nameByColour({ ctx, items, claims }: Evidence): void {
  for (const item of items) {
    const own = BEAD_LABS.get(item.code);
    if (!own || isNearWhite(item.colour)) continue;
    const lab = rgbToLab(...item.colour);
    if (ciede2000(lab, own) < ctx.setting('LCB_DSELF')) continue;
    // Searches all beads, not just the common or free ones, so two blocks may end up with one
    // code.
    const nearest = nearestTwo(MARD, (bead: Rgb) => ciede2000(lab, rgbToLab(...bead)));
    if (!nearest || nearest.code === item.code) continue;
    if (nearest.second - nearest.distance < ctx.setting('LCB_MARGIN')) continue;
    if (isColourTooWeak(ctx, item.code, nearest.code)) continue;
    // The old claim must go before the code is overwritten, or the counts would no longer match
    // the items.
    release(claims, item.code);
    claims.set(nearest.code, (claims.get(nearest.code) ?? 0) + 1);
    item.code = nearest.code;
    item.isByColour = true;
  }
}

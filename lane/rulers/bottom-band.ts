import { luma601 } from '../image/luma.ts';
import { onceAPicture } from '../image/once-a-picture.ts';
import type { PixelImage } from '../image/types.ts';
import { autocorrelation } from '../math/fft.ts';
import { mean } from '../math/numeric.ts';
import { rulerRuns } from './band.ts';

/** The row of column numbers under a grid; all null where there is none. */
export interface RulerBand {
  ytopPx: number | null;
  /** The first row below it. */
  ybotPx: number | null;
  /** Found by its many glyphs (A), or by repeating at the grid's column width (B). */
  via: 'A' | 'B' | null;
}

const NONE: RulerBand = { ytopPx: null, ybotPx: null, via: null };
const DARK = 200;
/** A row with more dark pixels is a ruled line. */
const RULED = 0.85;

export const detectRulerBand = onceAPicture(findRulerBand);

interface Page {
  /** 1 for dark pixels. Ruled lines are erased as they are met, for all later looks. */
  dark: Uint8Array;
  w: number;
  h: number;
  /** Rows that are looked at together. */
  depth: number;
}

function findRulerBand({ rgb, w, h }: PixelImage): RulerBand {
  const dark = new Uint8Array(w * h);
  for (let i = 0; i < dark.length; i++) {
    dark[i] = Number(luma601(rgb[3 * i], rgb[3 * i + 1], rgb[3 * i + 2]) < DARK);
  }
  const page: Page = { dark, w, h, depth: Math.max(6, Math.floor(0.012 * h)) };
  const column = columnWidth(page);
  const found: { A: number | null; B: number | null } = { A: null, B: null };
  for (let y = Math.floor(0.3 * h); y + page.depth < h; y += page.depth) {
    const { profile, ink } = lookAt(page, y);
    if (ink >= 0.15) continue;
    const glyphs = countGlyphs(page, profile);
    const repeats =
      column > 0 && column < w && glyphs >= 25 && (autocorrelation(profile)?.[column] ?? 0) > 0.35;
    // The lowest band counts.
    if (repeats) found.B = y;
    if (glyphs >= 50 && standsOut(page, y, ink, glyphs)) found.A = y;
  }
  const via = found.A !== null ? 'A' : found.B !== null ? 'B' : null;
  const top = via && found[via];
  return top === null ? NONE : { ytopPx: top, ybotPx: top + page.depth, via };
}

/** Dark pixels per column of a band, its ruled lines left out, and the share of its pixels that they are. */
function lookAt({ dark, w, depth }: Page, top: number): { profile: Float64Array; ink: number } {
  const profile = new Float64Array(w);
  let total = 0;
  for (let y = top; y < top + depth; y++) {
    const row = dark.subarray(y * w, (y + 1) * w);
    const count = row.reduce((sum, value) => sum + value, 0);
    if (count > RULED * w) {
      row.fill(0);
      continue;
    }
    total += count;
    for (let x = 0; x < w; x++) profile[x] += row[x];
  }
  return { profile, ink: total / (depth * w) };
}

const countGlyphs = ({ w, depth }: Page, profile: Float64Array): number =>
  rulerRuns(
    profile.map((count) => Number(count > Math.max(1, 0.15 * depth))),
    w,
    2,
    Math.floor(0.03 * w),
  );

/** The grid's column width as the ruler above it tells, else as most of the page's bands do; 0 when nothing repeats. */
function columnWidth(page: Page): number {
  const { w, h, depth } = page;
  const narrowest = Math.max(10, Math.floor(w / 80));
  const widest = Math.floor(w / 20);
  if (widest <= narrowest) return 0;
  const strongest = (top: number) => {
    const { profile, ink } = lookAt(page, top);
    const alike = ink < 0.25 ? autocorrelation(profile) : null;
    if (!alike) return null;
    let lag = narrowest;
    for (let i = narrowest; i < widest; i++) if (alike[i] > alike[lag]) lag = i;
    return alike[lag] > 0.5 ? { lag, alike } : null;
  };

  let best = { lag: 0, value: 0.5 };
  for (let y = 0; y + depth <= Math.floor(0.15 * h); y += depth) {
    const found = strongest(y);
    if (found && found.alike[found.lag] > best.value)
      best = { lag: found.lag, value: found.alike[found.lag] };
  }
  if (best.lag) return best.lag;

  const votes = new Map<number, number>();
  for (let y = Math.floor(0.05 * h); y + depth <= Math.floor(0.95 * h); y += depth) {
    const found = strongest(y);
    if (!found) continue;
    let { lag } = found;
    // What repeats at half the width repeats at the whole one too.
    while (lag >> 1 >= narrowest && found.alike[lag >> 1] > 0.6 * found.alike[lag]) lag >>= 1;
    const width = 4 * Math.round(lag / 4);
    votes.set(width, (votes.get(width) ?? 0) + 1);
  }
  return [...votes].sort((a, b) => b[1] - a[1] || a[0] - b[0])[0]?.[0] ?? 0;
}

/** Whether a band of glyphs has clearly less ink than the rows above it, or clearly more glyphs than its surroundings. */
function standsOut(page: Page, top: number, ink: number, glyphs: number): boolean {
  const { dark, w, h } = page;
  const above = {
    from: Math.max(0, top - Math.floor(0.06 * h)),
    to: Math.max(0, top - Math.floor(0.01 * h)),
  };
  if (above.to <= above.from) return false;
  let rows = 0;
  let total = 0;
  for (let y = above.from; y < above.to; y++) {
    const count = dark.subarray(y * w, (y + 1) * w).reduce((sum, value) => sum + value, 0);
    if (count > RULED * w) continue;
    rows++;
    total += count;
  }
  if (total > 0 && ink < (0.6 * total) / (rows * w)) return true;
  const below = { from: top + Math.floor(0.02 * h), to: Math.min(h, top + Math.floor(0.07 * h)) };
  if (below.to <= below.from) return false;
  return meanGlyphs(page, above) < 0.5 * glyphs && meanGlyphs(page, below) < 0.5 * glyphs;
}

function meanGlyphs(page: Page, { from, to }: { from: number; to: number }): number {
  const counts: number[] = [];
  for (let y = from; y < to && y + page.depth <= page.h; y += page.depth) {
    const { profile } = lookAt(page, y);
    counts.push(countGlyphs(page, profile));
  }
  return counts.length ? mean(counts) : 0;
}

import type { PixelBox } from '../../image/pixel-box.ts';
import { gaps, upperMedian } from '../../math/numeric.ts';
import { isBoth, isCode, isQuantity, type LegendText, rowsOf, usualHeight, wordsIn } from './legend-texts.ts';
import type { LegendRun } from './self-read-run.ts';

/** What was found of a code; its quantity is null where it couldn't be read. */
interface Entry {
  qty: number | null;
  /** The quantity's place. */
  box: PixelBox | null;
  /** The text detector and the window at the code's place say the same. */
  isBacked?: boolean;
}

export type Entries = Map<string, Entry>;

const isMostly = (part: readonly LegendText[], row: readonly LegendText[]): boolean =>
  part.length >= 2 && part.length >= 0.7 * row.length;

/** Pairs codes with quantities by how the legend's rows are laid out. */
export async function pairRows(run: LegendRun, texts: readonly LegendText[]): Promise<Entries> {
  const entries: Entries = new Map();
  const addOrphan = (code: string) => void (entries.has(code) || entries.set(code, { qty: null, box: null }));
  const rows = rowsOf(texts);
  const used = new Set<LegendText[]>();
  for (const [at, row] of rows.entries()) {
    if (used.has(row)) continue;
    for (const text of row.filter(isBoth)) entries.set(text.code as string, { qty: text.qty, box: text.box });
    const codes = row.filter(isCode);
    const below = isMostly(codes, row)
      ? quantityRow(rows.slice(at + 1).filter((next) => !used.has(next)))
      : null;
    const read = below ? await readBelow(run, codes, below, usualHeight(texts)) : new Map();
    for (const [code, entry] of read) entries.set(code, entry);
    const isPaired = read.size >= 2;
    if (below && isPaired) used.add(below);
    for (const text of codes) {
      const code = text.code as string;
      const next = row[row.indexOf(text) + 1];
      // A quantity further right belongs to the code before it.
      if (!isPaired && next && isQuantity(next)) entries.set(code, { qty: next.qty, box: next.box });
      else addOrphan(code);
    }
  }
  return entries;
}

/** Of the next two rows the one with more quantities: a watermark may stand in between. */
function quantityRow(next: readonly LegendText[][]): LegendText[] | null {
  const quantities = (row: LegendText[]) => row.filter(isQuantity);
  const likely = next.slice(0, 2).filter((row) => isMostly(quantities(row), row));
  const most = Math.max(...likely.map((row) => quantities(row).length));
  return likely.find((row) => quantities(row).length === most) ?? null;
}

/**
 * Reads the quantities of a row of codes through a window at each code's place: the detector merges neighbours, glues
 * digits together and misses single ones.
 */
async function readBelow(
  { readBoxes, lockedKeys, image, top }: LegendRun,
  codes: readonly LegendText[],
  row: readonly LegendText[],
  textHeight: number,
): Promise<Entries> {
  const steps = gaps(codes.map(({ cx }) => cx));
  const usual = upperMedian(steps) || 50;
  const y0 = Math.max(top, Math.round(Math.min(...row.map(({ box }) => box.y0)) - 0.3 * textHeight));
  const y1 = Math.min(image.h - 1, Math.round(Math.max(...row.map(({ box }) => box.y1)) + 0.3 * textHeight));
  const windows = codes.map(({ cx }, i): PixelBox => {
    const reach = 0.45 * Math.min(steps[i - 1] ?? usual, steps[i] ?? usual);
    return {
      x0: Math.max(0, Math.round(cx - reach)),
      x1: Math.min(image.w - 1, Math.round(cx + reach)),
      y0,
      y1,
    };
  });
  const known = codes.map(({ field }, i) =>
    row.find((text) => {
      const isInside = text.cx >= windows[i].x0 && text.cx <= windows[i].x1;
      return field && text.field === field && isQuantity(text) && isInside;
    }),
  );
  const unread = windows.filter((_, i) => !known[i]);
  const reads = await readBoxes(unread);
  const found: Entries = new Map();
  for (const [i, { code, cx }] of codes.entries()) {
    const read = known[i] ?? reads[unread.indexOf(windows[i])];
    const { qty, code: other } = wordsIn(read.text);
    const conf = known[i] ? Math.max(0.5, read.conf) : read.conf;
    if (qty === null || other !== null || conf < 0.5) continue;
    const isNear = (place: number) => Math.abs(place - cx) <= 0.18 * usual;
    const seen = row.filter((text) => isQuantity(text) && isNear(text.cx));
    const isBacked =
      lockedKeys !== undefined &&
      conf >= 0.9 &&
      seen.length === 1 &&
      seen[0].qty === qty &&
      seen[0].conf >= 0.8 &&
      codes.filter((other) => Math.abs(other.cx - seen[0].cx) <= 0.18 * usual).length === 1;
    found.set(code as string, { qty, box: windows[i], isBacked });
  }
  return found;
}

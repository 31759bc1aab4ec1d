import { countBead } from '../../pattern/counts.ts';
import { markCell } from '../../pattern/edit.ts';
import type { Bead, ColorMap, PixelData } from '../../pattern/types.ts';
import { codeColour } from '../build-pattern.ts';
import { BLANK, type CheckBead, UNREAD } from '../check-beads.ts';

export interface CheckBucket {
  key: string;
  hex: string | null;
  count: number;
  /** Beads more (or less) than the legend declares; null when it declares nothing. */
  diff: number | null;
  label: string;
  tone: 'unread' | 'diff' | 'ok' | 'pure';
}

/** Beads by code beside what the legend declares: what needs a judgement first, then the largest differences. */
export function bucketsOf(beads: readonly CheckBead[], expected: ReadonlyMap<string, number>): CheckBucket[] {
  const counted = new Map<string, { hex: string | null; count: number }>();
  for (const { key, hex } of beads) {
    const bucket = counted.get(key);
    if (bucket) bucket.count++;
    else counted.set(key, { hex, count: 1 });
  }
  for (const code of expected.keys()) {
    if (!counted.has(code)) counted.set(code, { hex: codeColour(code), count: 0 });
  }
  const buckets = [...counted].map(([key, { hex, count }]) => ({
    key,
    hex,
    count,
    ...judge(key, count, expected.get(key)),
  }));
  return buckets.sort(
    (one, other) =>
      RANK[other.tone] - RANK[one.tone] ||
      (one.tone === 'diff' && Math.abs(other.diff ?? 0) - Math.abs(one.diff ?? 0)) ||
      other.count - one.count,
  );
}

const RANK = { unread: 2, diff: 1, ok: 0, pure: 0 };

function judge(key: string, count: number, declared = 0): Pick<CheckBucket, 'diff' | 'label' | 'tone'> {
  if (key === UNREAD) return { diff: null, label: `待判${count}`, tone: 'unread' };
  if (declared > 0) {
    const diff = count - declared;
    if (diff === 0) return { diff, label: '一致', tone: 'ok' };
    return { diff, label: diff > 0 ? `多${diff}` : `少${-diff}`, tone: 'diff' };
  }
  return { diff: null, label: key === BLANK ? BLANK_LABEL : `识别${count}`, tone: 'pure' };
}

const BLANK_LABEL = '空白';

/** The line above the buckets that says how the chart was read. */
export function infoText(
  buckets: readonly CheckBucket[],
  expected: ReadonlyMap<string, number>,
  unverified: ReadonlySet<string>,
): string {
  const colours = buckets.filter(({ key }) => key !== BLANK && key !== UNREAD);
  const beads = colours.reduce((sum, { count }) => sum + count, 0);
  const unread = buckets.find(({ key }) => key === UNREAD)?.count ?? 0;
  const head = `${colours.length} 色 · ${beads} 颗`;
  const pending = unread > 0 ? ` · ${unread} 格读不出，请在「?」桶对着原图手动判定` : '';
  if (expected.size === 0) return `${head}${pending}（此图无图例，请对照原图人工核对）`;
  const differing = buckets.filter(({ tone }) => tone === 'diff').length;
  const uncounted = colours.filter(({ key, count }) => count > 0 && unverified.has(key)).length;
  const verdict = differing > 0 ? `，${differing} 色有差异请核对` : '，已对部分全部一致';
  const rest = uncounted > 0 ? `，${uncounted} 色图例数量未读出只显颗数` : '';
  return `${head}${pending} · 已对图例${verdict}${rest}`;
}

/** What the chart's legend says of a code, to be seen beside its count. */
export function printedText(
  code: string,
  expected: ReadonlyMap<string, number>,
  unverified: ReadonlySet<string>,
): string {
  if (unverified.has(code)) return '图例数量未读出';
  const declared = expected.get(code);
  return declared ? `图例 ${declared}` : '';
}

/** The bucket to begin with. */
export const firstToCheck = (buckets: readonly CheckBucket[]): CheckBucket | undefined =>
  buckets.find(({ tone }) => tone === 'unread') ??
  buckets.find(({ tone }) => tone === 'diff') ??
  buckets.find(({ key, count }) => count > 0 && key !== BLANK) ??
  buckets[0];

/** Whether a bead changes when it is given this cell. Emptying an unread bead is a judgement, so it counts. */
export const isChangedBy = (bead: CheckBead, target: Bead | null): boolean =>
  bead.unread || (target ? bead.key !== target.name || bead.hex !== target.hex : bead.hex !== null);

/** Puts one cell into the places of several beads. */
export function replaceBeads(pattern: PixelData, beads: readonly CheckBead[], target: Bead | null): void {
  for (const { id, x, y, unread } of beads) {
    pattern.pixelColors[y][x] = target;
    markCell(pattern, x, y);
    if (unread && !target) pattern.reviewedBlank?.add(id);
  }
  recount(pattern);
}

/** Counts the colours anew; known ones keep their entry and their place in the order. */
function recount(pattern: PixelData): void {
  const before = new Map(pattern.colorMap);
  const counted: ColorMap = new Map();
  for (const cell of pattern.pixelColors.flat()) if (cell) countBead(counted, before.get(cell.hex) ?? cell);
  pattern.colorMap.clear();
  for (const [hex, entry] of counted) pattern.colorMap.set(hex, entry);
}

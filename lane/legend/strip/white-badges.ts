import { boxSize, type PixelBox, unite } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import { fromLeft } from './pieces.ts';
import { type Run, runLength, runsAbove, type StripImage } from './strip-image.ts';

const DARK = 150;

/** Completes a list's badges by those as white as the page, which show by their print alone, in reading order. */
export function withWhiteBadges(image: StripImage, found: readonly PixelBox[]): PixelBox[] {
  if (!found.length) return [];
  const rows = rowsOf(withoutHalves(found));
  const all = [...rows, ...whiteRows(image, rows)].sort((a, b) => a.from - b.from);
  return all.flatMap((row) => {
    const white = printIn(image, row)
      .filter(({ x0, x1 }) => !row.badges.some((badge) => x0 <= badge.x1 && x1 >= badge.x0))
      .map((print) => ({ ...print, y0: row.from, y1: row.to }));
    return fromLeft([...row.badges, ...white]);
  });
}

/** Where badges are equally wide, a narrower one is half of a pale one. */
function withoutHalves(badges: readonly PixelBox[]): PixelBox[] {
  const width = (badge: PixelBox) => boxSize(badge).w;
  const usual = upperMedian(badges.map(width));
  const whole = badges.filter((badge) => width(badge) >= 0.9 * usual);
  return whole.length >= 0.7 * badges.length ? whole : [...badges];
}

interface BadgeRow extends Run {
  badges: PixelBox[];
}

function rowsOf(badges: readonly PixelBox[]): BadgeRow[] {
  const height = upperMedian(badges.map((badge) => boxSize(badge).h));
  const rows: PixelBox[][] = [];
  for (const badge of badges.toSorted((a, b) => a.y0 - b.y0)) {
    const row = rows.at(-1);
    if (row && badge.y0 - row[0].y0 < 0.5 * height) row.push(badge);
    else rows.push([badge]);
  }
  return rows.map((row) => {
    const { y0, y1 } = unite(row);
    return { from: y0, to: y1, badges: row };
  });
}

/** Rows in which all badges are white, as the last one often is: lines of print between and below the others. */
function whiteRows({ brightness, w, h }: StripImage, rows: readonly BadgeRow[]): BadgeRow[] {
  const height = upperMedian(rows.map(runLength));
  const isKnown = (y: number) => rows.some(({ from, to }) => y >= from && y <= to);
  const ink = Uint8Array.from({ length: h }, (_, y) =>
    Number(!isKnown(y) && brightness.subarray(y * w, (y + 1) * w).some((level) => level < DARK)),
  );
  return runsAbove(ink, 0)
    .filter((run) => runLength(run) >= 0.2 * height && runLength(run) <= height)
    .map(({ from, to }) => {
      const top = Math.max(0, Math.round((from + to - height) / 2));
      return { from: top, to: Math.min(h - 1, top + height - 1), badges: [] };
    });
}

/** Stretches of dark print as wide as a badge's, with the room that a badge has beside them. */
function printIn({ brightness, w }: StripImage, row: BadgeRow): Pick<PixelBox, 'x0' | 'x1'>[] {
  const height = runLength(row);
  const rim = Math.round(0.15 * height);
  const ink = Uint8Array.from({ length: w }, (_, x) => {
    for (let y = row.from + rim; y <= row.to - rim; y++) if (brightness[y * w + x] < DARK) return 1;
    return 0;
  });
  const words: Run[] = [];
  for (const run of runsAbove(ink, 0)) {
    const last = words.at(-1);
    if (last && run.from - last.to <= 0.6 * height) last.to = run.to;
    else words.push({ ...run });
  }
  const room = Math.round(0.3 * height);
  return words
    .filter((word) => runLength(word) >= height)
    .map(({ from, to }) => ({ x0: Math.max(0, from - room), x1: Math.min(w - 1, to + room) }));
}

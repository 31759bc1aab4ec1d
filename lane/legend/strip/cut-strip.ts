import type { EngineContext } from '../../core/context.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { findBadges } from './badges.ts';
import { findBars } from './bars.ts';
import { cutBadge } from './cut-badge.ts';
import { cutBar } from './cut-bar.ts';
import type { StripItem } from './item.ts';
import { moved } from './pieces.ts';
import { rowShares, type StripImage, stripImage } from './strip-image.ts';
import { withWhiteBadges } from './white-badges.ts';

/** Fewer colours are no list. */
export const FEWEST = 3;
/** A picture with more colour beside its badges than on them shows a chart as well. */
const ON_BADGES = 0.8;

/** The colours of a strip with their print cut out, in pixels of the picture. Only beside a grid there are bars. */
export function cutStrip(
  ctx: EngineContext,
  image: PixelImage,
  y0: number,
  y1: number,
  hasGrid: boolean,
): { items: StripItem[]; areBars: boolean } {
  const strip = stripImage(image, y0, y1);
  const shares = rowShares(strip);
  const bars = hasGrid
    ? chooseRows(
        ctx,
        findBars(ctx, strip, shares).map((row, i) => row.flatMap((box) => cutBar(ctx, strip, box, i) ?? [])),
      )
    : [];
  const coloured = bars.length ? [] : findBadges(strip, shares);
  if (!hasGrid && !holdColour(strip, shares, coloured)) return { items: [], areBars: false };
  const badges = hasGrid ? coloured : withWhiteBadges(strip, coloured);
  const items = bars.length ? bars : badges.flatMap((box) => cutBadge(strip, box) ?? []);
  return { areBars: bars.length > 0, items: items.map((item) => inPicture(item, y0)) };
}

function holdColour({ w }: StripImage, shares: Float64Array, badges: readonly PixelBox[]): boolean {
  const onBadges = badges.map(boxSize).reduce((sum, { w, h }) => sum + w * h, 0);
  return onBadges >= ON_BADGES * w * shares.reduce((sum, share) => sum + share, 0);
}

const inPicture = ({ box, print, parts, ...rest }: StripItem, y0: number): StripItem => ({
  ...rest,
  box: moved(box, 0, y0),
  print: print.map((stretch) => moved(stretch, 0, y0)),
  parts: parts && { ...parts, glyph: moved(parts.glyph, 0, y0) },
});

/** All rows together, unless they have more colours than keys have; then the row with most. */
export function chooseRows<Item>({ setting }: EngineContext, rows: readonly Item[][]): Item[] {
  const pool = rows.filter((row) => row.length >= FEWEST).flat();
  const isKey = pool.length <= setting('LEG_BARPOOL_MAX');
  if (setting('LEG_BARPOOL')) return isKey ? pool : [];
  if (setting('LEG_BARSPLIT') && isKey) return pool;
  const best = rows.reduce<Item[]>((most, row) => (row.length > most.length ? row : most), []);
  return best.length >= FEWEST ? best : [];
}

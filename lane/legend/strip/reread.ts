/*
 * Gives small, unsure codes a second chance at the resolution of the uploaded file. Bars are
 * chosen first, so that the file is decoded only when one needs it; their prints are then cut out
 * and read in one batch. Clearly surer readings are written into the caller's bars. When nothing
 * qualifies or decoding fails, the bars stay as they were and the answer is 0.
 */
import { normalCodeOf } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { update } from '../../core/update.ts';
import { glyphCell } from '../../glyph/glyph-cell.ts';
import { inkComponents } from '../../glyph/ink.ts';
import { minorityInk } from '../../glyph/minority-ink.ts';
import { decodeFile } from '../../image/decode.ts';
import { boxSize, type PixelBox, unite } from '../../image/pixel-box.ts';
import { toPlanes } from '../../image/planes.ts';
import type { CellPatch, PixelImage, RgbImage } from '../../image/types.ts';
import { isAtLeast, levelsIn } from './pieces.ts';
import { letterSure, scoresAt } from './read-items.ts';
import type { StripBar } from './read-strip.ts';
import { stripImage } from './strip-image.ts';

/**
 * Reads the codes of small bars again in the picture's full size, and keeps what is clearly surer. Answers how many bars
 * read better.
 */
export async function nativeRereadBars(
  ctx: EngineContext,
  sess: ModelSession,
  { file, w, h, scale }: Omit<RgbImage, 'rgb'> & { file: Uint8Array },
  bars: readonly StripBar[],
): Promise<number> {
  const { setting } = ctx;
  const small = bars.filter((bar) => {
    const { w, h } = boxSize(bar.place);
    return Math.max(w, h) < setting('LEG_SN_GLYPH') && letterSure(bar) < setting('LEG_SN_OLDC');
  });
  // `w` and `h` are those of the reduced picture; divided by `scale` they give the file's size
  // before it is decoded: 60 / 0.5 = 120.
  if (!small.length || Math.round(Math.max(w, h) / scale) > setting('LEG_SNATIVE_MAXEDGE')) return 0;
  let image: PixelImage;
  try {
    image = decodeFile(ctx, file);
  } catch {
    return 0;
  }
  // Bars without a cell drop out here, so the model's row `i` belongs to `cut[i]`, not to
  // `small[i]`.
  const cut = small.flatMap((bar) => {
    const cell = cutCode(image, bar.place, scale);
    return cell ? [{ bar, cell }] : [];
  });
  if (!cut.length) return 0;
  const scores = await sess.run({
    img: toPlanes(
      cut.map(({ cell }) => cell),
      CELL,
    ),
  });
  let better = 0;
  for (const [i, { bar }] of cut.entries()) {
    const read = scoresAt(scores, i);
    // Written as a negation so that a not-a-number certainty also keeps the old reading.
    if (!(letterSure(read) > letterSure(bar) + setting('LEG_SN_MARGIN'))) continue;
    update(bar, { ...read, printed: normalCodeOf(read, 0) });
    better++;
  }
  return better;
}

/** The code's print in the full picture; null where none stands at its place. */
function cutCode(image: PixelImage, place: PixelBox, scale: number): CellPatch | null {
  const [left, top] = [place.x0 / scale, place.y0 / scale];
  const printed = boxSize(place);
  const [width, height] = [printed.w / scale, printed.h / scale];
  // A place of 19 by 12 at scale 0.5 becomes 38 by 24, with margins of 22.8 and 12.
  const marginX = Math.max(6, 0.6 * width);
  const marginY = Math.max(4, 0.5 * height);
  const crop = {
    x0: Math.max(0, Math.floor(left - marginX)),
    x1: Math.min(image.w - 1, Math.ceil(left + width + marginX)),
    y0: Math.max(0, Math.floor(top - marginY)),
    y1: Math.min(image.h - 1, Math.ceil(top + height + marginY)),
  };
  const size = boxSize(crop);
  if (size.w < 8 || size.h < 8) return null;
  const rows = stripImage(image, crop.y0, crop.y1);
  // `rows` starts at the crop's top but keeps the picture's full width, so only the y range is
  // counted from 0.
  const mask = minorityInk(levelsIn(rows, { ...crop, y0: 0, y1: size.h - 1 }), size.w);
  // At the picture's edge the crop has less margin.
  const [x, y] = [left - crop.x0, top - crop.y0];
  // Drops neighbouring print: a piece must touch the place widened by half its size on each side.
  const own = inkComponents(mask.ink, mask.w, mask.h)
    .filter(isAtLeast(1, 3, 3))
    .filter(
      (piece) =>
        piece.x1 >= x - width / 2 &&
        piece.x0 <= x + 1.5 * width &&
        piece.y1 >= y - height / 2 &&
        piece.y0 <= y + 1.5 * height,
    );
  if (!own.length) return null;
  const print = unite(own);
  const { w, h } = boxSize(print);
  // At scale 0.5 the print may be up to 110 wide and 72 high.
  return w < 4 || w > 45 / scale + 20 || h > 26 / scale + 20 ? null : glyphCell(mask, print);
}

/*
 * Looks for legend blocks that were missed in sparse rows, using the column spacing of the fullest
 * row. Each sparse row is aligned to those columns, places outside the picture or already occupied
 * are dropped, and the pixels of the rest decide whether a coloured block, a pale badge, plain
 * print or nothing is returned. The candidates passed in stay as they are; only the additions come
 * back.
 */
import type { EngineContext } from '../../core/context.ts';
import { boxSize } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import { meanColour } from './block-colour.ts';
import { colourSlot, type Gap, isColoured, lookInto, spacing, textSlot } from './slots.ts';
import { type Candidate, groupRows, type Row, type ScanView } from './state.ts';

/** A row of which only one or two blocks were found has the others where a fuller row has its own. */
export function fillFromOtherRows(
  ctx: EngineContext,
  view: ScanView,
  solid: readonly Candidate[],
  candidates: readonly Candidate[],
): Candidate[] {
  const height = upperMedian(solid.map((box) => boxSize(box).h));
  const apart = Math.max(0.55 * (height || 20), 8);
  const rows = groupRows(view.framed ? solid : candidates, apart);
  // Starting from 2 means a row needs at least three blocks to serve as the model; of equally full
  // rows the first is used.
  const fullest = rows.reduce<Row | null>(
    (best, row) => (row.items.length > (best?.items.length ?? 2) ? row : best),
    null,
  );
  if (!fullest) return [];
  const { gap, width } = spacing(fullest.items);
  const columns = { places: fullest.items.map(({ x0 }) => x0), period: gap + width, width };
  // Checks against all candidates, even when the rows were built from the solid ones alone, so a
  // place that any of them overlaps isn't filled twice.
  const isTaken = (slot: Gap) =>
    candidates.some(
      (other) =>
        Math.abs((other.y0 + other.y1) / 2 - slot.centre) < apart &&
        other.x0 <= slot.left + width + 2 &&
        other.x1 >= slot.left - 2,
    );
  return rows
    .filter(({ items }) => items.length < 3)
    .flatMap(({ centre, items }) =>
      placesInRow(columns, items).map((left) => ({ left, centre, width, height: height || width })),
    )
    .filter((slot) => slot.left >= 0 && slot.left + width <= view.image.w && !isTaken(slot))
    .flatMap((slot) => slotAt(ctx, view, slot) ?? []);
}

interface Columns {
  /** Where the fullest row's blocks begin. */
  places: readonly number[];
  period: number;
  width: number;
}

/** The fullest row's columns, moved so that all blocks of a sparse row stand in one; none when they don't fit. */
function placesInRow({ places, period, width }: Columns, row: readonly Candidate[]): number[] {
  const first = places[0];
  // The second modulo is needed because `%` keeps the sign: with a period of 50, a block at 130
  // and a place at 150 give -20, which becomes 30.
  const offsets = places.map((place) => (((row[0].x0 - place) % period) + period) % period);
  const hits = (offset: number) =>
    row.filter(({ x0 }) => {
      const off = x0 - offset - first;
      return Math.abs(off - Math.round(off / period) * period) <= 0.3 * width;
    }).length;
  const offset = offsets.reduce((best, other) => (hits(other) > hits(best) ? other : best));
  // One block off the columns is enough to give up the whole row.
  if (hits(offset) < row.length) return [];
  const found: number[] = [];
  // Runs one period past the model row on both sides: places 100, 150 and 200 with offset 30 give
  // 80, 130, 180, 230 and 280.
  const last = places[places.length - 1] + offset + period;
  for (let left = first + offset - period; left <= last; left += period) found.push(left);
  return found;
}

function slotAt(ctx: EngineContext, view: ScanView, gap: Gap): Candidate | null {
  const pixels = lookInto(view, gap);
  if (!isColoured(ctx, pixels)) return textSlot(gap, pixels);
  const slot = colourSlot(view, gap, pixels);
  // More bright pixels than coloured ones suggest that the slot's own colour and code end are
  // unreliable, so both are measured again.
  return pixels.bright > pixels.coloured.length ? paleBadge(view, gap, slot) : slot;
}

/** A badge whose one half is as bright as the paper: only the other one, with the code, has a colour. */
function paleBadge({ image, top, bottom }: ScanView, gap: Gap, slot: Candidate): Candidate {
  const { rgb, w } = image;
  const { centre, width, height } = gap;
  const left = Math.round(Math.max(0, gap.left));
  const sumAt = (x: number, y: number) => {
    const at = 3 * (y * w + x);
    return rgb[at] + rgb[at + 1] + rgb[at + 2];
  };
  const rows = (share: number) => {
    const from = Math.max(top, Math.round(centre - share * height));
    const to = Math.min(bottom - 1, Math.round(centre + share * height));
    return Array.from({ length: Math.max(0, to - from + 1) }, (_, i) => from + i);
  };
  const body: number[] = [];
  // Takes the bright pixels of the left part, leaving out its edge and the dark print; with 30 or
  // fewer the slot's mean stands in.
  for (const y of rows(0.35)) {
    const to = Math.min(w - 1, Math.round(left + 0.45 * width));
    for (let x = Math.round(left + 0.06 * width); x <= to; x++) if (sumAt(x, y) >= 600) body.push(y * w + x);
  }
  const colour = body.length > 30 ? meanColour(image, body) : slot.mean;

  const printRows = rows(0.3);
  // A column is free only if no row in it is dark, so the widest run of such columns marks the
  // space between code and quantity.
  const isFree = (x: number) => x < w && printRows.every((y) => sumAt(x, y) >= 500);
  let widest = { from: 0, length: 0 };
  let length = 0;
  for (let x = left + Math.max(4, Math.round(0.3 * width)); x <= left + Math.round(0.75 * width); x++) {
    length = isFree(x) ? length + 1 : 0;
    if (length > widest.length) widest = { from: x - length + 1, length };
  }
  // With left 100 and width 40 the search covers 112 to 130; a free run from 118 gives a code
  // width of 18 and a `codeEnd` of 117. Runs under 3 columns may be gaps between characters, so
  // half the width is used.
  const codeWidth = widest.length >= 3 ? Math.max(12, widest.from - left) : Math.round(0.5 * width);
  return { ...slot, mean: colour, colour, codeEnd: Math.round(gap.left) + codeWidth - 1 };
}

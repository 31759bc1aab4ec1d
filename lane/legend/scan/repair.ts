/*
 * Corrects candidate boxes by comparing them with the others in their row. Remnants are widened
 * first, so that the rows and the typical width come from mended boxes; then merged blocks are
 * cut, and last, misfits are dropped. Rows are looked up by object identity, which works for
 * blocks that stay whole but not for pieces, as those are new objects. The work is done on copies
 * of the candidates, because widening changes them in place.
 */
import type { Rgb } from '../../colour/lab.ts';
import { update } from '../../core/update.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import { type Candidate, centreX, groupRows, type Row, type ScanView } from './state.ts';

const ROW = 24;
const WHITE: Rgb = [255, 255, 255];

const width = (box: PixelBox) => boxSize(box).w;
const height = (box: PixelBox) => boxSize(box).h;
const sumOf = ({ rgb }: PixelImage, pixel: number) =>
  rgb[3 * pixel] + rgb[3 * pixel + 1] + rgb[3 * pixel + 2];

/**
 * Mends what the masks got wrong: a white block of which only the print was seen gets its neighbours' size, blocks that
 * touch are cut apart, and what is no block of any row goes.
 */
export function repairCandidates(view: ScanView, found: readonly Candidate[]): Candidate[] {
  const candidates = found.map((candidate) => ({ ...candidate }));
  widenRemnants(view, candidates);
  const rows = groupRows(candidates, ROW);
  const typical = upperMedian(candidates.filter(({ slot }) => !slot).map(width));
  const rowOf = (candidate: Candidate) => rows.find(({ items }) => items.includes(candidate));
  const parts = candidates.flatMap((candidate) =>
    splitMerged(view.image, candidate, rowOf(candidate), typical),
  );
  // Pieces skip the check, as they are in no row and splitMerged has already sized them.
  return parts.filter((part) => part.isPiece || belongs(part, rowOf(part), rows, typical));
}

/** A white block leaves only its dark print in the masks; its box is drawn anew around that. */
function widenRemnants(view: ScanView, candidates: readonly Candidate[]): void {
  // In a framed view a small box without a slot joins no row here, so it is neither widened nor
  // able to distort the usual size.
  const isSmall = (box: Candidate) => view.framed && !box.slot && Math.min(width(box), height(box)) < 20;
  const inRows = candidates.filter((item) => item.slot !== 'colour' && !isSmall(item));
  for (const { items } of groupRows(inRows, ROW)) {
    const blocks = items.filter(({ slot }) => !slot);
    if (items.length < 3 || blocks.length < 2) continue;
    const size = { w: upperMedian(blocks.map(width)), h: upperMedian(blocks.map(height)) };
    for (const item of items) {
      // With a usual size of 40 by 30, a box at least 30 wide and 22.5 high is left alone; falling
      // short on one side is enough to go on.
      if (width(item) >= 0.75 * size.w && height(item) >= 0.75 * size.h) continue;
      if (!item.slot && !isPrint(view.image, item)) continue;
      const box = boxAround(view, item, size, items);
      // Neighbours and picture edges may have squeezed the new box; one smaller than the item on
      // either side would lose part of it.
      if (width(box) < width(item) || height(box) < height(item)) continue;
      update(item, { ...box, isRemnant: true });
      // The old pixels were print, not the block's colour, so the mean becomes white. The empty
      // pixel list also makes splitMerged leave the box whole.
      if (!item.slot) update(item, { pixels: new Int32Array(), count: 0, mean: WHITE });
    }
  }
}

/**
 * An item without pixels is no print; of 20 pixels, 18 must be dark.
 */
const isPrint = (image: PixelImage, { pixels }: Candidate): boolean =>
  pixels.length > 0 && pixels.filter((pixel) => sumOf(image, pixel) < 300).length >= 0.9 * pixels.length;

/** A box of the row's usual size around an item's centre, short of its neighbours. */
function boxAround(
  { image, top, bottom }: ScanView,
  item: Candidate,
  size: { w: number; h: number },
  row: readonly Candidate[],
): PixelBox {
  const x = centreX(item);
  const y = (item.y0 + item.y1) / 2;
  // `bottom` is exclusive, hence the 1 taken off.
  const box = {
    x0: Math.max(0, Math.round(x - size.w / 2)),
    x1: Math.min(image.w - 1, Math.round(x + size.w / 2)),
    y0: Math.max(top, Math.round(y - size.h / 2)),
    y1: Math.min(bottom - 1, Math.round(y + size.h / 2)),
  };
  for (const other of row) {
    // Comparing columns is enough, since the items share a row. The side that faces the neighbour
    // is pulled back to leave one column free.
    if (other === item || box.x0 >= other.x1 || box.x1 <= other.x0) continue;
    if (x < centreX(other)) box.x1 = Math.min(box.x1, other.x0 - 2);
    else box.x0 = Math.max(box.x0, other.x1 + 2);
  }
  return box;
}

/** Cuts a block that is as wide as two or three where it is thinnest. */
function splitMerged(
  { w }: PixelImage,
  block: Candidate,
  row: Row | undefined,
  typical: number,
): Candidate[] {
  // The block itself is left out, so that its excess width can't raise the measure that it is held
  // against.
  const others = row?.items.filter((item) => item !== block && !item.slot) ?? [];
  const usual = others.length ? upperMedian(others.map(width)) : typical;
  const whole = width(block);
  if (block.slot || !block.pixels.length || usual <= 0 || whole < 1.8 * usual) return [block];

  // Counts the block's pixels in each column; pixels are indexes into the whole picture, so the
  // remainder by its width gives the column.
  const profile = new Uint32Array(whole);
  for (const pixel of block.pixels) profile[(pixel % w) - block.x0]++;
  // A block 120 wide among blocks of 40 gets three parts: cuts are expected at 40 and 80 and
  // searched for 12 columns to either side.
  const count = Math.min(3, Math.max(2, Math.round(whole / usual)));
  const reach = Math.max(4, Math.round((0.3 * whole) / count));
  const edges = [0];
  for (let i = 1; i < count; i++) {
    const expected = Math.round((i * whole) / count);
    const first = Math.max(1, expected - reach);
    const last = Math.min(whole - 2, expected + reach);
    let cut = first <= last ? first : expected;
    // Of equally thin columns the leftmost wins.
    for (let x = first; x <= last; x++) if (profile[x] < profile[cut]) cut = x;
    edges.push(cut);
  }
  edges.push(whole);
  const pieces = edges.slice(1).map((edge, i) => ({ from: edges[i], to: edge }));
  // One sliver calls off the whole cut: with a usual width of 40, a piece under 14 means that the
  // block wasn't several.
  if (pieces.some(({ from, to }) => to - from < 0.35 * usual)) return [block];
  return pieces.flatMap(({ from, to }): Candidate[] => {
    const x0 = block.x0 + from;
    const x1 = block.x0 + to - 1;
    const pixels = block.pixels.filter((pixel) => pixel % w >= x0 && pixel % w <= x1);
    // Pieces with too few pixels or columns are dropped, so fewer may come back than were cut,
    // even none.
    if (pixels.length < 16 || to - from < 12) return [];
    // The neighbours were those of the whole block and would be wrong for a piece.
    const { neighbours, ...rest } = block;
    return [{ ...rest, x0, x1, pixels, count: pixels.length, isPiece: true }];
  });
}

/** Legend blocks stand in rows of their like; what is much narrower, or alone and far away, is something else. */
function belongs(candidate: Candidate, row: Row | undefined, rows: readonly Row[], typical: number): boolean {
  // The larger measure counts, so a row made up of narrow marks can't vouch for its own members.
  const usual = Math.max(upperMedian(row?.items.map(width) ?? []), typical);
  // With a usual width of 40, less than 20 goes, unless `codeEnd` is set.
  if (usual > 0 && width(candidate) < 0.5 * usual && candidate.codeEnd === undefined) return false;
  // Slots and blocks that share a row stay; the distance test below is for a block alone in its
  // row.
  if (candidate.slot || row?.items.length !== 1) return true;
  const dense = rows.filter(({ items }) => items.length >= 3);
  const centre = (candidate.y0 + candidate.y1) / 2;
  // A lone block 30 high stays if its centre is less than 60 rows from that of a row with three or
  // more items; without such rows there is nothing to judge by, and it stays too.
  return !dense.length || dense.some((other) => Math.abs(other.centre - centre) < 2 * height(candidate));
}

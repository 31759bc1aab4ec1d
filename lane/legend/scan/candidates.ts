/*
 * Turns the scanned rows of an image into candidate blocks for the legend. Two masks, one of
 * coloured and one of pale pixels, are traced into components, and a shape gate built from the
 * grid's pitch sifts them. The blocks found then guide the filling of empty slots. Sorting and
 * linking neighbours come last, since they must take in the filled slots too. Masks count pixels
 * from the first scanned row, whereas candidates hold positions in the whole image.
 */
import type { EngineContext } from '../../core/context.ts';
import { erode, inkComponents } from '../../glyph/ink.ts';
import { boxSize, overlaps, type PixelBox } from '../../image/pixel-box.ts';
import { meanColour } from './block-colour.ts';
import { fillFromOtherRows } from './cross-slots.ts';
import { fillSlots } from './slots.ts';
import { byLeft, type Candidate, centreX, groupRows, type ScanView } from './state.ts';

/** Everything darker than paper, by the sum of its channels. */
const COLOURED = 720;
/** Pale greys up to here are blocks only when nothing darker is around them. */
const PALE = 752;

/** The scanned rows broke into so many pieces that they can't be a legend. */
export const TOO_MANY = 'explode-boxes';

/** Coloured areas with the shape of legend blocks, and the slots in their rows that must hold one too. */
export function findCandidates(ctx: EngineContext, view: ScanView): Candidate[] | typeof TOO_MANY {
  const { coloured, light } = masks(ctx, view);
  let boxes = components(view, coloured);
  // The limit is for framed rows; elsewhere the many pieces may be the grid's own beads, which are
  // sifted out below.
  if (view.framed && boxes.length > ctx.setting('LEG_SL_MAXBOX')) return TOO_MANY;
  const hasShape = shapeGate(ctx, view);
  const { w } = view.image;
  const rows = view.bottom - view.top;
  // Eroding twice removes thin pale lines, which could otherwise tie separate blocks together.
  for (const block of components(view, erode(erode(light, w, rows), w, rows))) {
    if (!hasShape(block)) continue;
    // Print within a pale block was traced as coloured pieces; they go first, so that they don't
    // keep the block out as overlapping.
    boxes = boxes.filter((box) => !contains(block, box, 3));
    if (!boxes.some((box) => overlaps(box, block))) boxes.push(block);
  }
  // At a pitch of 20, a box up to 28 by 28 centred above the grid's bottom is taken for a bead.
  const cell = 1.4 * Math.max(view.loc.pitchX, view.loc.pitchY);
  const isGridCell = (box: PixelBox) =>
    boxSize(box).w <= cell && boxSize(box).h <= cell && (box.y0 + box.y1) / 2 < view.gridBottom;
  const blocks = boxes.filter((box) => hasShape(box) && (view.framed || !isGridCell(box)));
  // Small boxes in framed rows remain candidates but don't guide the slots.
  const solid = view.framed ? blocks.filter((box) => Math.min(boxSize(box).w, boxSize(box).h) >= 20) : blocks;
  const candidates = [...blocks, ...fillSlots(ctx, view, solid)];
  if (ctx.setting('LEG_XSLOT')) candidates.push(...fillFromOtherRows(ctx, view, solid, candidates));
  candidates.sort((a, b) => a.y0 - b.y0 || a.x0 - b.x0);
  meetNeighbours(view, candidates);
  return candidates;
}

function masks(ctx: EngineContext, { image: { rgb, w }, top, bottom }: ScanView) {
  const coloured = new Uint8Array(w * (bottom - top));
  const light = new Uint8Array(coloured.length);
  const chroma = ctx.setting('LEG_MASKC');
  // One index counts within the scanned rows, the other in the whole image's channels.
  for (let pixel = 0, at = top * w * 3; pixel < coloured.length; pixel++, at += 3) {
    const sum = rgb[at] + rgb[at + 1] + rgb[at + 2];
    const brightest = Math.max(rgb[at], rgb[at + 1], rgb[at + 2]);
    const spread = brightest - Math.min(rgb[at], rgb[at + 1], rgb[at + 2]);
    // Coloured pixels are light as well, so a pale block isn't holed by its print. With a chroma
    // setting of 25, (250, 250, 225) is coloured despite its sum of 725; (245, 245, 245) is only
    // light. A setting of 0 turns the chroma test off.
    if (sum < COLOURED || (chroma && spread >= chroma && brightest < 252)) coloured[pixel] = light[pixel] = 1;
    else if (brightest < 251 && spread < 12 && sum < PALE) light[pixel] = 1;
  }
  return { coloured, light };
}

function components({ image, top, bottom }: ScanView, mask: Uint8Array): Candidate[] {
  // Added to each pixel index, since the mean is read from the whole image.
  const first = top * image.w;
  return inkComponents(mask, image.w, bottom - top).map(({ pts, x0, x1, y0, y1 }) => {
    const pixels = pts.map((pixel) => pixel + first);
    const mean = meanColour(image, pixels);
    return { x0, x1, y0: y0 + top, y1: y1 + top, count: pts.length, pixels, mean, colour: null };
  });
}

const contains = (outer: PixelBox, inner: PixelBox, margin: number): boolean =>
  inner.x0 >= outer.x0 - margin &&
  inner.x1 <= outer.x1 + margin &&
  inner.y0 >= outer.y0 - margin &&
  inner.y1 <= outer.y1 + margin;

/** Below the grid, and in rows that were given, blocks may be smaller, wider and flatter than elsewhere. */
function shapeGate(ctx: EngineContext, { image, loc, gridBottom, framed }: ScanView) {
  const smallest = framed ? 12 : Math.max(20, Math.round(1.5 * Math.max(loc.pitchX, loc.pitchY)));
  const widest = ctx.setting('LEGC_OFF') ? 180 : Math.max(180, Math.round(image.w / 3));
  // A setting of 0 means the usual 180.
  const highest = framed ? ctx.setting('LEG_BAND_MAXH') || 180 : 180;
  const zone = gridBottom - ctx.setting('LEG_ZONE_UP') * loc.pitchY;
  return (box: Candidate): boolean => {
    const { w, h } = boxSize(box);
    const relaxed = framed || (box.y0 + box.y1) / 2 >= zone;
    if (Math.min(w, h) < (relaxed && !framed ? 20 : smallest)) return false;
    if (w > (relaxed ? widest : 180) || h > highest) return false;
    // Outside the relaxed zone 100 by 40 still passes and 100 by 39 doesn't. Filling half the box
    // rules out outlines and loose print.
    return (relaxed || Math.abs(w - h) <= 0.6 * Math.max(w, h)) && box.count >= 0.5 * w * h;
  };
}

/** Remembers each block's neighbours in its row: their quantities stand beside its own. */
function meetNeighbours({ loc }: ScanView, candidates: readonly Candidate[]): void {
  // Text slots and narrow boxes are no neighbours and get none here.
  const solid = candidates.filter((box) => box.slot !== 'text' && boxSize(box).w >= 12);
  for (const { items } of groupRows(solid, Math.max(2 * loc.pitchY, 30))) {
    items.sort(byLeft);
    for (const [i, item] of items.entries()) {
      const left = i > 0 ? centreX(items[i - 1]) : null;
      const right = i + 1 < items.length ? centreX(items[i + 1]) : null;
      item.neighbours = { left, right };
    }
  }
}

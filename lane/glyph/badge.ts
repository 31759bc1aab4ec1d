import type { EngineContext } from '../core/context.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';
import { centred, paint, whiteCell } from './glyph-cell.ts';
import {
  countInk,
  erode,
  type InkMask,
  inkBox,
  inkByLevel,
  inkComponents,
  maxLineRun,
  otsuLevel,
  purgeWatermark,
} from './ink.ts';

/** A badge's ink, and how it was told from the ground. */
interface BadgeInk extends InkMask {
  threshold: number;
  lightText: boolean;
}

const MIN_SIDE = 8;
const MIN_INK = 10;

/**
 * The code printed in a filled legend block, as a black-on-white glyph cell, or null when it can't be told. The legend
 * model learnt from cells cut exactly so; don't tidy the steps. The code is the block's first line of print; unless it
 * `isCentred`, it stands in the upper part.
 */
export function badgeCodeCell(
  ctx: EngineContext,
  image: PixelImage,
  block: PixelBox,
  isCentred = false,
): CellPatch | null {
  const { w: blockW, h: blockH } = boxSize(block);
  if (blockW < MIN_SIDE || blockH < MIN_SIDE) return null;
  const renderFix = isCentred || ctx.setting('LEG_RENDER_FIX');

  const body = bodySpan(image, block) ?? [
    0,
    renderFix ? blockH - 1 : Math.max(7, Math.round(0.6 * blockH) - 1),
  ];
  const bodyH = body[1] - body[0] + 1;
  // The code stands above the quantity.
  const codeH = bodyH > 16 ? Math.max(8, Math.round(0.55 * bodyH)) : bodyH;
  const top = block.y0 + body[0];
  const area = { ...block, y0: top, y1: top + (renderFix ? bodyH : codeH) - 1 };
  const mask = inkMask(image, area, codeH);
  purgeWatermark(mask.ink, mask.w, mask.h);
  if (renderFix) {
    clearFrames(mask);
    keepFirstBand(mask);
    if (ctx.setting('LEG_RF_DBG')) logInk(ctx, mask);
  }

  const box = glyphBox(mask);
  return box && !isRuleLine(mask, box) ? render(mask, box) : null;
}

/** The first and last row that are mostly coloured or dark; null when there are fewer than six between them. */
function bodySpan({ rgb, w }: PixelImage, { x0, x1, y0, y1 }: PixelBox): [number, number] | null {
  let first = -1;
  let last = -1;
  for (let y = y0; y <= y1; y++) {
    let filled = 0;
    for (let x = x0, p = (y * w + x0) * 3; x <= x1; x++, p += 3) {
      const brightest = Math.max(rgb[p], rgb[p + 1], rgb[p + 2]);
      if (brightest < 150 || brightest - Math.min(rgb[p], rgb[p + 1], rgb[p + 2]) > 45) filled++;
    }
    if (filled / (x1 - x0 + 1) <= 0.45) continue;
    if (first < 0) first = y - y0;
    last = y - y0;
  }
  return first >= 0 && last - first + 1 >= 6 ? [first, last] : null;
}

/** Ink is whichever side of the threshold is rarer in the first `learnRows` rows: light on dark and dark on light. */
function inkMask({ rgb, w: imageW }: PixelImage, area: PixelBox, learnRows: number): BadgeInk {
  const { w, h } = boxSize(area);
  const grey = new Float64Array(w * h);
  const counts = new Uint32Array(256);
  for (let y = 0, i = 0; y < h; y++) {
    for (let x = 0, p = ((area.y0 + y) * imageW + area.x0) * 3; x < w; x++, i++, p += 3) {
      grey[i] = (rgb[p] + rgb[p + 1] + rgb[p + 2]) / 3;
      if (y < learnRows) counts[Math.floor(grey[i])]++;
    }
  }
  const threshold = otsuLevel(counts);
  const learnt = grey.subarray(0, w * learnRows);
  const bright = learnt.reduce((count, level) => (level > threshold ? count + 1 : count), 0);
  const lightText = bright < learnt.length - bright;
  const ink = inkByLevel(grey, (level) => Number(lightText ? level > threshold + 2 : level < threshold - 2));
  return { ink, w, h, threshold, lightText };
}

function logInk({ host }: EngineContext, mask: BadgeInk): void {
  const { ink, w, h, threshold, lightText } = mask;
  const polarity = lightText ? 'bright' : 'dark';
  host.log(
    `[RFDBG] ${w}×${h} ${polarity} ${threshold}, ink ${countInk(ink)}, rows ${rowInk(mask).join(' ')}`,
  );
}

/** Clears bars along the window's edges and arcs in its corners: what is left of the block's frame. */
function clearFrames({ ink, w, h }: InkMask): void {
  for (const { pts, x0, x1, y0, y1 } of inkComponents(ink, w, h)) {
    const side = x0 === 0 || x1 === w - 1;
    const end = y0 === 0 || y1 === h - 1;
    const sideBar = side && y1 - y0 + 1 >= 0.7 * h && x1 - x0 < 4;
    const endBar = end && x1 - x0 + 1 >= 0.7 * w && y1 - y0 < 4;
    if (sideBar || endBar || (side && end)) for (const pixel of pts) ink[pixel] = 0;
  }
}

function rowInk({ ink, w, h }: InkMask): number[] {
  return Array.from({ length: h }, (_, y) => countInk(ink.subarray(y * w, (y + 1) * w)));
}

/** Clears all ink outside the first text line; a single empty row doesn't end a line. */
function keepFirstBand(mask: InkMask): void {
  const counts = rowInk(mask);
  const inked = counts.map((count, y) => count > 0 || (counts[y - 1] > 0 && counts[y + 1] > 0));
  for (let start = 0; start < mask.h; start++) {
    if (!inked[start]) continue;
    let end = start;
    while (inked[end]) end++;
    if (end - start >= 4) {
      mask.ink.fill(0, 0, Math.max(0, start - 1) * mask.w);
      mask.ink.fill(0, (end + 1) * mask.w);
      return;
    }
    start = end;
  }
}

/** The ink's box, or null when it is no printed code by its size and density. */
function codeBox(mask: InkMask): PixelBox | null {
  const box = inkBox(mask);
  if (!box) return null;
  const { w, h } = boxSize(box);
  const count = countInk(mask.ink);
  if (count < MIN_INK || w < 2 || w > 60 || h < 4 || h > 24) return null;
  return count / (w * h) < 0.13 ? null : box;
}

/** The code's box, after up to two rings of a frame taken for ink have been peeled off. */
function glyphBox(mask: InkMask): PixelBox | null {
  let box = codeBox(mask);
  for (let peeled = 0; box && peeled < 2 && isRing(mask, box); peeled++) {
    mask.ink = erode(mask.ink, mask.w, mask.h);
    box = codeBox(mask);
  }
  return box;
}

function isRing({ ink, w }: InkMask, { x0, x1, y0, y1 }: PixelBox): boolean {
  if (y1 - y0 < 4 || x1 - x0 < 4) return false;
  let rim = 0;
  let inside = 0;
  for (let y = y0; y <= y1; y++) {
    for (let x = x0; x <= x1; x++) {
      if (!ink[y * w + x]) continue;
      const depth = Math.min(x - x0, x1 - x, y - y0, y1 - y);
      if (depth === 0) rim++;
      else if (depth >= 2) inside++;
    }
  }
  const rimSize = 2 * (x1 - x0 + y1 - y0);
  const insideSize = (x1 - x0 - 3) * (y1 - y0 - 3);
  return rim / rimSize > 0.6 && inside / insideSize < 0.12;
}

function isRuleLine({ ink, w }: InkMask, box: PixelBox): boolean {
  const { w: boxW, h: boxH } = boxSize(box);
  if (boxH > 6 || boxW < 14) return false;
  const cut = new Uint8Array(boxW * boxH);
  for (let y = 0; y < boxH; y++) {
    const start = (box.y0 + y) * w + box.x0;
    cut.set(ink.subarray(start, start + boxW), y * boxW);
  }
  return maxLineRun(cut, boxW, boxH) > 0.6;
}

/** Pure black on white, as large as 28 × 24 pixels allow: nearest pixels when enlarged, covered area when reduced. */
function render({ ink, w }: InkMask, box: PixelBox): CellPatch {
  const { x0, y0 } = box;
  const { w: boxW, h: boxH } = boxSize(box);
  const scale = Math.min(24 / boxH, 28 / boxW, 3);
  const { width, height, left, top } = centred(boxW, boxH, scale);

  const nearest = (tx: number, ty: number) => {
    const x = Math.min(boxW - 1, Math.round(tx / scale));
    const y = Math.min(boxH - 1, Math.round(ty / scale));
    return ink[(y0 + y) * w + x0 + x] === 1;
  };
  const covered = (tx: number, ty: number) => {
    let inked = 0;
    let area = 0;
    for (let y = Math.floor(ty / scale); y < Math.min(boxH, Math.ceil((ty + 1) / scale)); y++) {
      for (let x = Math.floor(tx / scale); x < Math.min(boxW, Math.ceil((tx + 1) / scale)); x++) {
        inked += ink[(y0 + y) * w + x0 + x];
        area++;
      }
    }
    return inked >= 0.35 * area && area > 0;
  };
  const isInk = scale >= 1 ? nearest : covered;

  const cell = whiteCell();
  for (let ty = 0; ty < height; ty++) {
    for (let tx = 0; tx < width; tx++) if (isInk(tx, ty)) paint(cell, left + tx, top + ty, 0);
  }
  return cell;
}

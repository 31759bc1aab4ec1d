import { colourDistance, type Rgb } from '../colour/lab.ts';
import { boxSize, inkComponents, type PixelBox } from '../glyph/ink.ts';
import type { PixelImage } from '../image/types.ts';
import { upperMedian } from '../math/numeric.ts';

/** A field of one colour on the paper. */
export interface Block extends PixelBox {
  colour: Rgb;
}

/** From this sum of channels on a pixel is paper. */
const PAPER = 732;
/** Neighbours that differ by more, all channels added up, belong to two colours. */
const EDGE = 30;
const SOLID = 0.6;
const SMALLEST = 9;
const LARGEST = 260;

/** The plain coloured fields of a legend, on white paper and outside the grid. */
export function findBlocks(image: PixelImage, grid: PixelBox): Block[] {
  const { rgb, w, h } = image;
  const plain = new Uint8Array(w * h);
  for (let y = 0; y < h - 1; y++) {
    const beside = y >= grid.y0 && y <= grid.y1;
    for (let x = 0; x < w - 1; x++) {
      if (beside && x >= grid.x0 && x <= grid.x1) {
        x = grid.x1;
        continue;
      }
      const at = (y * w + x) * 3;
      if (rgb[at] + rgb[at + 1] + rgb[at + 2] >= PAPER) continue;
      const across =
        Math.abs(rgb[at] - rgb[at + 3]) +
        Math.abs(rgb[at + 1] - rgb[at + 4]) +
        Math.abs(rgb[at + 2] - rgb[at + 5]);
      if (across > EDGE) continue;
      const below = at + 3 * w;
      const down =
        Math.abs(rgb[at] - rgb[below]) +
        Math.abs(rgb[at + 1] - rgb[below + 1]) +
        Math.abs(rgb[at + 2] - rgb[below + 2]);
      if (down <= EDGE) plain[y * w + x] = 1;
    }
  }
  const fields = inkComponents(plain, w, h).flatMap(({ pts, ...box }) => {
    const size = boxSize(box);
    if (Math.min(size.w, size.h) < SMALLEST || size.h > LARGEST || size.w > w / 2) return [];
    const area = size.w * size.h;
    const share = pts.length / area;
    if (share < 0.3) return [];
    const channel = (offset: number) => upperMedian(pts.map((pixel) => rgb[pixel * 3 + offset]));
    return [{ block: { ...box, colour: [channel(0), channel(1), channel(2)] as const }, area, share }];
  });
  // A bold letter is a small field of its own, but not as solid as blocks are.
  const usual = upperMedian(fields.filter(({ share }) => share >= SOLID).map(({ area }) => area));
  const blocks = fields.filter(({ area }) => area >= 0.35 * usual).map(({ block }) => grown(image, block));
  return joinParts(blocks);
}

/** Large print may cut a block's field in two: it goes on as far as its colour does above or below the print. */
function grown({ rgb, w }: PixelImage, block: Block): Block {
  const { y0, y1, colour } = block;
  const isSame = (x: number, y: number) => {
    const at = (y * w + x) * 3;
    return colourDistance([rgb[at], rgb[at + 1], rgb[at + 2]], colour) < 20;
  };
  const goesOn = (x: number) => x >= 0 && x < w && (isSame(x, y0 + 1) || isSame(x, y1 - 1));
  let { x0, x1 } = block;
  while (goesOn(x0 - 1)) x0--;
  while (goesOn(x1 + 1)) x1++;
  return { ...block, x0, x1 };
}

function joinParts(fields: readonly Block[]): Block[] {
  const blocks: Block[] = [];
  for (const field of [...fields].sort((a, b) => a.x0 - b.x0)) {
    const other = blocks.find(
      (block) =>
        Math.abs(block.y0 - field.y0) + Math.abs(block.y1 - field.y1) <= 6 &&
        field.x0 <= block.x1 + 2 &&
        colourDistance(field.colour, block.colour) < 14,
    );
    if (!other) blocks.push({ ...field });
    else {
      other.x1 = Math.max(other.x1, field.x1);
      other.y0 = Math.min(other.y0, field.y0);
      other.y1 = Math.max(other.y1, field.y1);
    }
  }
  return blocks;
}

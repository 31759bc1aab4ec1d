import { boxSize } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { centreY, groupRows } from '../scan/state.ts';
import { findBlocks } from './blocks.ts';
import { type AppBlock, type AppPage, isBig, rowTolerance } from './page.ts';
import { levelsIn } from './window.ts';

/** Gives thin blocks the part above them back that is too faint to have been found with them. */
export const withFaintTops = (page: AppPage, blocks: readonly AppBlock[]): readonly AppBlock[] =>
  blocks.map((block) => {
    const { h } = boxSize(block);
    if (h > 12) return block;
    const highest = Math.max(page.top, block.y0 - Math.max(3 * h, 20));
    const hasPrint = (y: number) =>
      levelsIn(page, { ...block, y0: y, y1: y }).reduce((count, level) => count + Number(level < 205), 0) >=
      2;
    let y0 = block.y0;
    for (let y = block.y0 - 1; y >= highest && y0 - y <= 3; y--) if (hasPrint(y)) y0 = y;
    return block.y0 - y0 >= 3 ? { ...block, y0 } : block;
  });

/** Adds the big blocks that are only tinted, where they stand in a row with others. */
export function withTintedBlocks(page: AppPage, blocks: readonly AppBlock[]): readonly AppBlock[] {
  if (!blocks.some((block) => isBig(page, block))) return blocks;
  const rows = groupRows(blocks, rowTolerance).map(({ centre, items }) => ({
    centre,
    height: Math.max(...items.map((block) => boxSize(block).h)),
  }));
  const all = [...blocks];
  for (const block of findBlocks(page, true)) {
    if (!isBig(page, block) || !isBelowGrid(page, block)) continue;
    const { h } = boxSize(block);
    const isKnown = all.some(
      (other) =>
        other.x0 <= block.x1 &&
        block.x0 <= other.x1 &&
        Math.abs(centreY(other) - centreY(block)) < 0.8 * Math.max(h, boxSize(other).h),
    );
    const isInRow = rows.some(
      ({ centre, height }) => Math.abs(centre - centreY(block)) < Math.max(0.9 * height, 14),
    );
    if (!isKnown && isInRow) all.push(block);
  }
  return all;
}

export const isBelowGrid = ({ gridBottom, loc }: AppPage, block: AppBlock): boolean =>
  centreY(block) >= gridBottom - loc.pitchY;

/** Lets blocks go on to the right over dark print that had cut them short. */
export const withPrintAtRight = (image: PixelImage, blocks: readonly AppBlock[]): readonly AppBlock[] =>
  blocks.map((block) => {
    const isDark = (x: number) =>
      levelsIn(image, { ...block, x0: x, x1: x }).some((level) => 3 * level < 360);
    let { x1 } = block;
    for (let x = x1 + 1; x < image.w && x - x1 <= 3; x++) if (isDark(x)) x1 = x;
    return { ...block, x1 };
  });

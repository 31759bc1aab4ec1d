import type { EngineContext } from '../../core/context.ts';
import { pixelsIn } from '../../image/box-pixels.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import type { Candidate } from './state.ts';

interface InkShares {
  /** Dark pixels. */
  fill360: number;
  white: number;
  /** All that isn't paper. */
  fill720: number;
}

function junkInk(image: PixelImage, box: PixelBox): InkShares {
  const { rgb } = image;
  const sums = pixelsIn(image, box).map((pixel) => rgb[3 * pixel] + rgb[3 * pixel + 1] + rgb[3 * pixel + 2]);
  if (!sums.length) return { fill360: 0, white: 1, fill720: 0 };
  const share = (matches: (sum: number) => boolean) =>
    Math.round((sums.reduce((count, sum) => count + Number(matches(sum)), 0) / sums.length) * 1e4) / 1e4;
  return {
    fill360: share((sum) => sum < 360),
    white: share((sum) => sum > 740),
    fill720: share((sum) => sum < 720),
  };
}

/** Why a candidate can't be a legend block: a blank strip, or a stray character such as a lone "x". */
function junkKill({ setting }: EngineContext, candidate: Candidate, ink: InkShares): Candidate['junk'] {
  if (candidate.slot) return undefined;
  const isBlank = ink.white >= setting('LEG_JUNK_WHITE') && ink.fill360 <= setting('LEG_JUNK_INK');
  if (isBlank && !candidate.isRemnant) return 'blank';
  const { w, h } = boxSize(candidate);
  const [red, green, blue] = candidate.colour ?? [255, 255, 255];
  const isSmallDark =
    w < setting('LEG_JUNK_SM_W') &&
    h >= setting('LEG_JUNK_SM_H0') &&
    h < setting('LEG_JUNK_SM_H1') &&
    ink.fill360 > setting('LEG_JUNK_SM_F0') &&
    ink.fill360 < setting('LEG_JUNK_SM_F1') &&
    (red + green + blue) / 3 < setting('LEG_JUNK_SM_LUM');
  return isSmallDark ? 'smallDark' : undefined;
}

/** Marks junk, or takes it out: a marked block is read like any other, and its key goes unless another block has it. */
export function siftJunk(
  ctx: EngineContext,
  image: PixelImage,
  candidates: readonly Candidate[],
): Candidate[] {
  const mode = ctx.setting('LEG_JUNK_FILTER');
  if (mode !== 1 && mode !== 2) return [...candidates];
  const marked = candidates.map((candidate) => {
    const junk = junkKill(ctx, candidate, junkInk(image, candidate));
    return junk ? { ...candidate, junk } : candidate;
  });
  return mode === 1 ? marked : marked.filter(({ junk }) => !junk);
}

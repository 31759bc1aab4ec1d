import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { type InkComponent, type InkMask, inkComponents } from '../../glyph/ink.ts';
import { minorityInk } from '../../glyph/minority-ink.ts';
import { lumaIn } from '../../image/luma.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { bodyColour } from './body.ts';
import { clearRim } from './capsule-digits.ts';

/** A chip with what is printed on it. */
export interface PrintedChip {
  box: PixelBox;
  body: Rgb;
  /** In pixels of the chip. */
  mask: InkMask;
  /** The pieces of its print, word by word: the first is the code. */
  words: InkComponent[][];
}

const RIM = 3;
/** Pieces no further apart make a word. */
const SPACE = 3;
/** A code's digits may stand further apart than that. */
const CODE_SPACE = 6;
const THIN = 0.45;

/** Null for a chip too small to carry a code. */
export function readPrint(ctx: EngineContext, image: PixelImage, box: PixelBox): PrintedChip | null {
  const { w, h } = boxSize(box);
  if (w < 12 || h < 10) return null;
  const mask = minorityInk(lumaIn(image, box), w);
  clearRim(mask, RIM);
  const parts = inkComponents(mask.ink, w, h)
    .filter((part) => part.pts.length >= 3 && boxSize(part).h >= 3)
    .sort((a, b) => a.x0 - b.x0);
  return { box, body: bodyColour(image, box), mask, words: joinCode(ctx, wordsOf(parts)) };
}

function wordsOf(parts: readonly InkComponent[]): InkComponent[][] {
  const words: InkComponent[][] = [];
  for (const part of parts) {
    const word = words.at(-1);
    const last = word?.at(-1);
    if (word && last && part.x0 - last.x1 <= SPACE) word.push(part);
    else words.push([part]);
  }
  return words;
}

/** Whether a piece is too thin for its height to be any character but a 1 or a bracket. */
const isThin = (part: PixelBox): boolean => boxSize(part).w < THIN * boxSize(part).h;

/** Gives a code back the digits that were printed a little apart from its letter. */
function joinCode({ setting }: EngineContext, words: InkComponent[][]): InkComponent[][] {
  const fewest = setting('BSTRIP_GMERGE_L1') ? 1 : 2;
  if (!setting('BSTRIP_GMERGE')) return words;
  let [code, next, ...rest] = words;
  while (next && code.length >= fewest && code.length <= 2 && !(code.length === 1 && isThin(code[0]))) {
    const isNumber = next.length <= 2 && next.every((part) => boxSize(part).h >= 5 && !isThin(part));
    if (!isNumber || next[0].x0 - code[code.length - 1].x1 - 1 > CODE_SPACE) break;
    code = [...code, ...next];
    [next, ...rest] = rest;
  }
  return [code, next, ...rest].filter(Boolean);
}

import { bestClass } from '../cells/model.ts';
import { LETTERS } from '../colour/codes.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { PixelBox } from '../glyph/ink.ts';
import type { PixelImage } from '../image/types.ts';
import { lineStrip, STRIP_HEIGHT, STRIP_WIDTH } from './line-strip.ts';

/** What the line model can answer, in its order: "?" is any other character, the first one is no character at all. */
export const CHARACTERS = `_${LETTERS}0123456789()x ?`;

/** How many lines run as one batch: their pictures and answers take memory. */
const BATCH = 64;

export interface ReadLine {
  text: string;
  /** The probability that the line says just this, 0 to 1. */
  sure: number;
  /** The probability that it says another text. */
  chanceOf(text: string): number;
}

/** A line with the little air around it that the model learnt it with. */
export function withMargin({ x0, x1, y0, y1 }: PixelBox): PixelBox {
  const margin = Math.max(1, Math.round(0.15 * (y1 - y0 + 1)));
  return { x0: x0 - 2 * margin, x1: x1 + 2 * margin, y0: y0 - margin, y1: y1 + margin };
}

/** Reads lines of print, one per box. */
export async function readLines(
  model: ModelSession,
  image: PixelImage,
  boxes: readonly PixelBox[],
): Promise<ReadLine[]> {
  const lines: ReadLine[] = [];
  for (let start = 0; start < boxes.length; start += BATCH) {
    const batch = boxes.slice(start, start + BATCH);
    const size = STRIP_WIDTH * STRIP_HEIGHT;
    const data = new Float32Array(batch.length * size);
    for (const [i, box] of batch.entries()) {
      const strip = lineStrip(image, box);
      for (let pixel = 0; pixel < size; pixel++) data[i * size + pixel] = strip[pixel] / 255;
    }
    const { text } = await model.run({ img: { data, dims: [batch.length, 1, STRIP_HEIGHT, STRIP_WIDTH] } });
    const steps = text.dims[1];
    for (const i of batch.keys()) lines.push(spell(text.data, i * steps, steps));
  }
  return lines;
}

/** The likeliest character of every step; one that goes on over several steps is written once. */
function spell(scores: Float32Array, first: number, steps: number): ReadLine {
  const classes = CHARACTERS.length;
  const shares = scores.slice(first * classes, (first + steps) * classes);
  const characters: number[] = [];
  let last = 0;
  for (let at = 0; at < shares.length; at += classes) {
    const best = bestClass(shares, at, classes);
    if (best && best !== last) characters.push(best);
    last = best;
    const top = shares[at + best];
    let sum = 0;
    for (let i = at; i < at + classes; i++) {
      shares[i] = Math.exp(shares[i] - top);
      sum += shares[i];
    }
    for (let i = at; i < at + classes; i++) shares[i] /= sum;
  }
  const text = characters.map((character) => CHARACTERS[character]).join('');
  return {
    text: text.trim(),
    sure: probabilityOf(characters, shares, steps),
    chanceOf: (other) =>
      probabilityOf(
        [...other].map((character) => CHARACTERS.indexOf(character)),
        shares,
        steps,
      ),
  };
}

/**
 * Adds up all the ways in which the steps could spell a text: where one character ends and the next begins is often
 * open, and says nothing against the text.
 */
function probabilityOf(characters: readonly number[], shares: Float32Array, steps: number): number {
  // Between any two characters, before the first and after the last one there may be steps without any.
  const path = [0, ...characters.flatMap((character) => [character, 0])];
  let ways = path.map((_, i) => Number(i === 0));
  for (let step = 0; step < steps; step++) {
    ways = path.map((character, i) => {
      const skips = i > 1 && character > 0 && character !== path[i - 2];
      const before = ways[i] + (i > 0 ? ways[i - 1] : 0) + (skips ? ways[i - 2] : 0);
      return before * shares[step * CHARACTERS.length + character];
    });
  }
  return ways[ways.length - 1] + (ways[ways.length - 2] ?? 0);
}

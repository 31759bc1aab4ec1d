import type { ModelSession } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { mean } from '../../math/numeric.ts';
import { lineStrip, STRIP_HEIGHT, STRIP_WIDTH } from './line-strip.ts';
import { chanceOf, likelyEntries, type ReadLine, sharesOf, spell } from './spell.ts';

/** How many lines run as one batch: their pictures and answers take memory. */
const BATCH = 64;
/** A line read less surely is looked at again. */
const SURE = 0.9;
/** What shows more characters that no legend has is other print, or the grain of a photograph. */
const MOST_STRANGE = 1;
/** Less likely texts say nothing. */
const LIKELY = 0.02;

/** A line with the little air around it that the model learnt it with. */
export function withMargin({ x0, x1, y0, y1 }: PixelBox): PixelBox {
  const margin = Math.max(2, Math.round(0.15 * (y1 - y0 + 1)));
  return { x0: x0 - 2 * margin, x1: x1 + 2 * margin, y0: y0 - margin, y1: y1 + margin };
}

/** Reads lines of print, one per box. */
export async function readLines(
  model: ModelSession,
  image: PixelImage,
  boxes: readonly PixelBox[],
): Promise<ReadLine[]> {
  const looks = await lookAt(model, image, boxes);
  const lines = looks.map(spell);
  const doubtful = [...lines.keys()].filter((i) => isDoubtful(lines[i]) && mayBeEntry(looks[i]));
  const closer = await lookAt(
    model,
    image,
    doubtful.flatMap((i) => [resized(boxes[i], -1), resized(boxes[i], 1)]),
  );
  for (const [at, i] of doubtful.entries()) {
    const voted = vote([looks[i], closer[2 * at], closer[2 * at + 1]]);
    if (voted.text && voted.sure >= LIKELY) lines[i] = voted;
  }
  return lines;
}

const isDoubtful = ({ text, sure }: ReadLine) => sure < SURE && text.split('?').length - 1 <= MOST_STRANGE;

/** Most specks of a photograph's grain are no legend's line at first sight. */
const mayBeEntry = (look: Float32Array) =>
  [...likelyEntries(look)].some(([text, sure]) => text && sure >= LIKELY);

/** The probabilities of each line's characters, step by step. */
async function lookAt(
  model: ModelSession,
  image: PixelImage,
  boxes: readonly PixelBox[],
): Promise<Float32Array[]> {
  const looks: Float32Array[] = [];
  for (let start = 0; start < boxes.length; start += BATCH) {
    const batch = boxes.slice(start, start + BATCH);
    const size = STRIP_WIDTH * STRIP_HEIGHT;
    const data = new Float32Array(batch.length * size);
    for (const [i, box] of batch.entries()) {
      const strip = lineStrip(image, box);
      for (let pixel = 0; pixel < size; pixel++) data[i * size + pixel] = strip[pixel] / 255;
    }
    const { text } = await model.run({ img: { data, dims: [batch.length, 1, STRIP_HEIGHT, STRIP_WIDTH] } });
    const length = text.data.length / batch.length;
    for (const i of batch.keys()) looks.push(sharesOf(text.data.subarray(i * length, (i + 1) * length)));
  }
  return looks;
}

/** A box with more air around its line, or with less. */
function resized({ x0, x1, y0, y1 }: PixelBox, change: 1 | -1): PixelBox {
  const by = change * Math.max(1, Math.round(0.08 * (y1 - y0 + 1)));
  return { x0: x0 - 2 * by, x1: x1 + 2 * by, y0: y0 - by, y1: y1 + by };
}

/** What several looks at a line say together, if it is a legend's line at all. */
function vote(looks: readonly Float32Array[]): ReadLine {
  const votes = new Map<string, number>();
  for (const look of looks) {
    for (const [text, sure] of likelyEntries(look)) {
      votes.set(text, (votes.get(text) ?? 0) + sure / looks.length);
    }
  }
  const [text, sure] = [...votes].reduce((first, next) => (next[1] > first[1] ? next : first));
  return { text, sure, chanceOf: (other, least) => mean(looks.map((look) => chanceOf(other, look, least))) };
}

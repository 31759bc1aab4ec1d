import type { FloatTensor, ModelSession } from '../core/sessions.ts';
import { flood } from '../glyph/ink.ts';
import { cropped } from '../image/cut.ts';
import type { PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';

/** Printed text in a picture or a part of it; all four sides belong to the box. */
export interface TextBox extends PixelBox {
  /** How sure the detector is of it. */
  score?: number;
}

/** A part of a picture, its right and bottom edges outside. */
export type Region = readonly [x0: number, y0: number, x1: number, y1: number];

/** A phone's own detector; boxes count from the region's corner. */
export type NativeDetector = (region: Region, shortSide: number) => Promise<readonly Region[]>;

/** What a detector's input is enlarged to, as a rule. */
export const SHORT_SIDE = 736;
const MEANS = [0.485, 0.456, 0.406];
const SPREADS = [0.229, 0.224, 0.225];
const TEXT = 0.3;
const SURE = 0.5;
const UNCLIP = 1.6;

interface DetectorInput {
  tensor: FloatTensor;
  h: number;
  w: number;
  /** From pixels of the region to those of the input. */
  ratio: number;
}

export const enlargement = (w: number, h: number, shortSide: number): number =>
  Math.max(1, shortSide / Math.min(w, h));

/** The detector takes sides of whole multiples of 32 pixels. */
export const inputSide = (length: number, ratio: number): number =>
  Math.max(32, Math.round((length * ratio) / 32) * 32);

/**
 * A region as the text detector takes it. It is scaled evenly and filled out with white: stretched to the input's sides,
 * its boxes would come back up to a line's height off.
 */
function detectorInput({ rgb, w, h }: PixelImage, T: number): DetectorInput {
  const ratio = enlargement(w, h, T);
  const input = { w: inputSide(w, ratio), h: inputSide(h, ratio) };
  const channelSize = input.w * input.h;
  const [rows, columns] = [Math.min(input.h, Math.ceil(h * ratio)), Math.min(input.w, Math.ceil(w * ratio))];
  const data = new Float32Array(3 * channelSize);
  for (let channel = 0; channel < 3; channel++) {
    const white = (1 - MEANS[channel]) / SPREADS[channel];
    data.fill(white, channel * channelSize, (channel + 1) * channelSize);
  }
  // Millions of pixels: what a row or a column shares is worked out once.
  const places = Array.from({ length: columns }, (_, x) => between(x, ratio, w));
  const firsts = Int32Array.from(places, ([first]) => 3 * first);
  const seconds = Int32Array.from(places, ([, second]) => 3 * second);
  const shares = Float64Array.from(places, ([, , share]) => share);
  const blended = new Float64Array(3 * w);
  for (let y = 0; y < rows; y++) {
    const [y0, y1, dy] = between(y, ratio, h);
    const [above, below] = [y0 * w * 3, y1 * w * 3];
    for (let i = 0; i < blended.length; i++) {
      blended[i] = rgb[above + i] * (1 - dy) + rgb[below + i] * dy;
    }
    for (let channel = 0; channel < 3; channel++) {
      const [scale, offset] = [1 / (255 * SPREADS[channel]), MEANS[channel] / SPREADS[channel]];
      const row = channel * channelSize + y * input.w;
      for (let x = 0; x < columns; x++) {
        const left = blended[firsts[x] + channel];
        const right = blended[seconds[x] + channel];
        data[row + x] = (left + (right - left) * shares[x]) * scale - offset;
      }
    }
  }
  return { tensor: { data, dims: [1, 3, input.h, input.w] }, ...input, ratio };
}

/** The two source pixels under a target pixel's middle, and how far it lies towards the second. */
function between(target: number, ratio: number, size: number): [number, number, number] {
  const place = Math.max(0, Math.min(size - 1, (target + 0.5) / ratio - 0.5));
  const first = Math.floor(place);
  return [first, Math.min(size - 1, first + 1), place - first];
}

/** The boxes around a detector's patches of text, in pixels of the region. */
function textBoxesIn(
  prob: Float32Array,
  { w, h, ratio }: DetectorInput,
  region: Pick<PixelImage, 'w' | 'h'>,
): TextBox[] {
  const seen = new Uint8Array(w * h);
  const boxes: TextBox[] = [];
  for (let seed = 0; seed < w * h; seed++) {
    if (seen[seed] || !(prob[seed] > TEXT)) continue;
    const pixels = flood(w, h, [seed], (pixel) => prob[pixel] > TEXT, true, seen);
    const box = boxAround(pixels, w);
    const [width, height] = [box.x1 - box.x0 + 1, box.y1 - box.y0 + 1];
    const score = pixels.reduce((sum, pixel) => sum + prob[pixel], 0) / pixels.length;
    if (Math.min(width, height) < 3 || score < SURE) continue;
    // The detector marks the middle of a text only.
    const more = Math.max(1, Math.round((width * height * UNCLIP) / (2 * (width + height))));
    const found = {
      x0: Math.max(0, Math.floor((box.x0 - more) / ratio)),
      y0: Math.max(0, Math.floor((box.y0 - more) / ratio)),
      x1: Math.min(region.w - 1, Math.ceil((box.x1 + more) / ratio)),
      y1: Math.min(region.h - 1, Math.ceil((box.y1 + more) / ratio)),
      score,
    };
    if (found.x1 - found.x0 >= 3 && found.y1 - found.y0 >= 3) boxes.push(found);
  }
  return boxes;
}

function boxAround(pixels: readonly number[], w: number): PixelBox {
  const box = { x0: w, x1: 0, y0: Number.POSITIVE_INFINITY, y1: 0 };
  for (const pixel of pixels) {
    const x = pixel % w;
    const y = (pixel - x) / w;
    box.x0 = Math.min(box.x0, x);
    box.x1 = Math.max(box.x1, x);
    box.y0 = Math.min(box.y0, y);
    box.y1 = Math.max(box.y1, y);
  }
  return box;
}

/** Finds printed text in a part of a picture; boxes count from that part's corner. */
export async function detectText(
  model: ModelSession,
  image: Pick<PixelImage, 'rgb' | 'w'>,
  region: Region,
  shortSide: number,
  native?: NativeDetector,
): Promise<TextBox[]> {
  if (native) {
    const boxes = await native(region, shortSide);
    return boxes.map(([x0, y0, x1, y1]) => ({ x0, y0, x1, y1 }));
  }
  const [x0, y0, x1, y1] = region;
  const part = cropped(image, { x: x0, y: y0, w: x1 - x0, h: y1 - y0 });
  const input = detectorInput(part, shortSide);
  const [{ data }] = Object.values(await model.run({ x: input.tensor }));
  return textBoxesIn(data, input, part);
}

/** Titles are found as well with this as with far more, in a third of the time. */
const MOST_PIXELS = 1e6;

/** What to enlarge a region's short side to, so that finding its texts doesn't take long. */
export function boundedShortSide(w: number, h: number, wanted: number): number {
  const least = Math.min(w, h);
  let T = Math.min(wanted, 4 * least);
  const size = () => {
    const ratio = enlargement(w, h, T);
    return inputSide(w, ratio) * inputSide(h, ratio);
  };
  while (size() > MOST_PIXELS && T > least) T = Math.floor(T * 0.9);
  return T;
}

/** Finds text in a band across the whole picture; boxes count from the band's first row. */
export const boundedTextBoxes = (
  model: ModelSession,
  image: Pick<PixelImage, 'rgb' | 'w'>,
  [y0, y1]: readonly [top: number, end: number],
  native?: NativeDetector,
  shortEdge = SHORT_SIDE,
): Promise<TextBox[]> =>
  detectText(model, image, [0, y0, image.w, y1], boundedShortSide(image.w, y1 - y0, shortEdge), native);

import type { PixelImage } from './types.ts';

type SourceOf = (x: number, y: number) => readonly [x: number, y: number];

/** Longer than a few cells, so that nothing printed shows in a rim's mean colours. */
const RIM_SHARE = 0.05;
/** Pixels between places whose source is worked out; a sheet is straight enough in between. */
const APART = 8;

/**
 * A picture moved or bent within its frame: `sourceOf` says where the colour of a place comes from. What lies outside
 * is ground in the colours of the picture's rim: its very pixels would become stripes, which look like lines.
 */
export function redraw(
  image: PixelImage,
  sourceOf: SourceOf,
  { w, h }: Pick<PixelImage, 'w' | 'h'> = image,
): PixelImage {
  const rgb = new Uint8Array(3 * w * h);
  const groundAt = surroundings(image);
  const sourcesOf = sourcesByRow(sourceOf, w);
  for (let row = 0, to = 0; row < h; row++) {
    const places = sourcesOf(row);
    for (let start = 0, i = 0; start < w; start += APART, i += 2) {
      const right = (places[i + 2] - places[i]) / APART;
      const down = (places[i + 3] - places[i + 1]) / APART;
      const count = Math.min(APART, w - start);
      for (let step = 0; step < count; step++, to += 3) {
        const x = places[i] + step * right;
        const y = places[i + 1] + step * down;
        if (x < 0 || y < 0 || x > image.w || y > image.h) rgb.set(groundAt(x, y), to);
        else mixPixels(image, x, y, rgb, to);
      }
    }
  }
  return { rgb, w, h };
}

/** Writes the colour of a place between four pixels. */
function mixPixels({ rgb, w, h }: PixelImage, x: number, y: number, out: Uint8Array, to: number): void {
  const px = Math.max(0, Math.min(w - 1.001, x - 0.5));
  const py = Math.max(0, Math.min(h - 1.001, y - 0.5));
  const left = Math.floor(px);
  const top = Math.floor(py);
  const fx = px - left;
  const fy = py - top;
  const upper = (top * w + left) * 3;
  const lower = upper + 3 * w;
  out[to] = mixed(rgb[upper], rgb[upper + 3], rgb[lower], rgb[lower + 3], fx, fy);
  out[to + 1] = mixed(rgb[upper + 1], rgb[upper + 4], rgb[lower + 1], rgb[lower + 4], fx, fy);
  out[to + 2] = mixed(rgb[upper + 2], rgb[upper + 5], rgb[lower + 2], rgb[lower + 5], fx, fy);
}

function mixed(left: number, right: number, lowerLeft: number, lowerRight: number, fx: number, fy: number) {
  const above = left + (right - left) * fx;
  const below = lowerLeft + (lowerRight - lowerLeft) * fx;
  return above + (below - above) * fy + 0.5;
}

/** For rows asked one after the other, where every eighth pixel comes from: x, y, x, y and so on. */
function sourcesByRow(sourceOf: SourceOf, width: number): (y: number) => Float64Array {
  const row = new Float64Array(2 * (Math.ceil(width / APART) + 1));
  const workedOut = (y: number): Float64Array => {
    const places = new Float64Array(row.length);
    for (let i = 0; i < places.length; i += 2) places.set(sourceOf((i / 2) * APART + 0.5, y + 0.5), i);
    return places;
  };
  let below = workedOut(0);
  let above = below;
  return (y) => {
    if (y % APART === 0) {
      above = below;
      below = workedOut(y + APART);
    }
    const down = (y % APART) / APART;
    for (let i = 0; i < row.length; i++) row[i] = above[i] + (below[i] - above[i]) * down;
    return row;
  };
}

/** The colours that go on around a picture. */
function surroundings({ rgb, w, h }: PixelImage): (x: number, y: number) => Uint8Array {
  const left = softened(h, (y) => y * w, rgb);
  const right = softened(h, (y) => y * w + w - 1, rgb);
  const top = softened(w, (x) => x, rgb);
  const bottom = softened(w, (x) => (h - 1) * w + x, rgb);
  const within = (at: number, length: number) => 3 * Math.max(0, Math.min(length - 1, Math.floor(at)));
  return (x, y) => {
    const beside = Math.max(-x, x - w);
    const [side, at] =
      beside > Math.max(-y, y - h)
        ? [x < 0 ? left : right, within(y, h)]
        : [y < 0 ? top : bottom, within(x, w)];
    return side.subarray(at, at + 3);
  };
}

/** The colours along one side, each a mean of its neighbourhood. */
function softened(length: number, pixelAt: (i: number) => number, rgb: Uint8Array): Uint8Array {
  const sums = new Float64Array(3 * (length + 1));
  for (let i = 0; i < length; i++) {
    const pixel = 3 * pixelAt(i);
    for (let c = 0; c < 3; c++) sums[3 * (i + 1) + c] = sums[3 * i + c] + rgb[pixel + c];
  }
  const reach = Math.ceil(RIM_SHARE * length);
  const soft = new Uint8Array(3 * length);
  for (let i = 0; i < length; i++) {
    const first = Math.max(0, i - reach);
    const end = Math.min(length, i + reach + 1);
    for (let c = 0; c < 3; c++)
      soft[3 * i + c] = (sums[3 * end + c] - sums[3 * first + c]) / (end - first) + 0.5;
  }
  return soft;
}

import type { PixelImage } from './types.ts';

/** Below this scale single pixels skip whole strokes; above it an average would wash out thin ones. */
const AREA_BELOW = 0.55;

function targetSize({ w, h }: PixelImage, maxEdge: number) {
  const scale = maxEdge / Math.max(w, h);
  const side = (length: number) => Math.max(1, Math.round(length * scale));
  return { scale, w: side(w), h: side(h) };
}

/** Brings the long edge to `maxEdge`, by the way that keeps printed codes readable. */
export function downscaleAuto(image: PixelImage, maxEdge: number, mode: string): PixelImage {
  const area = mode === '1' || (mode !== '0' && maxEdge / Math.max(image.w, image.h) <= AREA_BELOW);
  return area ? downscaleRGBArea(image, maxEdge) : downscaleRGB(image, maxEdge);
}

/** For every target pixel the source pixels that it covers, and how much of each. */
function coverage(length: number, target: number, scale: number) {
  const first = new Int32Array(target + 1);
  const shares: number[] = [];
  const start = new Int32Array(target);
  for (let t = 0; t < target; t++) {
    const from = t / scale;
    const to = (t + 1) / scale;
    start[t] = Math.floor(from);
    for (let i = start[t]; i < Math.min(length, Math.ceil(to)); i++) {
      shares.push(Math.min(to, i + 1) - Math.max(from, i));
    }
    first[t + 1] = shares.length;
  }
  return { start, first, shares: Float64Array.from(shares) };
}

/** Averages the area under each new pixel. Fractions are dropped, not rounded: models were trained on such pixels. */
export function downscaleRGBArea(image: PixelImage, maxEdge: number): PixelImage {
  const { scale, w, h } = targetSize(image, maxEdge);
  const rgb = new Uint8Array(w * h * 3);
  const rows = coverage(image.h, h, scale);
  const columns = coverage(image.w, w, scale);
  let to = 0;
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      let red = 0;
      let green = 0;
      let blue = 0;
      let total = 0;
      for (let i = rows.first[y]; i < rows.first[y + 1]; i++) {
        const row = (rows.start[y] + i - rows.first[y]) * image.w;
        let from = (row + columns.start[x]) * 3;
        for (let j = columns.first[x]; j < columns.first[x + 1]; j++, from += 3) {
          const weight = columns.shares[j] * rows.shares[i];
          red += image.rgb[from] * weight;
          green += image.rgb[from + 1] * weight;
          blue += image.rgb[from + 2] * weight;
          total += weight;
        }
      }
      rgb[to++] = red / total;
      rgb[to++] = green / total;
      rgb[to++] = blue / total;
    }
  }
  return { rgb, w, h };
}

/** For every target pixel the two source pixels it lies between, and how near it is to the second. */
function neighbours(length: number, target: number, scale: number) {
  const first = new Int32Array(target);
  const second = new Int32Array(target);
  const share = new Float64Array(target);
  for (let t = 0; t < target; t++) {
    const at = Math.max(0, Math.min(length - 1.001, (t + 0.5) / scale - 0.5));
    first[t] = Math.floor(at);
    second[t] = Math.min(length - 1, first[t] + 1);
    share[t] = at - first[t];
  }
  return { first, second, share };
}

/** Bilinear, smaller or larger. Fractions are dropped here too, and the order of the sums decides last bits. */
export function downscaleRGB(image: PixelImage, maxEdge: number): PixelImage {
  const { scale, w, h } = targetSize(image, maxEdge);
  const source = image.rgb;
  const rgb = new Uint8Array(w * h * 3);
  const rows = neighbours(image.h, h, scale);
  const columns = neighbours(image.w, w, scale);
  let to = 0;
  for (let y = 0; y < h; y++) {
    const top = rows.first[y] * image.w;
    const bottom = rows.second[y] * image.w;
    const fy = rows.share[y];
    for (let x = 0; x < w; x++) {
      const fx = columns.share[x];
      const left = columns.first[x];
      const right = columns.second[x];
      for (let channel = 0; channel < 3; channel++) {
        rgb[to++] =
          source[(top + left) * 3 + channel] * (1 - fx) * (1 - fy) +
          source[(top + right) * 3 + channel] * fx * (1 - fy) +
          source[(bottom + left) * 3 + channel] * (1 - fx) * fy +
          source[(bottom + right) * 3 + channel] * fx * fy;
      }
    }
  }
  return { rgb, w, h };
}

/** Longer than a few cells, so that nothing printed shows in a rim's mean colours. */
const RIM_SHARE = 0.05;

/**
 * A picture moved or bent within its frame: `sourceOf` says where the colour of a place comes from. What lies outside
 * is ground in the colours of the picture's rim: its very pixels would become stripes, which look like lines.
 */
export function redraw(
  image: PixelImage,
  sourceOf: (x: number, y: number) => readonly [x: number, y: number],
  size: Pick<PixelImage, 'w' | 'h'> = image,
): PixelImage {
  const { rgb: source, w, h } = image;
  const rgb = new Uint8Array(size.w * size.h * 3);
  const groundAt = surroundings(image);
  let to = 0;
  for (let y = 0; y < size.h; y++) {
    for (let x = 0; x < size.w; x++) {
      const [sx, sy] = sourceOf(x + 0.5, y + 0.5);
      if (sx < 0 || sy < 0 || sx > w || sy > h) {
        rgb.set(groundAt(sx, sy), to);
        to += 3;
        continue;
      }
      const px = Math.max(0, Math.min(w - 1.001, sx - 0.5));
      const py = Math.max(0, Math.min(h - 1.001, sy - 0.5));
      const left = Math.floor(px);
      const top = Math.floor(py);
      const fx = px - left;
      const fy = py - top;
      const from = (top * w + left) * 3;
      for (let i = from; i < from + 3; i++) {
        const above = source[i] + (source[i + 3] - source[i]) * fx;
        const below = source[i + w * 3] + (source[i + w * 3 + 3] - source[i + w * 3]) * fx;
        rgb[to++] = above + (below - above) * fy + 0.5;
      }
    }
  }
  return { rgb, w: size.w, h: size.h };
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

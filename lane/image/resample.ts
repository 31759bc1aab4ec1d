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
  const source = image.rgb;
  const rgb = new Uint8Array(w * h * 3);
  const rows = coverage(image.h, h, scale);
  const columns = coverage(image.w, w, scale);
  let to = 0;
  for (let y = 0; y < h; y++) {
    const [firstRow, endRow] = [rows.first[y], rows.first[y + 1]];
    for (let x = 0; x < w; x++) {
      const [first, end] = [columns.first[x], columns.first[x + 1]];
      let start = (rows.start[y] * image.w + columns.start[x]) * 3;
      let red = 0;
      let green = 0;
      let blue = 0;
      let total = 0;
      for (let i = firstRow; i < endRow; i++, start += 3 * image.w) {
        const share = rows.shares[i];
        for (let j = first, from = start; j < end; j++, from += 3) {
          const weight = columns.shares[j] * share;
          red += source[from] * weight;
          green += source[from + 1] * weight;
          blue += source[from + 2] * weight;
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

/*
 * Turns a PNG into plain RGB bytes with nothing but zlib. One walk over the chunks takes the
 * layout from the header and gathers the compressed parts; these are inflated as one stream, freed
 * of their row filters in place and copied out without alpha. The layout sizes every step after
 * the walk, so a file without a header is refused before anything is inflated.
 */
import { inflateSync } from 'node:zlib';
import type { PixelImage } from '../image/types.ts';

const SIGNATURE = 0x89504e47;
const IHDR = 0x49484452;
const IDAT = 0x49444154;
const IEND = 0x49454e44;
const CHANNELS: Record<number, number | undefined> = { 2: 3, 6: 4 };

interface Layout {
  w: number;
  h: number;
  channels: number;
  /** Bytes of one channel: 1 or 2. */
  depth: number;
  stride: number;
}

function readHeader(view: DataView, at: number, maxBytes: number): Layout {
  const w = view.getUint32(at);
  const h = view.getUint32(at + 4);
  // In bytes, so 16 bits give 2; 4 bits give 0.5 and are refused below.
  const depth = view.getUint8(at + 8) / 8;
  const channels = CHANNELS[view.getUint8(at + 9)];
  const interlaced = view.getUint8(at + 12) !== 0;
  if (!channels || (depth !== 1 && depth !== 2) || interlaced || !w || !h) throw unsupported();
  const stride = w * channels * depth;
  // Each row has one filter byte in front: 100 × 50 pixels of 8-bit RGB take 50 × 301 = 15050
  // bytes.
  if (h * (stride + 1) > maxBytes) throw unsupported();
  return { w, h, channels, depth, stride };
}

const unsupported = () => new Error('unsupported png format');

/** Reads true-colour PNGs of 8 or 16 bits, with or without alpha; alpha is dropped, not blended. */
export function decodePNG(file: Uint8Array, maxBytes: number): PixelImage {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength);
  if (file.length < 4 || view.getUint32(0) !== SIGNATURE) {
    throw new Error('not png (云端依赖 sharp，本地兜底仅支持 png)');
  }
  let layout: Layout | undefined;
  const data: Uint8Array[] = [];
  for (let at = 8; at + 8 <= file.length; ) {
    const length = view.getUint32(at);
    const type = view.getUint32(at + 4);
    if (type === IHDR) layout = readHeader(view, at + 8, maxBytes);
    else if (type === IDAT) data.push(file.subarray(at + 8, at + 8 + length));
    // Whatever stands behind the end is no part of the picture.
    else if (type === IEND) break;
    // Length, type and checksum take 4 bytes each around the data; the checksum is skipped unread.
    at += 12 + length;
  }
  if (!layout) throw unsupported();

  const size = layout.h * (layout.stride + 1);
  const packed = data.length === 1 ? data[0] : Buffer.concat(data);
  // A few spare bytes are harmless; a stream that goes on and on is not.
  const filtered = inflateSync(packed, {
    maxOutputLength: size + 1024,
    chunkSize: Math.min(size + 64, 1 << 22),
  });
  return { rgb: toRgb(unfilter(filtered, layout), layout), w: layout.w, h: layout.h };
}

/** Undoes each row's filter in place. The rows keep their leading filter byte. */
function unfilter(inflated: Uint8Array, { h, stride, channels, depth }: Layout): Uint8Array {
  const size = h * (stride + 1);
  let rows = inflated;
  // A stream that inflates to too little is filled up with zeros: rows missing entirely get filter
  // 0 and come out black.
  if (rows.length < size) {
    rows = new Uint8Array(size);
    rows.set(inflated);
  }
  const step = channels * depth;
  for (let y = 0; y < h; y++) {
    const start = y * (stride + 1) + 1;
    const end = start + stride;
    // The row above the first one counts as zeros.
    const up = y ? stride + 1 : 0;
    switch (rows[start - 1]) {
      case 1:
        // The first pixel has no left neighbour and stays as it is. Sums wrap at 256, as the
        // filters require: 200 + 100 is stored as 44.
        for (let i = start + step; i < end; i++) rows[i] += rows[i - step];
        break;
      case 2:
        if (up) for (let i = start; i < end; i++) rows[i] += rows[i - up];
        break;
      case 3:
        for (let i = start; i < end; i++) {
          const left = i - step < start ? 0 : rows[i - step];
          // The sum is halved before it is stored, so it may exceed 255 without losing its top
          // bit.
          rows[i] += (left + (up && rows[i - up])) >> 1;
        }
        break;
      case 4:
        for (let i = start; i < end; i++) {
          const first = i - step < start;
          rows[i] += paeth(
            first ? 0 : rows[i - step],
            up && rows[i - up],
            first || !up ? 0 : rows[i - up - step],
          );
        }
    }
  }
  return rows;
}

/**
 * Picks the neighbour nearest to left + up - corner. Ties go to left, then up; another order would
 * garble the picture. For 10, 20 and 15 the estimate is 15, so the corner wins.
 */
function paeth(left: number, up: number, corner: number): number {
  const estimate = left + up - corner;
  const byLeft = Math.abs(estimate - left);
  const byUp = Math.abs(estimate - up);
  const byCorner = Math.abs(estimate - corner);
  if (byLeft <= byUp && byLeft <= byCorner) return left;
  return byUp <= byCorner ? up : corner;
}

function toRgb(rows: Uint8Array, { w, h, channels, depth, stride }: Layout): Uint8Array {
  const rgb = new Uint8Array(w * h * 3);
  const step = channels * depth;
  let to = 0;
  for (let y = 0; y < h; y++) {
    const start = y * (stride + 1) + 1;
    // Only 8-bit RGB has 3 bytes a pixel, and its rows are copied whole.
    if (step === 3) {
      rgb.set(rows.subarray(start, start + stride), to);
      to += stride;
      continue;
    }
    // Of a 16-bit channel the first byte is the high one.
    for (let from = start; from < start + stride; from += step) {
      rgb[to++] = rows[from];
      rgb[to++] = rows[from + depth];
      rgb[to++] = rows[from + 2 * depth];
    }
  }
  return rgb;
}

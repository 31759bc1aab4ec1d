/** An inclusive pixel box. */
export interface PixelBox {
  x0: number;
  x1: number;
  y0: number;
  y1: number;
}

/** Printed pixels of a part of a picture, row by row, 1 for ink. */
export interface InkMask {
  ink: Uint8Array;
  w: number;
  h: number;
}

export const boxSize = ({ x0, x1, y0, y1 }: PixelBox) => ({ w: x1 - x0 + 1, h: y1 - y0 + 1 });

export const countInk = (ink: Uint8Array): number => ink.reduce((sum, value) => sum + value, 0);

/** The smallest box around the ink in columns `from` to `to`, or null where there is none. */
export function inkBox({ ink, w, h }: InkMask, from = 0, to = w - 1): PixelBox | null {
  const box = { x0: w, x1: -1, y0: h, y1: -1 };
  for (let y = 0; y < h; y++) {
    for (let x = from; x <= to; x++) {
      if (!ink[y * w + x]) continue;
      box.x0 = Math.min(box.x0, x);
      box.x1 = Math.max(box.x1, x);
      box.y0 = Math.min(box.y0, y);
      box.y1 = y;
    }
  }
  return box.x1 < 0 ? null : box;
}

/** Keeps only ink with ink on all four sides; what lies outside counts as paper. */
export function erode(ink: Uint8Array, w: number, h: number): Uint8Array {
  const inner = new Uint8Array(ink.length);
  for (let y = 1; y < h - 1; y++) {
    for (let i = y * w + 1; i < y * w + w - 1; i++) {
      inner[i] = ink[i] & ink[i - 1] & ink[i + 1] & ink[i - w] & ink[i + w];
    }
  }
  return inner;
}

const SIDEWAYS = [
  [0, -1],
  [-1, 0],
  [1, 0],
  [0, 1],
] as const;
const ALL_AROUND = [...SIDEWAYS, [-1, -1], [1, -1], [-1, 1], [1, 1]] as const;

/** Every pixel that `belongs` and hangs together with one of the seeds. Seeds belong whatever they are. */
export function flood(
  w: number,
  h: number,
  seeds: readonly number[],
  belongs: (pixel: number) => boolean,
  diagonal: boolean,
): number[] {
  const seen = new Uint8Array(w * h);
  const found = [...new Set(seeds)];
  for (const seed of found) seen[seed] = 1;
  // The list grows while it is walked.
  for (const pixel of found) {
    const x = pixel % w;
    const y = (pixel - x) / w;
    for (const [dx, dy] of diagonal ? ALL_AROUND : SIDEWAYS) {
      const next = pixel + dy * w + dx;
      if (x + dx < 0 || x + dx >= w || y + dy < 0 || y + dy >= h || seen[next] || !belongs(next)) continue;
      seen[next] = 1;
      found.push(next);
    }
  }
  return found;
}

/** Clears ink with fewer than two inked neighbours, row by row, each pixel seeing what the sweep left so far. */
export function clearLonePixels({ ink, w, h }: InkMask): void {
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      if (!ink[y * w + x]) continue;
      let neighbours = 0;
      for (const [dx, dy] of ALL_AROUND) {
        const inside = x + dx >= 0 && x + dx < w && y + dy >= 0 && y + dy < h;
        if (inside && ink[(y + dy) * w + x + dx]) neighbours++;
      }
      if (neighbours < 2) ink[y * w + x] = 0;
    }
  }
}

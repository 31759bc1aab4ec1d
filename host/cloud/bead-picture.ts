import type { GridData } from './grid.ts';

/** Beyond this many cells a side, beads are too small to be told from squares on a phone's card. */
const MOST_BEADS = 64;
const MARGIN = 2;
const PALE_LUMA = 230;

export const canShowBeads = ({ w, h }: GridData): boolean => Math.max(w, h) <= MOST_BEADS;

/** The pattern as beads on their pegs. */
export function beadPicture({ w, h, pixelGrid }: GridData): string {
  const dots = new Map<string, string>();
  const add = (stroke: string, x: number, y: number) =>
    dots.set(stroke, `${dots.get(stroke) ?? ''}M${x * 10 + 5} ${y * 10 + 5}h0`);
  for (let y = -MARGIN; y < h + MARGIN; y++) {
    for (let x = -MARGIN; x < w + MARGIN; x++) add(pixelGrid[y]?.[x] || 'peg', x, y);
  }
  const { peg = '', ...beads } = Object.fromEntries(dots);
  const [width, height] = [w, h].map((cells) => (cells + 2 * MARGIN) * 10);
  const path = (stroke: string, size: number, d: string) =>
    d && `<path stroke="${stroke}" stroke-width="${size}" d="${d}"/>`;
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-MARGIN * 10} ${-MARGIN * 10} ${width} ${height}"`,
    ' fill="none" stroke-linecap="round"><path fill="#FDFDFB" d="M-20-20h9999v9999h-9999z"/>',
    path('#DFE6DB', 3.6, peg),
    ...Object.entries(beads).map(([hex, d]) =>
      // Without a rim a white bead looks like a bare peg.
      isPale(hex) ? path('#BFC9BE', 9.7, d) + path(hex, 8.9, d) : path(hex, 9.7, d),
    ),
    `<g stroke-opacity=".26">${path('#1B2B24', 3.3, Object.values(beads).join(''))}</g></svg>`,
  ].join('');
}

function isPale(hex: string): boolean {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return 0.299 * red + 0.587 * green + 0.114 * blue > PALE_LUMA;
}

import { drawAnyChart } from '../charts/any-chart.ts';
import type { Look } from '../charts/look.ts';
import type { Random } from '../charts/random.ts';
import type { Chart } from '../charts/truth.ts';
import { stream } from './stream.ts';

/** Side of the pieces that a chart is cut into. */
const PIECE = 192;
const PIECES = 24;
/** The model answers one value for two pixels a side. */
const HEAT = PIECE / 2;

/** Mostly charts that the search for lines fails on: dense, often without lines. */
function denseLook(random: Random): Partial<Look> {
  const cols = Math.round(random.size(60, 260));
  const rows = Math.round(Math.min(260, Math.max(40, cols * random.size(0.6, 1.6))));
  const pitch = Math.round(random.size(8, Math.min(34, Math.max(9, 3000 / Math.max(cols, rows)))));
  return { cols, rows, pitch, ...(random.chance(0.5) && { lines: null, border: 0 }) };
}

/** A peak on the centre of every bead, as wide as the cells allow without touching each other. */
function heatOf({ lattice, codes }: Chart['truth'], x0: number, y0: number): Uint8Array {
  const heat = new Uint8Array(HEAT * HEAT);
  const { originX, originY, pitchX, pitchY, cols, rows } = lattice;
  const spread = Math.max(0.7, 0.06 * Math.min(pitchX, pitchY));
  const column = (x: number) => Math.floor((x - originX) / pitchX);
  const row = (y: number) => Math.floor((y - originY) / pitchY);
  for (let gy = Math.max(0, row(y0)); gy < Math.min(rows, row(y0 + PIECE) + 1); gy++) {
    for (let gx = Math.max(0, column(x0)); gx < Math.min(cols, column(x0 + PIECE) + 1); gx++) {
      if (codes[gy * cols + gx] === null) continue;
      // The lattice's fit takes a value's number times two for its place in the picture.
      const x = (originX + (gx + 0.5) * pitchX - x0) / 2;
      const y = (originY + (gy + 0.5) * pitchY - y0) / 2;
      const reach = Math.ceil(3 * spread);
      for (let hy = Math.max(0, Math.round(y) - reach); hy <= Math.min(HEAT - 1, y + reach); hy++) {
        for (let hx = Math.max(0, Math.round(x) - reach); hx <= Math.min(HEAT - 1, x + reach); hx++) {
          const value = 255 * Math.exp(-((hx - x) ** 2 + (hy - y) ** 2) / (2 * spread ** 2));
          heat[hy * HEAT + hx] = Math.max(heat[hy * HEAT + hx], Math.round(value));
        }
      }
    }
  }
  return heat;
}

function piece({ picture: { rgb, w }, truth }: Chart, x0: number, y0: number): Uint8Array {
  const record = new Uint8Array(PIECE * PIECE * 3 + HEAT * HEAT);
  for (let y = 0; y < PIECE; y++) {
    const start = ((y0 + y) * w + x0) * 3;
    record.set(rgb.subarray(start, start + PIECE * 3), y * PIECE * 3);
  }
  record.set(heatOf(truth, x0, y0), PIECE * PIECE * 3);
  return record;
}

await stream((random, faces) => {
  const chart = drawAnyChart(random, faces, denseLook(random));
  const { w, h } = chart.picture;
  if (w < PIECE || h < PIECE) return [];
  return Array.from({ length: PIECES }, () =>
    piece(chart, random.whole(0, w - PIECE), random.whole(0, h - PIECE)),
  );
});

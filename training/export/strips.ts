import { STRIP_ROWS, STRIPS, stripSpan, stripsInput } from '../../lane/phone/lines/strips.ts';
import { drawAnyChart } from '../charts/any-chart.ts';
import type { Random } from '../charts/random.ts';
import type { Chart } from '../charts/truth.ts';
import { stream } from './stream.ts';

/** Samples of a record: a whole axis, or a window of a finer one. */
const SAMPLES = 768;

/**
 * What the model sees of one axis, after the place of its lines in samples and how much of each strip the grid fills.
 * The engine looks at the whole axis first, then at about twelve samples a cell.
 */
function record(random: Random, { picture, truth }: Chart, axis: 'X' | 'Y'): Uint8Array | null {
  const { lattice } = truth;
  const across = { X: 'Y', Y: 'X' } as const;
  const along = (which: 'X' | 'Y') => ({
    size: which === 'X' ? picture.w : picture.h,
    origin: lattice[`origin${which}`],
    pitch: lattice[`pitch${which}`],
    cells: which === 'X' ? lattice.cols : lattice.rows,
  });
  const { size, origin, pitch, cells } = along(axis);
  const other = along(across[axis]);
  const fine = (random.size(7, 18) * size) / pitch;
  const wanted = random.chance(0.4) ? SAMPLES : Math.max(SAMPLES, Math.round(fine));
  const samples = Math.min(wanted, 4096, size);
  if (samples < SAMPLES) return null;
  const from = random.pick([0, samples - SAMPLES, random.whole(0, samples - SAMPLES)]);

  const input = stripsInput(picture, axis, samples);
  const scale = samples / size;
  const header = new Float32Array(3 + STRIPS);
  header.set([origin * scale - from, pitch * scale, cells]);
  for (let strip = 0; strip < STRIPS; strip++) {
    const [start, end] = stripSpan(strip, size, other.size, samples);
    const overlap = Math.min(end, other.origin + other.cells * other.pitch) - Math.max(start, other.origin);
    header[3 + strip] = Math.max(0, overlap) / (end - start);
  }
  const planes = STRIPS * 3 * STRIP_ROWS;
  const bytes = new Uint8Array(header.byteLength + planes * SAMPLES);
  bytes.set(new Uint8Array(header.buffer));
  for (let plane = 0; plane < planes; plane++) {
    for (let i = 0; i < SAMPLES; i++) {
      bytes[header.byteLength + plane * SAMPLES + i] = Math.round(255 * input[plane * samples + from + i]);
    }
  }
  return bytes;
}

/** Drawing a chart takes far longer than cutting from it. */
const CUTS = 4;

await stream((random, faces) => {
  const unlined = random.chance(0.15) ? { lines: null, border: 0 } : {};
  const chart = drawAnyChart(random, faces, unlined);
  const cuts = Array.from({ length: CUTS }, () => [record(random, chart, 'X'), record(random, chart, 'Y')]);
  return cuts.flat().filter((cut) => cut !== null);
});

import type { Axis } from '../../lane/geometry/axis.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import { projection, resampleZ, SAMPLES } from '../../lane/lattice/profiles.ts';
import { scanAxis } from '../../lane/lattice/scan.ts';
import { drawAnyChart } from '../charts/any-chart.ts';
import type { Random } from '../charts/random.ts';
import { searchedPicture } from '../charts/searched-picture.ts';
import type { Chart } from '../charts/truth.ts';
import { stream } from './stream.ts';

/** The grid lines along an axis, in pixels. */
interface Lines {
  start: number;
  pitch: number;
  cells: number;
}

/** What the models see of one axis, after the place of its lines in samples and a pixel's size there. */
function record(picture: PixelImage, axis: Axis, { start, pitch, cells }: Lines): Uint8Array {
  const { luma, w, h } = scanAxis(picture, axis);
  const profiles = projection(luma, w, h, axis).map(resampleZ);
  const pixel = (SAMPLES - 1) / ((axis === 'X' ? w : h) - 1);
  const values = new Float32Array(4 + 3 * SAMPLES);
  values.set([start * pixel, pitch * pixel, cells, pixel]);
  for (const [i, profile] of profiles.entries()) values.set(profile, 4 + i * SAMPLES);
  return new Uint8Array(values.buffer);
}

/** The chart with other margins, as people crop their screenshots; now and then the cut goes through the grid. */
function cropped(random: Random, { picture, truth }: Chart): Chart {
  const { lattice } = truth;
  const cut = (from: number, to: number, size: number) => {
    const into = random.chance(0.1) ? random.between(0, 0.2) * (to - from) : 0;
    const start = random.chance(0.7) ? Math.floor(random.share() * Math.max(0, from - 1) + into) : 0;
    const end = random.chance(0.7)
      ? Math.ceil(size - random.share() * Math.max(0, size - to - 1) - into)
      : size;
    return [start, end];
  };
  const [x0, x1] = cut(lattice.originX, lattice.originX + lattice.cols * lattice.pitchX, picture.w);
  const [y0, y1] = cut(lattice.originY, lattice.originY + lattice.rows * lattice.pitchY, picture.h);
  const rgb = new Uint8Array((x1 - x0) * (y1 - y0) * 3);
  for (let y = y0; y < y1; y++) {
    rgb.set(
      picture.rgb.subarray((y * picture.w + x0) * 3, (y * picture.w + x1) * 3),
      (y - y0) * (x1 - x0) * 3,
    );
  }
  const moved = { ...lattice, originX: lattice.originX - x0, originY: lattice.originY - y0 };
  return { picture: { rgb, w: x1 - x0, h: y1 - y0 }, truth: { ...truth, lattice: moved } };
}

await stream((random, faces) => {
  // Without printed lines only the beads' edges tell where a cell ends: rare, but hardest.
  const drawn = drawAnyChart(random, faces, random.chance(0.25) ? { lines: null, border: 0 } : {});
  const searched = { ...drawn, picture: searchedPicture(drawn) };
  return Array.from({ length: 3 }, () => cropped(random, searched)).flatMap(({ picture, truth }) => {
    const { originX, originY, pitchX, pitchY, cols, rows } = truth.lattice;
    return [
      record(picture, 'X', { start: originX, pitch: pitchX, cells: cols }),
      record(picture, 'Y', { start: originY, pitch: pitchY, cells: rows }),
    ];
  });
});

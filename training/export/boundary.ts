import { createContext } from '../../lane/core/context.ts';
import type { Axis, Lattice } from '../../lane/geometry/axis.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import { buildFeatures, buildPhotoFeatures, GC, GR } from '../../lane/lattice/features.ts';
import { coverPicture } from '../../lane/lattice/full-lattice.ts';
import { gridnetAxis } from '../../lane/lattice/gridnet.ts';
import { scanAxis } from '../../lane/lattice/scan.ts';
import { nodeHost } from '../../lane/node/host.ts';
import { drawAnyChart } from '../charts/any-chart.ts';
import { searchedPicture } from '../charts/searched-picture.ts';
import type { Chart } from '../charts/truth.ts';
import { stream } from './stream.ts';

/** The channels that show the picture; the rest only says where a cell lies. */
const SENT = [0, 1, 2, 3, 4, 5, 6, 10];
/** A lattice further off than this, in cells, teaches nothing about edges. */
const DRIFT_MAX = 0.3;

const ctx = createContext({ ...nodeHost, log: () => {} });
const open = (name: string) =>
  nodeHost.openModel(`${nodeHost.files?.folder}/${name}`, { intraOpNumThreads: 1 });
const [grid, gridOld] = await Promise.all([open('gridnet_v5.onnx'), open('gridnet_v3.onnx')]);

/** The lattice as the engine finds it, so that the model learns on the errors it will meet. */
async function findLattice(image: PixelImage): Promise<Lattice | null> {
  const find = (axis: Axis) => gridnetAxis(ctx, { grid, gridOld }, scanAxis(image, axis), axis);
  const X = await find('X');
  const Y = await find('Y');
  return X && Y && coverPicture(ctx, image, { X, Y });
}

/** First and last cell whose centre lies between two places; null where the lattice doesn't fit them. */
function cellsBetween({ pitch, origin }: Lattice['X'], start: number, cells: number, size: number) {
  const first = Math.round((start - origin) / pitch);
  const last = Math.round((start + cells * size - origin) / pitch) - 1;
  const drift = (place: number, line: number) => Math.abs(place - origin - line * pitch) / pitch;
  if (last - first + 1 !== cells || drift(start, first) > DRIFT_MAX) return null;
  return drift(start + cells * size, last + 1) > DRIFT_MAX ? null : [first, last];
}

async function record(chart: Chart): Promise<Uint8Array | null> {
  const { truth } = chart;
  const picture = searchedPicture(chart);
  const lattice = await findLattice(picture);
  if (!lattice) return null;
  const { X, Y } = lattice;
  if (X.count > GC || Y.count > GR) return null;
  const columns = cellsBetween(X, truth.lattice.originX, truth.lattice.cols, truth.lattice.pitchX);
  const rows = cellsBetween(Y, truth.lattice.originY, truth.lattice.rows, truth.lattice.pitchY);
  if (!columns || !rows) return null;

  const cells = X.count * Y.count;
  const describe = picture === chart.picture ? buildFeatures : buildPhotoFeatures;
  const feat = describe(picture, lattice, { columns: X.count, rows: Y.count });
  const header = new Uint8Array(Int16Array.from([Y.count, X.count, ...columns, ...rows]).buffer);
  const bytes = new Uint8Array(header.length + SENT.length * cells);
  bytes.set(header);
  SENT.forEach((channel, i) => {
    for (let cell = 0; cell < cells; cell++) {
      bytes[header.length + i * cells + cell] = Math.round(255 * feat[channel * cells + cell]);
    }
  });
  return bytes;
}

await stream(async (random, faces) => {
  // The middle of a large chart costs much and teaches little.
  const largest = random.chance(0.15) ? 130 : 60;
  const cols = Math.round(random.size(7, largest));
  const rows = Math.round(random.size(7, largest));
  const pitch = Math.round(random.size(12, 40));
  const unlined = random.chance(0.15) ? { lines: null, border: 0 } : {};
  const found = await record(drawAnyChart(random, faces, { cols, rows, pitch, ...unlined }));
  return found ? [found] : [];
});

/*
 * Checks which size of picture findInScale settles on, with the real cell model judging the codes
 * of a heart chart that was blown up. The search for a lattice is faked: it works out its answer
 * from the scale of run.picture, which findInScale swaps before it searches again. Tests compare
 * the lattice returned and the picture left in the run, as the two have to fit together.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { type GridGeometry, scaled } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { paint } from '../../lattice/testing.ts';
import { nodeHost } from '../../node/host.ts';
import { decodePNG } from '../../node/png.ts';
import type { RecognitionRun } from '../state.ts';
import { findInScale } from './large-cells.ts';

const chart = decodePNG(readFileSync(new URL('../heart.png', import.meta.url)), 1e9);
const LATTICE: GridGeometry = {
  ...{ originX: 40.5, originY: 60.5, pitchX: 22, pitchY: 22 },
  ...{ cols: 20, rows: 18 },
};
const cell = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);

function enlarged({ rgb, w, h }: PixelImage, by: number): PixelImage {
  const larger = new Uint8Array(rgb.length * by * by);
  for (let y = 0; y < by * h; y++) {
    for (let x = 0; x < by * w; x++) {
      // This needs a whole factor: with by = 2, columns 2 and 3 both copy column 1.
      const at = 3 * (Math.floor(y / by) * w + Math.floor(x / by));
      larger.set(rgb.subarray(at, at + 3), 3 * (y * by * w + x));
    }
  }
  return { rgb: larger, w: by * w, h: by * h };
}

/** Finds the lattice only in pictures of a scale; in others its cells are a third as large. */
async function findOnly(foundAt: number, by: number) {
  const picture = { ...enlarged(chart, by), scale: 1, taken: null, file: new Uint8Array() };
  const run = { picture, sessions: { cell } } as unknown as RecognitionRun;
  const found = await findInScale(run, async () => {
    const { scale } = run.picture;
    return { ...LATTICE, ...scaled(LATTICE, (by * scale) / (scale === foundAt ? 1 : 3)) };
  });
  return { scale: run.picture.scale, found };
}

test('a spreadsheet’s wide cells are counted on the whole picture, though a smaller one shows them as well', async () => {
  const [by, off] = [1.4, 2];
  const wide = paint(Math.floor(by * chart.w), chart.h, (x, y) => {
    const at = 3 * (y * chart.w + Math.floor(x / by));
    return [chart.rgb[at], chart.rgb[at + 1], chart.rgb[at + 2]];
  });
  const picture = { ...wide, scale: 1, taken: null, file: new Uint8Array() };
  const run = { picture, sessions: { cell } } as unknown as RecognitionRun;
  const found = await findInScale(run, async () => {
    const { scale } = run.picture;
    const { originX, pitchX, ...rest } = scaled(LATTICE, scale);
    const isWhole = scale === 1;
    // Half the size gives a pitch of 15.4, which doubled is the whole picture's 30.8 again, so
    // hasPitchOf turns the smaller sight down, however clear its codes are.
    return {
      ...LATTICE,
      ...rest,
      originX: by * originX + (isWhole ? off : 0),
      pitchX: by * pitchX,
      cols: isWhole ? 20 : 19,
    };
  });
  expect(found).toMatchObject({ cols: 20 });
  expect(run.picture.scale).toBe(1);
});

// With by = 4 the true pitch is 88, and 44 at half size is below LARGE, so halving ends there.
// With by = 2 the 22 found at half size is 44 on the whole, too small to stay on the smaller
// picture. Halving from 1 never gives 0.1, so the wrong 44 / 3 stands.
test.each([
  ['cells so large that their codes would break are read on a smaller picture', 4, 0.5, 0.5, 44],
  ['smaller ones that were only found there are read on the whole', 2, 0.5, 1, 44],
  ['others stay as they are', 2, 1, 1, 44],
  ['and so they do where nothing is found on a smaller picture, either', 2, 0.1, 1, 44 / 3],
])('%s', async (_, by, foundAt, scale, pitchX) => {
  const { found, ...read } = await findOnly(foundAt, by);
  expect(read.scale).toBe(scale);
  expect(found).toMatchObject({ pitchX });
});

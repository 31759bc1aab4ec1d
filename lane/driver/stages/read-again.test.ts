/*
 * Checks when readAgain replaces a first reading and when it leaves it alone. Two tests send a
 * chart of 2 × 2 blocks through the whole of recognize, with decoders that return this chart
 * whatever the file holds. A given lattice brings in a cell model that goes by colour, while a
 * search for the lattice uses the real one. The last test calls readAgain directly, with a made-up
 * run and a faked rerun.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { CELL_PIXELS } from '../../cells/patch.ts';
import { LETTERS } from '../../colour/codes.ts';
import type { RecognitionProgress } from '../../core/host.ts';
import type { FloatTensor, ModelSession, ModelSessions } from '../../core/sessions.ts';
import { testContext } from '../../core/testing.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { median } from '../../math/numeric.ts';
import { nodeHost } from '../../node/host.ts';
import { decodePNG } from '../../node/png.ts';
import type { ReadChart, RecognitionResult } from '../../result.ts';
import { recognize } from '../run.ts';
import { createRun } from '../state.ts';
import { readAgain } from './read-again.ts';

const FILE = readFileSync(new URL('../heart.png', import.meta.url));
/** Pixels along a cell of the heart, and of the chart made from it. */
const [SMALL, LARGE] = [22, 44];

/** The heart's picture with each of its 20 × 18 cells printed four times: blocks of four equal beads. */
const BLOCKS = ((): PixelImage => {
  const heart = decodePNG(FILE, 1e9);
  const [w, h] = [40 * LARGE, 36 * LARGE];
  // Positions 6 and 50 both give 3, so one cell is printed twice at double size; position 100
  // gives 22 + 6 = 28, in the heart's next cell.
  const copied = (at: number) => SMALL * Math.floor(at / (2 * LARGE)) + ((at % LARGE) >> 1);
  const rgb = new Uint8Array(w * h * 3);
  for (let i = 0; i < w * h; i++) {
    const from = 3 * ((60 + copied(Math.floor(i / w))) * heart.w + 40 + copied(i % w));
    rgb.set(heart.rgb.subarray(from, from + 3), 3 * i);
  }
  return { rgb, w, h };
})();
const CHART = { cols: 40, rows: 36, legend: { H7: 168, F5: 592, F1: 24 } };

/** Makes out a code by a piece of it, as cell models do that know the beads' colours. */
const colourReader: ModelSession = {
  // Scores are 0 but for one class per cell, which gets 20, so that the reading is never in doubt.
  // A quarter of a bead has the colour of the whole, hence a halved lattice still yields codes,
  // four equal ones per bead.
  run: async ({ img }) => {
    const cells = img.dims[0];
    const scores = (classes: number, classOf: (cell: number) => number): FloatTensor => {
      const data = new Float32Array(cells * classes);
      for (let cell = 0; cell < cells; cell++) data[cell * classes + classOf(cell)] = 20;
      return { data, dims: [cells, classes] };
    };
    const channel = (cell: number, plane: number) => {
      const start = (3 * cell + plane) * CELL_PIXELS;
      return median([...img.data.subarray(start, start + CELL_PIXELS)]);
    };
    // The order matters, as the first channel that is dark enough decides; a cell that passes all
    // three is blank.
    const codeOf = (cell: number) =>
      channel(cell, 0) < 0.5 ? 'H7' : channel(cell, 1) < 0.5 ? 'F5' : channel(cell, 2) < 0.9 ? 'F1' : null;
    return {
      letter: scores(16, (cell) => LETTERS.indexOf((codeOf(cell) ?? 'A')[0])),
      num: scores(100, (cell) => Number(codeOf(cell)?.slice(1) ?? 0)),
      len: scores(2, () => 0),
      blank: scores(2, (cell) => Number(codeOf(cell) === null)),
    };
  },
};

const read = async (
  lattice: GridGeometry | null,
  switches = {},
  progress = (_: RecognitionProgress) => {},
) => {
  const host = {
    ...nodeHost,
    progress,
    decoders: { png: () => BLOCKS, jpeg: () => BLOCKS, libvips: async () => null },
    // Only the cell model is replaced, and only for a given lattice; without one, codes have to be
    // legible to the real model.
    openModel: async (path: string, options?: object) =>
      lattice && path.endsWith('cellcnn_v32smf_full.onnx') ? colourReader : nodeHost.openModel(path, options),
  };
  return (await recognize(testContext(switches, host), FILE, lattice)) as ReadChart;
};

test('a chart whose lattice cuts each bead into four is read again with whole beads', async () => {
  const halved = { originX: 0, originY: 0, pitchX: LARGE / 2, pitchY: LARGE / 2, cols: 80, rows: 72 };
  // Without the second reading each count is four times that of CHART, as in 4 × 168 = 672.
  expect((await read(halved, { LEG_PITCH2X: '0' })).legend).toEqual({ H7: 672, F5: 2368, F1: 96 });
  // By these counts the second reading has 784 beads to the first one's 3136, exactly the quarter
  // that isAsGood asks for, and its three keys are the fewest allowed.
  expect(await read(halved)).toMatchObject({ ...CHART, pitch2xFixed: true });
});

test('a pattern of blocks of four equal beads stays as it is, and is read once', async () => {
  const stages: string[] = [];
  // Colour alone would read these blocks as well in doubled cells, so the real model is needed
  // here: hidesCodes compares how clear the printed codes are in both lattices.
  expect(await read(null, {}, ({ stage }) => stages.push(stage))).toMatchObject(CHART);
  expect(stages.filter((stage) => stage === 'lane:locate')).toHaveLength(1);
});

const OK = { ok: true } as RecognitionResult;
const REFUSED = { ok: false } as RecognitionResult;

// The expected answers need OYCALIB_VETO_D to be at least 0.4 and below 0.5, since only a
// disagreement above it leads to the unmoved reading.
test.each([
  ['is looked for anew, unmoved', {}, OK, OK],
  ['stays when none is found unmoved', {}, REFUSED, null],
  ['stays when its codes were read well', { disagreement: 0.4 }, OK, null],
])('a lattice that was moved onto its codes and only seems halved %s', async (_, read, found, answer) => {
  const cols = 42;
  // Halving both indices makes blocks of 2 × 2 equal codes, and adding them makes neighbouring
  // blocks differ: the first row starts A1 A1 A2 A2 A3 A3.
  const codes = Array.from(
    { length: cols * cols },
    (_, i) => `A${1 + ((((i % cols) >> 1) + (Math.floor(i / cols) >> 1)) % 3)}`,
  );
  const loc = {
    originX: 0,
    originY: 0,
    pitchX: 1,
    pitchY: 1,
    cols,
    rows: cols,
    isMovedToCodes: true,
  };
  const picture = {
    rgb: new Uint8Array(3 * cols * cols),
    w: cols,
    h: cols,
    scale: 1,
    file: FILE,
    taken: null,
  };
  const sessions = { cell: colourReader } as ModelSessions;
  // The marks are empty because pitch2x would end readAgain at once, and keepsOrigin would rule
  // out the unmoved reading.
  const run = createRun({ t0: 0, sessions, marks: {}, picture, given: null, keepsOrigins: true });
  // A case's own values come last, so that its disagreement replaces 0.5.
  Object.assign(run.grid, { loc, codes, rows: cols, bySpecialist: true, disagreement: 0.5, ...read });
  // Readings with a doubled lattice are refused, which leaves only the unmoved one to change the
  // answer.
  await readAgain(testContext(), run, async (_, { keepsOrigin }) => ({
    answer: keepsOrigin ? found : REFUSED,
    run,
  }));
  // Identity tells the two ways apart, too: an unmoved answer is taken over as it is, a doubled
  // one is copied to add pitch2xFixed.
  expect(run.answer).toBe(answer);
});

import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { gridnetAxis } from './gridnet.ts';
import { axisE } from './peaks.ts';
import { projection, resampleZ, SAMPLES } from './profiles.ts';
import { answering, marks } from './testing.ts';
import { pitchPhaseVote } from './vote-chain.ts';

/** A bright strip of `SAMPLES` × 8 pixels, so that samples are pixels, with dark lines every `pitch`. */
function strip(pitch = Number.POSITIVE_INFINITY, phase = 0): Float64Array {
  const luma = new Float64Array(SAMPLES * 8).fill(220);
  for (let x = phase; x < SAMPLES; x += pitch) for (let y = 0; y < 8; y++) luma[y * SAMPLES + x] = 120;
  return luma;
}

const search = async (marksNow: Float32Array, marksOld: Float32Array, luma = strip(), env = {}) => {
  const ctx = testContext(env);
  const models = { grid: answering({ prof: marksNow }), gridOld: answering({ prof: marksOld }) };
  const found = await gridnetAxis(ctx, models, { luma, w: SAMPLES, h: 8 }, 'X');
  return { found, arb: ctx.run.pitchLeads.X };
};
const near = (pitch: number, phase: number) => [expect.closeTo(pitch, 1), expect.closeTo(phase, 0)];
const NOTHING = marks(20, 0, 0, 0, -7);

test('pitch and phase are found between samples', async () => {
  const { found, arb } = await search(marks(20.3, 7.4), marks(20.3, 7.4));
  expect(found).toEqual(near(20.3, 7.4));
  expect(arb).toBeGreaterThan(0.5);
});

test('the pitch at which the newer model’s marks repeat best wins over the older model’s', async () => {
  expect((await search(marks(20, 5), marks(50, 5))).found).toEqual(near(20, 5));
});

test('one model’s marks are enough, but leave nothing to compare; no marks are no lattice', async () => {
  expect(await search(NOTHING, marks(30, 11))).toEqual({ found: near(30, 11), arb: undefined });
  expect(await search(NOTHING, NOTHING)).toEqual({ found: null, arb: undefined });
});

test('what repeats every pixel or two of a small picture is noise', async () => {
  const noise = { grid: answering({ prof: marks(20, 5) }), gridOld: answering({ prof: marks(20, 5) }) };
  const small = { luma: new Float64Array(300 * 8).fill(220), w: 300, h: 8 };
  expect(await gridnetAxis(testContext(), noise, small, 'X')).toBeNull();
});

test('when only every second line is marked clearly, the picture decides about those between', async () => {
  const bold = marks(40, 5);
  const faint = marks(40, 25, 0, SAMPLES, -0.5);
  const both = bold.map((value, i) => Math.max(value, faint[i]));
  const env = { GRID_V2_OFF: '1' };
  expect((await search(both, both, strip(20, 5), env)).found).toEqual(near(20, 5));
  expect((await search(both, both, strip(40, 5), env)).found).toEqual(near(40, 5));
});

test('too few runs for a vote answer their median gap', () => {
  expect(pitchPhaseVote([0, 17], 20, [1, 1])).toEqual([20, 0]);
});

test('two peaks give a pitch, one gives none', () => {
  expect(axisE(marks(500, 400, 300, 1000))).toMatchObject({ pitch: expect.closeTo(500, 3), nPeaks: 2 });
  expect(axisE(marks(500, 400, 300, 500))).toBeNull();
});

test('an axis’ profiles treat its ends like the rest, and an even one becomes zeros', () => {
  const luma = Float64Array.from([0, 100, 200, 0, 100, 200]);
  expect(projection(luma, 3, 2, 'X')[1]).toEqual(Float64Array.from([50 / 255, 100 / 255, 50 / 255]));
  expect(projection(luma, 3, 2, 'Y')[1]).toEqual(Float64Array.from([0, 0]));
  expect(resampleZ([7, 7]).every((value) => value === 0)).toBe(true);
});

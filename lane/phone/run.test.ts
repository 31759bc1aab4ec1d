/*
 * Checks when recognizeVozazo tries a chart again and what it logs when no lattice was chosen.
 * Both tests pass their own stages in place of the full list, so no model or real picture is
 * needed.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { PHONE_STAGES, type PhoneStage, recognizeVozazo } from './run.ts';
import type { Attempt } from './state.ts';
import { testRun } from './testing.ts';

/**
 * Raw pixels make the null file acceptable, and the stub reader and empty dictionary are both
 * truthy, which gets past the check for missing models.
 */
const options = {
  sessions: { ...testRun().sessions, ppRec: { run: async () => ({}) }, ppDict: [] },
  rgb: new Uint8Array(3),
  w: 1,
  h: 1,
} as unknown as NonNullable<Parameters<typeof recognizeVozazo>[2]>;

test.each<[string, Attempt[], Attempt[]]>([
  ['nothing printed', [{}], [{}]],
  ['rulers', [{ tookRulers: true }], [{}, { withoutRulers: true }]],
  [
    'rulers that lines led to, then others',
    [{ tookRulers: true, tookSeededRulers: true }, { tookRulers: true }],
    [{}, { withoutLines: true, tookSeededRulers: true }, { withoutRulers: true }],
  ],
])(
  'a chart given up after its lattice came from %s is tried again without that',
  async (_, took, expected) => {
    const attempts: Attempt[] = [];
    const giveUp: PhoneStage = (_ctx, run) => {
      // Copied, because the first and second attempts share one object that changes afterwards.
      attempts.push({ ...run.attempt });
      // Past the end of `took` this assigns undefined, which changes nothing, so the last attempt
      // takes no rulers.
      Object.assign(run.attempt, took[attempts.length - 1]);
      run.answer = null;
    };
    expect(await recognizeVozazo(testContext(), null, options, { giveUp })).toBeNull();
    expect(attempts).toEqual(expected);
  },
);

test('the phone hears why no lattice was chosen', async () => {
  const heard: string[] = [];
  const ctx = testContext({ VOZAZO_DBG: '1' }, { log: (line) => heard.push(line) });
  const { settled } = PHONE_STAGES;
  expect(await recognizeVozazo(ctx, null, options, { settled })).toBeNull();
  expect(heard).toEqual(['[VOZAZO] null@几何候选全灭(阈0.95) 图例0键/申报0  | []']);
});

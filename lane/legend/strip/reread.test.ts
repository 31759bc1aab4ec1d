import { createCanvas } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { pixelsOf } from '../../../training/charts/pixels.ts';
import { testContext } from '../../core/testing.ts';
import { codeRead } from './read-items.ts';
import type { StripBar } from './read-strip.ts';
import { nativeRereadBars } from './reread.ts';

/** Scores whose letter has this probability. */
function scores(letter: number, probability: number): { L: Float32Array; N: Float32Array } {
  const L = new Float32Array(16);
  L[letter] = Math.log((15 * probability) / (1 - probability));
  return { L, N: Float32Array.from({ length: 100 }, (_, number) => Number(number === letter)) };
}

/** Reads a bar again whose print is twice as large in the uploaded picture; the model then sees a B1. */
async function reread(glyph: [w: number, h: number], before: number, after: number, env = {}) {
  const canvas = createCanvas(120, 80).getContext('2d');
  canvas.fillStyle = '#fff';
  canvas.fillRect(0, 0, 120, 80);
  canvas.fillStyle = '#000';
  canvas.fillRect(24, 24, 30, 20);
  const decode = () => pixelsOf(canvas);
  const ctx = testContext(env, { decoders: { png: decode, jpeg: decode, libvips: async () => null } });
  const { L, N } = scores(1, after);
  const model = {
    run: async () => ({ letter: { data: L, dims: [1, 16] }, num: { data: N, dims: [1, 100] } }),
  };
  const bar: StripBar = {
    ...scores(0, before),
    free: 'A0',
    qty: 5,
    anchor: null,
    fp: 0,
    geom: [0, 0, 60, 40, 12, 12, ...glyph],
  };
  const picture = { file: new Uint8Array(), w: 60, h: 40, scale: 0.5 };
  const better = await nativeRereadBars(ctx, model, picture, [bar]);
  expect(bar.qty).toBe(5);
  return [better, bar.free, codeRead(bar)];
}

test.each<[string, Parameters<typeof reread>, string]>([
  ['small unsure print is read again', [[19, 12], 0.9, 0.99], 'B1'],
  ['large print stays', [[20, 12], 0.9, 0.99], 'A0'],
  ['sure print stays', [[19, 12], 0.951, 0.999], 'A0'],
  ['a reading that is hardly surer changes nothing', [[19, 12], 0.9, 0.919], 'A0'],
  ['a little more does', [[19, 12], 0.9, 0.921], 'B1'],
  ['giant pictures aren’t decoded', [[19, 12], 0.9, 0.99, { LEG_SNATIVE_MAXEDGE: '119' }], 'A0'],
])('%s', async (_, bar, code) => {
  expect(await reread(...bar)).toEqual([Number(code === 'B1'), code, code]);
});

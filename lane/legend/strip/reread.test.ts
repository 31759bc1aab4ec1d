/*
 * Checks when a second reading at full size replaces a bar's code and when the first one stands. A
 * drawn canvas takes the decoder's place and fixed scores the model's, so that print size, first
 * certainty, gain and picture limit decide. The answer's count, the printed code and the code by
 * its scores must agree.
 */
import { createCanvas } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { pixelsOf } from '../../../training/charts/pixels.ts';
import { type CodeScores, normalCodeOf } from '../../cells/model.ts';
import { testContext } from '../../core/testing.ts';
import type { StripBar } from './read-strip.ts';
import { nativeRereadBars } from './reread.ts';

/** Scores whose letter has this probability. */
function scores(letter: number, probability: number): CodeScores {
  // The other 15 letters keep 0 and weigh 1 each in a softmax, so this one gets `probability`: 0.9
  // gives log(135), and 135 / (135 + 15) = 0.9.
  const letters = new Float32Array(16);
  letters[letter] = Math.log((15 * probability) / (1 - probability));
  return { letters, numbers: Float32Array.from({ length: 100 }, (_, number) => Number(number === letter)) };
}

/** Reads a bar again whose print is twice as large in the uploaded picture; the model then sees a B1. */
async function reread([width, height]: [number, number], before: number, after: number, env = {}) {
  const canvas = createCanvas(120, 80).getContext('2d');
  canvas.fillStyle = '#fff';
  canvas.fillRect(0, 0, 120, 80);
  canvas.fillStyle = '#000';
  canvas.fillRect(24, 24, 30, 20);
  const decode = () => pixelsOf(canvas);
  const ctx = testContext(env, { decoders: { png: decode, jpeg: decode, libvips: async () => null } });
  const { letters, numbers } = scores(1, after);
  const model = {
    run: async () => ({ letter: { data: letters, dims: [1, 16] }, num: { data: numbers, dims: [1, 100] } }),
  };
  // At half scale, 19 by 12 from (12, 12) covers 38 by 24 from (24, 24) on the canvas, which holds
  // the whole print.
  const bar: StripBar = {
    ...scores(0, before),
    printed: 'A0',
    quantity: 5,
    colour: null,
    faintParts: 0,
    place: { x0: 12, y0: 12, x1: 11 + width, y1: 11 + height },
  };
  const picture = { file: new Uint8Array(), w: 60, h: 40, scale: 0.5 };
  const better = await nativeRereadBars(ctx, model, picture, [bar]);
  expect(bar.quantity).toBe(5);
  return [better, bar.printed, normalCodeOf(bar, 0)];
}

// The cases come in pairs around a limit: side 19 or 20, gain to 0.919 or 0.921.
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

/*
 * Draws strips of joined bars on white and checks which widths findBars returns, so that its
 * limits on height, likeness and coverage are held from both sides. Widths are compared after
 * rounding to 8, the slot in which edges are measured.
 */
import { createCanvas } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { pixelsOf } from '../../../training/charts/pixels.ts';
import { testContext } from '../../core/testing.ts';
import { findBars } from './bars.ts';
import { rowShares, stripImage } from './strip-image.ts';

const COLOURS = ['#c03030', '#3060c0', '#30a050', '#d0a020'];

/** Widths of the bars found in a strip of 400 columns with bars of these widths, and these colours. */
function found(widths: readonly number[], env = {}, colours = COLOURS, height = 20): number[] {
  const canvas = createCanvas(400, 60).getContext('2d');
  canvas.fillStyle = '#fff';
  canvas.fillRect(0, 0, 400, 60);
  let x = 8;
  for (const [i, width] of widths.entries()) {
    canvas.fillStyle = colours[i % colours.length];
    canvas.fillRect(x, 20, width, height);
    x += width;
  }
  const strip = stripImage(pixelsOf(canvas), 0, 59);
  const rows = findBars(testContext(env), strip, rowShares(strip));
  return rows.flat().map(({ x0, x1 }) => 8 * Math.round((x1 - x0 + 1) / 8));
}

test('colour bars are as wide as each other and cover the strip', () => {
  expect(found([80, 80, 80, 80])).toEqual([80, 80, 80, 80]);
  // The mean is 90.7 and the deviation 37.7, more than the 27.2 that 30 % allows.
  expect(found([64, 64, 144])).toEqual([]);
  expect(found([80, 80])).toEqual([]);
  // 144 of 400 columns are a share of 0.36: too little for 0.5, enough for the 0.25 under
  // LEG_BARROW.
  expect(found([48, 48, 48])).toEqual([]);
  expect(found([48, 48, 48], { LEG_BARROW: '1' })).toEqual([48, 48, 48]);
  // Eight rows are one full slot, the least that a row of bars needs.
  expect(found([80, 80, 80, 80], {}, COLOURS, 8)).toHaveLength(4);
  expect(found([80, 80, 80, 80], {}, COLOURS, 7)).toEqual([]);
});

test('neighbours of one colour are still two bars', () => {
  expect(found([80, 80, 80, 80], {}, ['#c03030', '#c23232', '#3060c0', '#30a050'])).toEqual([80, 80, 80, 80]);
});

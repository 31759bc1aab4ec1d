/*
 * Checks how many rows of bars are put together, and that a list is told from a chart with badges
 * under it. The rows hold mere numbers, since only lengths matter to the choice; the pictures are
 * drawn and then cut in earnest, without a grid.
 */
import { createCanvas } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { colourLists } from '../../../training/charts/legend-charts.ts';
import { canvasOf, pixelsOf } from '../../../training/charts/pixels.ts';
import { testContext } from '../../core/testing.ts';
import { chooseRows, cutStrip } from './cut-strip.ts';

test.each([
  ['two rows', [14, 14], {}, 28],
  ['two rows with more colours than keys have', [18, 20], {}, 20],
  ['the same, when only whole keys are wanted', [18, 20], { LEG_BARPOOL: '1' }, 0],
  ['two rows, when only one is wanted', [14, 13], { LEG_BARSPLIT: '0' }, 14],
  ['a row of two', [2], {}, 0],
])('%s', (_, lengths, env, expected) => {
  const rows = lengths.map((length) => Array<number>(length).fill(length));
  expect(chooseRows(testContext(env), rows)).toHaveLength(expected);
});

test('badges below a chart are no list of colours', () => {
  const [{ picture }] = colourLists('clean', 1, 1);
  // Puts the list `chart` pixels lower and paints nine tenths of the space above it red, so that
  // most colour lies off the badges; with 0 nothing is added.
  const below = (chart: number) => {
    const ctx = createCanvas(picture.w, picture.h + chart).getContext('2d');
    ctx.drawImage(canvasOf(picture), 0, chart);
    ctx.fillStyle = '#c03030';
    ctx.fillRect(0, 0, picture.w, 0.9 * chart);
    return cutStrip(testContext(), pixelsOf(ctx), 0, picture.h + chart - 1, false).items;
  };
  expect(below(0).length).toBeGreaterThan(2);
  expect(below(picture.h)).toEqual([]);
});

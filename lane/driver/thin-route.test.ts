/*
 * Checks that the prefilter lets a page with a low legend through, and that it names the right
 * reason for each page it turns down.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { paint, WHITE } from '../lattice/testing.ts';
import { thinRoutePrefilter } from './thin-route.ts';

/** A page with two rows of eight colour blocks from a given height on. */
const page = (top: number) =>
  paint(600, 600, (x, y) => {
    const [column, row] = [Math.floor(x / 70), Math.floor((y - top) / 60)];
    const isBlock = column < 8 && (row === 0 || row === 1) && x % 70 >= 20 && (y - top) % 60 < 30;
    // At sixteen levels a channel the sixteen blocks still differ; with white they make the 17 of
    // the last case.
    return isBlock ? [40 + column * 25, 90, row * 120 + 60] : WHITE;
  });

test.each([
  [400, {}, null],
  [60, {}, '图例带不在下半幅'],
  [900, {}, '无图例带'],
  [400, { THIN_ROUTE_MAXC: '16' }, '粗色数17>16'],
])('a legend from %i of 600 on, with %j: %s', (top, env, reason) => {
  const { rgb, w, h } = page(top);
  expect(thinRoutePrefilter(testContext(env), rgb, w, h)).toBe(reason);
});

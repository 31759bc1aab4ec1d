/*
 * Sends pictures through the recognition routes in memory, without a port, and once calls
 * `recognise` directly. The readings run in the real engine process, which the tests share and
 * which takes one chart at a time, so they cover the road from the request to the answer. The last
 * cases check lattices that must be turned away before a chart gets its turn.
 */
import { readFileSync } from 'node:fs';
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { RecognitionResult } from '../../app/recognition/answer.ts';
import { routeOf } from '../../app/recognition/route.ts';
import { legendCharts } from '../../training/charts/legend-charts.ts';
import { canvasOf } from '../../training/charts/pixels.ts';
import { recognise, recognition } from './recognition.ts';

const CHART = readFileSync(new URL('../../lane/driver/heart.png', import.meta.url));

test('a picture posted to the server is answered with its grid; the next one waits its turn', async () => {
  const finished: string[] = [];
  const post = async (name: string, body: Uint8Array<ArrayBuffer>) => {
    const response = await recognition.request('/recognise', { method: 'POST', body });
    finished.push(name);
    return response.json();
  };
  // Both are posted at once. The text has only the signature of a GIF, so it would likely fail
  // before the chart is read if it needn't wait; that is why the order in `finished` shows the
  // queue.
  const [chart, text] = await Promise.all([
    post('chart', CHART),
    post('text', new TextEncoder().encode('GIF89a')),
  ]);
  expect(chart).toMatchObject({ ok: true, cols: 20, rows: 18, unread: [], unreadN: 0, readFailed: false });
  // The grid runs row by row: with 20 columns, index 25 is the sixth cell of the second row.
  expect(chart.grid[25]).toBe('H7');
  expect(text).toMatchObject({ ok: false, reason: expect.stringContaining('图片') });
  expect(finished).toEqual(['chart', 'text']);
  // The app can use the answer, and finds no field of it in another form than it expects.
  const read: Record<string, unknown> = v.parse(RecognitionResult, chart);
  expect(routeOf(read)).toBe('check-grid');
  // Lists fields that the answer filled but the parsed copy holds as undefined; a null may become
  // undefined.
  expect(Object.keys(read).filter((key) => read[key] === undefined && chart[key] != null)).toEqual([]);
});

test('whoever asks hears how far the engine is', async () => {
  // A set keeps each stage once, in the order of its first report, however often progress is told.
  const stages = new Set<string>();
  await recognise(CHART, { onProgress: ({ stage }) => stages.add(stage) });
  expect([...stages]).toEqual(['prep', 'lane:locate', 'read']);
});

test.each([
  ['below the grid', [...legendCharts('wide', 'clean', 1)][0]],
  ['beside it, down to below it', [...legendCharts('blocks', 'clean', 6, 20)][5]],
])('a legend in a box that a person drew is read by itself: %s', async (_, chart) => {
  const { lattice, legend } = chart.truth;
  const { originX: offX, originY: offY, pitchX: cell, cols, rows } = lattice;
  const boxes = legend.map((entry) => entry.box);
  // Nine pixels of room around the outermost entries, but down to the picture's very edge.
  const box = {
    x0: Math.min(...boxes.map(({ x }) => x)) - 9,
    x1: Math.max(...boxes.map(({ x, w }) => x + w)) + 9,
    y0: Math.min(...boxes.map(({ y }) => y)) - 9,
    y1: chart.picture.h,
  };
  const wish = new URLSearchParams({
    lattice: JSON.stringify({ cell, offX, offY, cols, rows }),
    box: JSON.stringify(box),
  });
  const body = new Uint8Array(canvasOf(chart.picture).encodeSync('png'));
  const response = await recognition.request(`/recognise-legend?${wish}`, { method: 'POST', body });
  const answer = await response.json();
  expect(answer).toMatchObject({ ok: true, route: 'legendOnly' });
  expect(answer.legend).toEqual(Object.fromEntries(legend.map(({ code, count }) => [code, count])));
});

/**
 * Within all limits by itself, so each of the last two cases is refused for what it overrides: 1e5
 * exceeds 2000 cells a side, 1e6 a pitch of 4000.
 */
const LATTICE = { originX: 10, originY: 10, pitchX: 20, pitchY: 20, cols: 20, rows: 18 };

test.each([
  ['no JSON', '{'],
  ['no lattice', '{"cols": 20}'],
  ['more cells than any picture has', JSON.stringify({ ...LATTICE, cols: 1e5, rows: 1e5 })],
  ['a cell larger than any picture', JSON.stringify({ ...LATTICE, pitchX: 1e6 })],
])('%s for a lattice is refused at once: the engine would read on for hours', async (_, lattice) => {
  const address = `/recognise?${new URLSearchParams({ lattice })}`;
  expect((await recognition.request(address, { method: 'POST', body: CHART })).status).toBe(400);
});

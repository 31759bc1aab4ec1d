import { expect, test } from 'vitest';
import { poolVotes } from './band-judge.ts';
import type { RulerTooth } from './band-read.ts';

/** A look at a ruler, enlarged so many times: the number in each cell, and how sure it is of that. */
function look(zoom: number, ...numbers: [value: number, conf: number][]) {
  const pitch = 10 * zoom;
  const teeth = numbers.map(
    ([value, conf], cell): RulerTooth => ({
      cell,
      centre: (cell + 0.5) * pitch,
      glyphs: [],
      zoneInk: 1,
      value,
      conf,
      isSure: conf >= 0.85,
    }),
  );
  return { expected: pitch, zoom, teeth, readings: [] };
}

test.each<[string, [number, number][], number[]]>([
  [
    'two looks outvote a third',
    [
      [2, 0.7],
      [3, 0.7],
    ],
    [1, 2, 3],
  ],
  [
    'a doubtful number doesn’t count',
    [
      [2, 0.5],
      [3, 0.7],
    ],
    [1, 3],
  ],
])('%s', (_, others, numbers) => {
  const main = look(1, [1, 0.9], [7, 0.6], [3, 0.7]);
  expect(poolVotes(main, [main, look(2, [1, 0.9], ...others), look(3, [1, 0.9], ...others)])).toBe(true);
  expect(main.readings.map(({ value }) => value)).toEqual(numbers);
});

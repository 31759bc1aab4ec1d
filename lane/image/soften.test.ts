import { expect, test } from 'vitest';
import { softened } from './soften.ts';

test('a screen’s dots vanish, while a chart’s line stays where it is', () => {
  const [w, h, line] = [60, 40, 30];
  const light = (x: number, y: number) => (Math.abs(x - line) < 2 ? 0 : (x + y) % 2 ? 255 : 155);
  const rgb = Uint8Array.from({ length: 3 * w * h }, (_, i) =>
    light(Math.floor(i / 3) % w, Math.floor(i / 3 / w)),
  );
  const soft = softened({ rgb, w, h }).rgb;
  const row = Array.from({ length: w }, (_, x) => soft[3 * (20 * w + x) + 1]);
  expect(row.indexOf(Math.min(...row))).toBe(line);
  const ground = row.slice(5, 25);
  expect(Math.max(...ground) - Math.min(...ground)).toBeLessThan(4);
});

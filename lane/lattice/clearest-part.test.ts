import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { createContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import { phaseDistance } from '../math/numeric.ts';
import { nodeHost } from '../node/host.ts';
import { findInParts } from './clearest-part.ts';
import { paint, WHITE } from './testing.ts';

const [WIDTH, HEIGHT] = [1500, 1200];
const CELL = 36;
const [LEFT, TOP] = [900, 150];
const [COLS, ROWS] = [15, 13];
const INK: Rgb = [40, 40, 40];
const GREY: Rgb = [150, 150, 150];

/** Three upright strokes, as high as a third of a cell. */
const isCode = (u: number, v: number) => v >= 12 && v < 24 && u > 6 && u < 30 && u % 8 < 3;

/** A small chart on a screen whose pixels beat with the camera's in bent stripes. */
const screen = (hasLines: boolean) =>
  paint(WIDTH, HEIGHT, (x, y) => {
    const [column, row] = [Math.floor((x - LEFT) / CELL), Math.floor((y - TOP) / CELL)];
    if (Math.min(column, row) < 0 || column >= COLS || row >= ROWS) {
      const light = 205 + 40 * Math.sin(Math.hypot(x, 1.4 * y) / 3.7);
      return [light, light, light];
    }
    const [u, v] = [(x - LEFT) % CELL, (y - TOP) % CELL];
    if (isCode(u, v)) return INK;
    return u === 0 || (hasLines && v === 0) ? GREY : WHITE;
  });

test.each([
  ['by its lines', true],
  ['by the rows of its codes, which begin and end a third of a cell from its sides', false],
])('a small chart is found %s', async (_, hasLines) => {
  const ctx = createContext({ ...nodeHost, env: {} });
  const found = await findInParts(ctx, await getSessions(ctx), screen(hasLines));
  for (const [axis, start] of [['X', LEFT] as const, ['Y', TOP] as const]) {
    const [pitch, phase] = found?.axes[axis] ?? [0, 0];
    expect(pitch).toBeCloseTo(CELL, 0);
    expect(phaseDistance(phase, start, CELL)).toBeLessThan(CELL / 12);
  }
});

import { expect, test } from 'vitest';
import { createContext } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import type { Span } from '../../geometry/axis.ts';
import { nodeHost } from '../../node/host.ts';
import { growToFarBeads } from './far-beads.ts';
import { drawWithKey } from './testing.ts';

test('beads beyond empty columns and rows are the chart’s, but a key beyond them is not', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const { picture, lattice, chart } = drawWithKey({ lines: null, paper: [255, 255, 255] });
  const { rgb, w } = picture;
  const clear = ([left, right]: Span, [top, bottom]: Span) => {
    for (
      let y = lattice.Y.origin + top * lattice.Y.pitch;
      y < lattice.Y.origin + bottom * lattice.Y.pitch;
      y++
    )
      rgb.fill(
        255,
        3 * (y * w + lattice.X.origin + left * lattice.X.pitch),
        3 * (y * w + lattice.X.origin + right * lattice.X.pitch),
      );
  };
  const [columns, rows] = [chart.X[1] + 1, chart.Y[1] + 1];
  clear([12, 16], [0, rows]);
  clear([0, columns], [3, 6]);
  expect(await growToFarBeads(cell, picture, lattice, { X: [0, 11], Y: [6, rows - 1] })).toEqual(chart);
});

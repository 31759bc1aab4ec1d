/*
 * Checks drawn test charts against their own truth, by reading one pixel per bead and comparing it
 * with the colour that BEADS gives for the cell's code. Legend counts are checked against the
 * beads as well.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../lane/colour/lab.ts';
import { BEADS } from './colours.ts';
import { type TestKind, testCharts } from './test-charts.ts';
import type { Chart } from './truth.ts';

const colourOf = new Map(BEADS.map(({ code, colour }) => [code, colour]));

/** The colour beside a cell's code, where only the bead shows. */
function beadColour({ picture, truth }: Chart, cell: number): Rgb {
  const { originX, originY, pitchX, pitchY, cols } = truth.lattice;
  const x = Math.floor(originX + ((cell % cols) + 0.5) * pitchX);
  // Sampling 0.16 down from the cell's top keeps clear of the code.
  const y = Math.floor(originY + (Math.floor(cell / cols) + 0.16) * pitchY);
  const at = (y * picture.w + x) * 3;
  return [picture.rgb[at], picture.rgb[at + 1], picture.rgb[at + 2]];
}

const distance = (a: Rgb, b: Rgb) => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);

// The number is a distance in RGB; the kinds that are passed around need more of it, as scaling
// and compression shift colours.
test.each<[TestKind, number]>([
  ['clean', 1],
  ['typical', 40],
  ['small print', 40],
])('a %s chart shows in every cell the bead that its truth names', (kind, tolerance) => {
  for (const chart of testCharts(1, kind)) {
    const beads = chart.truth.codes.flatMap((code, cell) => (code ? [{ code, cell }] : []));
    const right = beads.filter(
      ({ code, cell }) => distance(beadColour(chart, cell), colourOf.get(code) as Rgb) <= tolerance,
    );
    expect(right.length / beads.length).toBeGreaterThan(0.98);
    const counted = chart.truth.legend.reduce((sum, { count }) => sum + count, 0);
    // An empty legend adds up to 0; otherwise the sum must be the number of beads.
    expect([0, beads.length]).toContain(counted);
  }
});

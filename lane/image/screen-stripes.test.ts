/*
 * Checks stripe removal and stripe detection on a painted chart whose wave strength is the only
 * thing that varies: removal must flatten the paper yet keep the bead's colour, and detection must
 * tell strong waves from none and from a half-striped picture.
 */
import { expect, test } from 'vitest';
import { paint } from '../lattice/testing.ts';
import { showsStripes, withoutStripes } from './screen-stripes.ts';

const [W, H] = [240, 200];
const isBead = (x: number, y: number) => x >= 80 && x < 140 && y >= 60 && y < 120;

/** A yellow bead on white paper; a screen's pixels beat with the camera's red and blue ones, by turns. */
const chart = (stripes: number) =>
  paint(W, H, (x, y) => {
    // One wave spans about 11 pixels along a row (2π × 1.8), and slants by a pixel every three
    // rows.
    const beat = stripes * Math.sin((x + y / 3) / 1.8);
    return isBead(x, y) ? [190 + beat, 170, 50 - beat / 2] : [200 + beat, 200, 200 - beat];
  });

/**
 * Row 30, columns 10 to 59, holds paper only, so the range covers several whole waves and no bead
 * edge.
 */
const unrest = ({ rgb }: { rgb: Uint8Array }, channel: number): number => {
  const row = Array.from({ length: 50 }, (_, x) => rgb[3 * (30 * W + 10 + x) + channel]);
  return Math.max(...row) - Math.min(...row);
};

test('a photographed screen loses its coloured stripes, and its beads keep their colours', () => {
  const screen = chart(40);
  const clean = withoutStripes(screen);
  // Strength 40 swings red and blue between about 160 and 240; green carries no wave.
  expect([0, 2].map((channel) => unrest(screen, channel) > 70)).toEqual([true, true]);
  for (const channel of [0, 1, 2]) expect(unrest(clean, channel)).toBeLessThan(20);
  // The bead's centre.
  const [red, green, blue] = clean.rgb.subarray(3 * (90 * W + 110));
  expect(Math.abs(red - 190)).toBeLessThan(12);
  expect(green).toBe(170);
  expect(Math.abs(blue - 50)).toBeLessThan(12);
});

test('only stripes all over a picture are a screen’s', () => {
  expect(showsStripes(chart(40))).toBe(true);
  expect(showsStripes(chart(0))).toBe(false);
  const striped = chart(40);
  // Rows 100 and below become flat grey.
  const half = { ...striped, rgb: striped.rgb.map((value, i) => (i < striped.rgb.length / 2 ? value : 200)) };
  expect(showsStripes(half)).toBe(false);
});

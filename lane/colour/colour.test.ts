import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { PALETTES } from '../palettes.ts';
import { beadName, normCode, printedCode } from './codes.ts';
import { isColourTooWeak } from './family.ts';
import { gateDistance, gateLab } from './gate-distance.ts';
import { hueApart, hueDegrees, hueDegreesOf } from './hue.ts';
import { closestBead } from './nearest.ts';

test('codes are compared without case and zeros; two letters are no code', () => {
  expect(['H07', 'h7', 'H007', 'A00', 'ZG1', 'H 7', ''].map(normCode)).toEqual([
    'H7',
    'H7',
    'H7',
    'A0',
    null,
    null,
    null,
  ]);
  expect([printedCode(7, 5, true), printedCode(7, 5, false), printedCode(15, 12, true)]).toEqual([
    'H05',
    'H5',
    'Z12',
  ]);
});

test('what the cell models make of two letters names the bead', () => {
  expect(['Z61', 'Z68', 'Z69', 'A6'].map(beadName)).toEqual(['ZG1', 'ZG8', 'Z69', 'A6']);
});

test('the colour of gates has its own white', () => {
  const [lightness, a, b] = gateLab(255, 255, 255);
  expect(lightness).toBeCloseTo(100, 10);
  expect([a, b]).toEqual([expect.closeTo(0.0053, 4), expect.closeTo(-0.0104, 4)]);
  expect(gateDistance([0, 0, 0], [255, 255, 255])).toBeCloseTo(100, 4);
});

test('hues, and their distance the short way round', () => {
  expect(
    [
      [200, 190, 180],
      [255, 0, 0],
      [0, 255, 0],
      [255, 0, 255],
    ].map((c) => hueDegrees(c as [number, number, number])),
  ).toEqual([null, 0, 120, 300]);
  const [code, hue] = ['F8', hueDegreesOf('F8') as number];
  expect(hue).toBeGreaterThan(340);
  expect(hueApart([255, 30, 0], code)).toBeCloseTo(360 - hue + (hueDegrees([255, 30, 0]) as number), 10);
  expect(hueApart([9, 9, 9], code)).toBeNull();
});

test('the nearest bead is the first in the palette on ties, and remembering it changes no answer', () => {
  const ctx = testContext({ CARB_CACHE_MAX: '2' });
  const c6 = closestBead(ctx, 0x94, 0xbf, 0xe2);
  expect(c6).toEqual({ code: 'C6', distance: 0 });
  expect(closestBead(ctx, 0x94, 0xbf, 0xe2)).toBe(c6);
  closestBead(ctx, 0, 0, 0);
  closestBead(ctx, 1, 0, 0);
  expect(closestBead(ctx, 0x94, 0xbf, 0xe2)).toEqual(c6);
});

test('colour abstains only between beads that look alike, and only when asked to', () => {
  const twins = ['A1', 'C6'] as const;
  const abstains = (env: Record<string, string>, from: string, to: string) =>
    isColourTooWeak(testContext(env), from, to);
  expect(abstains({}, ...twins)).toBe(false);
  expect(abstains({ LEG_FAM_GATE: '1' }, ...twins)).toBe(true);
  expect(abstains({ LEG_FAM_GATE: '1', LEG_FAM_METRIC: 'cie00' }, ...twins)).toBe(true);
  expect(abstains({ LEG_FAM_GATE: '1', LEG_FAM_MODE: 'pair' }, ...twins)).toBe(false);
  expect(abstains({ LEG_FAM_GATE: '1', LEG_FAM_MODE: 'pair' }, 'C6', 'ZG6')).toBe(true);
  expect(abstains({ LEG_FAM_GATE: '1', LEG_FAM_DE: '0' }, ...twins)).toBe(false);
  expect(abstains({ LEG_FAM_GATE: '1' }, 'Z99', 'C6')).toBe(false);
});

test('the engine takes C6 for the blue that charts print', () => {
  expect(PALETTES.mard.find(({ name }) => name === 'C6')?.hex).toBe('#94BFE2');
});

/*
 * Checks which paints `assignPaints` hands out, that it gives none twice, and how colours and
 * presets are named and ordered.
 */
import { expect, test } from 'vitest';
import { hexToRgb } from '../../lane/colour/lab.ts';
import { PRESETS, shortColourLabel } from './four-colours.ts';
import { assignPaints, CRAYONS, paintName, STANDARD_PAINTS } from './paints.ts';

// In the first row both colours count as black. #0A0A0A has the lower luma and takes 象牙黑, although
// #252525 matches that paint exactly and must settle for the nearest one left, 凡戴克棕.
test.each([
  ['the darker of two blacks', ['#252525', '#0A0A0A'], ['凡戴克棕', '象牙黑']],
  ['the lighter of two whites', ['#FCFCFA', '#FFFFFF'], ['米白', '铛白']],
  ['the nearest first among greys', ['#969696', '#9C948A'], ['冷灰', '暖灰']],
  ['its nearest', ['#FF5E10', '#0047AB', '#F5C5A8'], ['橘红', '钴蓝', '肉色']],
])('paints go to %s', (_, colours, names) => {
  expect(assignPaints(colours.map(hexToRgb)).map(({ name }) => name)).toEqual(names);
});

test('every colour gets a paint of its own, however many look alike', () => {
  // Their rule for greys offers three paints only, so at least 21 of these fall through to the
  // last rule, which offers the whole table.
  const alike = Array.from({ length: 24 }, (_, step): [number, number, number] => [150 + step, 150, 150]);
  expect(new Set(assignPaints(alike)).size).toBe(24);
});

test('colours have names, and presets begin with the darkest', () => {
  // A red of 85 makes #5566A8 蓝紫, while #3366CC with 51 stays 蓝.
  const words = ['#2B2B2B', '#5566A8', '#C84545', '#FF6B6B', '#FFD700', '#8BC34A', '#9B59B6', '#3366CC'];
  expect(words.map(shortColourLabel)).toEqual(['暗', '蓝紫', '红', '橙', '黄', '绿', '紫', '蓝']);
  const named = PRESETS.map(({ name, colours }) => [name, ...colours.map((hex) => paintName(CRAYONS, hex))]);
  expect(named).toContainEqual(['复古', '暖黑', '深咖', '暗红', '焦糖']);
  expect(named).toContainEqual(['明艳', '钴蓝', '草绿', '玫瑰', '鹅黄']);
  expect([CRAYONS.length, STANDARD_PAINTS.length]).toEqual([24, 37]);
});

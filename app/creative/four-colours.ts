/*
 * Supplies colours for four-colour pictures. Presets and random picks both come out of CRAYONS and
 * pass through `darkestFirst`; the replacements are plain hex values, which `shortColourLabel` can
 * put into a word.
 */
import { hexToRgb } from '../../lane/colour/lab.ts';
import { luma } from '../pattern/colour.ts';
import { CRAYONS } from './paints.ts';

interface Preset {
  name: string;
  /** Darkest first, as the slots are. */
  colours: string[];
}

/**
 * Sorts in place, so it needs an array of its own; both callers pass a fresh one from `map`.
 */
const darkestFirst = (colours: string[]): string[] =>
  colours.sort((one, other) => luma(...hexToRgb(one)) - luma(...hexToRgb(other)));

/**
 * The numbers are positions in CRAYONS, so reordering that table changes the presets.
 */
const preset = (name: string, crayons: number[]): Preset => ({
  name,
  colours: darkestFirst(crayons.map((number) => CRAYONS[number].hex)),
});

export const PRESETS = [
  preset('暖色调', [3, 7, 1, 5]),
  preset('冷色调', [13, 14, 16, 19]),
  preset('复古', [5, 10, 20, 21]),
  preset('清新', [2, 8, 14, 23]),
  preset('中性', [0, 19, 20, 21]),
  preset('明艳', [2, 7, 12, 22]),
];

const GROUP = 6;

/** One crayon of each group: yellows, reds, blues and the dark ones. */
export function randomColours(): string[] {
  // Group 2, for instance, draws from positions 12 to 17.
  return darkestFirst(
    [0, 1, 2, 3].map((group) => CRAYONS[group * GROUP + Math.floor(Math.random() * GROUP)].hex),
  );
}

export const REPLACEMENTS = [
  ...['#111111', '#000000', '#333333', '#3366CC', '#1a3a8a', '#4488EE', '#CC3333', '#E74C3C'],
  ...['#C0392B', '#FF6B6B', '#F4F4F4', '#FFFFFF', '#FFD700', '#FF8C00', '#8BC34A', '#9B59B6'],
];

/** A colour in a word, for those that no crayon has. */
export function shortColourLabel(hex: string): string {
  // The first test that fits wins: #FF6B6B has a green of 107 and is 橙 before its blue is looked
  // at.
  const [red, green, blue] = hexToRgb(hex);
  const sum = red + green + blue;
  if (sum < 60) return '黑';
  if (sum > 700) return '白';
  if (sum < 180) return '暗';
  if (Math.max(red, green, blue) - Math.min(red, green, blue) < 30) return '灰';
  if (red > green && red > blue) {
    if (green > 150) return '黄';
    if (green > 80) return '橙';
    return blue > 120 ? '粉' : '红';
  }
  if (green > red && green > blue) return '绿';
  if (blue > red && blue > green) {
    if (red > 150) return '紫';
    return red > 80 ? '蓝紫' : '蓝';
  }
  // Reached only when two channels tie for the largest, as in #808000, which gives 棕.
  return red > 120 && green > 100 && blue < 80 ? '棕' : '色';
}

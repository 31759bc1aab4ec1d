/*
 * Makes up the short texts that are printed on a chart, codes and quantities for legends and sizes
 * and totals for titles. Nothing is kept between calls: each choice comes from the Random passed
 * in, so a text depends only on that stream's state, and one more or one fewer draw shifts all
 * that follow.
 */
import { LETTERS } from '../../lane/colour/codes.ts';
import type { Random } from './random.ts';

const OTHERS = ['颗', '个', '粒', ':', '-', '=', '*', '/', '色'];

const code = (random: Random): string => {
  const letter = random.pick(LETTERS);
  const number = random.chance(0.4) ? random.whole(1, 9) : random.whole(1, 99);
  // Padding only shows on one-digit numbers: 7 may become 07, while 12 stays 12.
  return letter + String(number).padStart(random.chance(0.25) ? 2 : 1, '0');
};

/**
 * `size` spreads evenly over doublings, so 1 to 9 comes up about as often as 100 to 999.
 */
const quantity = (random: Random): string => String(Math.floor(random.size(1, 9999)));

/** What stands in a legend's lines. */
export function legendPhrase(random: Random): string {
  // Drawn before the kind is known, so even a bare code uses up these two choices.
  const count = quantity(random);
  const times = random.pick(['x', '×', 'X']);
  // The weights add up to 100, so each reads as a percentage.
  const kind = random.weighted({ code: 34, times: 20, count: 14, brackets: 16, beside: 10, other: 6 });
  if (kind === 'code') return code(random);
  if (kind === 'times') return `${times}${random.chance(0.2) ? ' ' : ''}${count}`;
  if (kind === 'count') return count + (random.chance(0.15) ? random.pick(OTHERS) : '');
  if (kind === 'brackets') {
    const named = random.chance(0.8) ? code(random) + random.pick(['', ' ']) : '';
    return `${named}(${count})`;
  }
  if (kind === 'beside')
    return code(random) + random.pick([' ', '  ', '    ', ` ${times}`, ': ', ' - ']) + count;
  return random.pick(['', '', random.pick(OTHERS), random.pick(OTHERS) + random.pick(OTHERS), '(', 'x']);
}

/** What stands above a chart, and parts of it. */
export function titlePhrase(random: Random): string {
  const size = `${random.whole(10, 150)}${random.pick(['x', '×', 'X'])}${random.whole(10, 150)}`;
  const colours = `${random.whole(2, 60)}色`;
  const total = `${Math.floor(random.size(20, 15_000))}颗`;
  return random.pick([
    `[${size}/${colours}/共${total}]`,
    `${size} ${colours} 共 ${total}`,
    total,
    `共${total}`,
    size,
    `拼豆图纸 ${size}`,
    colours,
  ]);
}

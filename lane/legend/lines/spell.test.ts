/*
 * Two readings of the same hand-made probabilities are compared: the top character of each step,
 * and the text whose spellings add up to the most.
 */
import { expect, test } from 'vitest';
import { CHARACTERS, likelyEntries, spell } from './spell.ts';

/** What a line shows step by step: each character with its probability, "_" for none. */
function steps(...seen: Record<string, number>[]): Float32Array {
  const shares = new Float32Array(seen.length * CHARACTERS.length);
  for (const [step, characters] of seen.entries()) {
    for (const [character, share] of Object.entries(characters)) {
      // Characters left out stay at 0.
      shares[step * CHARACTERS.length + CHARACTERS.indexOf(character)] = share;
    }
  }
  return shares;
}

const likeliest = (shares: Float32Array) => [...likelyEntries(shares)].sort((a, b) => b[1] - a[1])[0][0];

// In the second case “x86” has one way, 0.9 × 0.4 = 0.36, while “x8” adds a pause and a longer 8,
// 2 × 0.9 × 0.3 = 0.54.
test.each([
  ['a speck that no legend prints', [{ B: 1 }, { '?': 0.6, _: 0.4 }, { '1': 1 }], 'B?1', 'B1'],
  [
    'a digit that may be one more, or go on',
    [{ x: 1 }, { '8': 0.9, '6': 0.1 }, { '6': 0.4, _: 0.3, '8': 0.3 }],
    'x86',
    'x8',
  ],
  ['two equal digits', [{ A: 1 }, { '1': 1 }, { _: 1 }, { '1': 1 }], 'A11', 'A11'],
])('a line with %s', (_, seen, atFirst, expected) => {
  const shares = steps(...(seen as Record<string, number>[]));
  expect([spell(shares).text, likeliest(shares)]).toEqual([atFirst, expected]);
});

/*
 * Checks that a drawn chip is found with exact edges and colour, and what is kept when a chip's
 * readings differ.
 */
import { expect, test } from 'vitest';
import { agreedReading, chipColour, findMissedChips } from './missed-chips.ts';

test('a small chip is found and keeps its own colour', () => {
  const [w, h] = [60, 30];
  const rgb = new Uint8Array(w * h * 3).fill(255);
  for (let y = 10; y < 19; y++) for (let x = 20; x < 31; x++) rgb.set([200, 30, 40], (y * w + x) * 3);
  const image = { rgb, w, h };
  const chips = findMissedChips(image, { rows: [{ by0: 5, by1: 25 }] }, []);
  expect(chips).toEqual([{ x0: 20, x1: 30, y0: 10, y1: 18 }]);
  expect(chipColour(image, chips[0])).toEqual([200, 30, 40]);
});

// F11(29) and F11(2 share only the code, so the quantity stays null; K3 and K8 tie, and the first
// one wins.
test.each([
  [['M12(8)', 'M12(8)', 'M1', ''], { code: 'M12', qty: 8 }],
  [['F11(29)', 'F11(2', '', ''], { code: 'F11', qty: null }],
  [['F11(29)', 'F1(2', '', ''], null],
  [['K3', 'K8', '', ''], { code: 'K3', qty: null }],
])('of a chip read as %j holds what two readings agree on', (texts, agreed) => {
  expect(agreedReading(texts)).toEqual(agreed);
});

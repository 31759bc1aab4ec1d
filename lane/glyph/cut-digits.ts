import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import type { InkMask } from './ink.ts';

const MOST_DIGITS = 4;

/**
 * Parts a box of merged digits, each about `digitWidth` columns wide, at the columns with least ink. A cut lies at most
 * `reach` columns from where digits of one width would end.
 */
export function cutDigits({ ink, w }: InkMask, box: PixelBox, digitWidth: number, reach: number): PixelBox[] {
  const { w: width } = boxSize(box);
  const inked = Array.from({ length: width }, (_, column) => {
    let count = 0;
    for (let y = box.y0; y <= box.y1; y++) if (ink[y * w + box.x0 + column]) count++;
    return count;
  });
  const digits = Math.min(MOST_DIGITS, Math.max(2, Math.round(width / digitWidth)));
  const ends: number[] = [];
  for (let digit = 1; digit < digits; digit++) {
    const first = Math.max(1, Math.floor((digit * width) / digits) - reach);
    const last = Math.min(width - 2, first + 2 * reach);
    let cut = first;
    for (let column = first; column <= last; column++) if (inked[column] < inked[cut]) cut = column;
    ends.push(cut);
  }
  return [...ends, width].flatMap((end, i) => {
    const start = i ? ends[i - 1] : 0;
    return end > start ? [{ ...box, x0: box.x0 + start, x1: box.x0 + end - 1 }] : [];
  });
}

/*
 * Runs the check for shortened pictures on real JPEG and PNG files from disk.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { isCutShort } from './cut-short.ts';

test.each(['cat.jpg', 'sunset.jpg', 'sticker.png', 'strawberry-pixels.png'])(
  '%s is whole, also with something behind it, and not when its end is missing',
  (name) => {
    const file = new Uint8Array(readFileSync(new URL(`../../host/phone/album/${name}`, import.meta.url)));
    expect(isCutShort(file)).toBe(false);
    expect(isCutShort(new Uint8Array([...file, 1, 2, 3]))).toBe(false);
    // Keeps the first 60 per cent, so 600 of 1000 bytes; `slice` drops a fraction of a byte.
    expect(isCutShort(file.slice(0, file.length * 0.6))).toBe(true);
  },
);

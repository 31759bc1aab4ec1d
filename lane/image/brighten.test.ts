/*
 * Pictures with a thin strip of paper on top are brightened, and one value of ground and paper
 * each is compared.
 */
import { expect, test } from 'vitest';
import { brightened } from './brighten.ts';

/** Dark ground with a little paper. */
const picture = (ground: number, paper: number) => {
  const [w, h] = [200, 200];
  const rgb = Uint8Array.from({ length: 3 * w * h }, (_, i) => (i < 0.03 * 3 * w * h ? paper : ground));
  return { rgb, w, h };
};

// Paper at 80 becomes 235, so ground at 40 becomes 117.5, cut to 117. Paper at 255 is bright
// enough, and black offers nothing to scale by.
test.each([
  ['a sheet by lamplight', picture(40, 80), [117, 235]],
  ['a dark page with white print', picture(40, 255), [40, 255]],
  ['a black picture', picture(0, 0), [0, 0]],
])('%s shows white as white', (_, { rgb, w, h }, [ground, paper]) => {
  const { rgb: bright } = brightened({ rgb, w, h });
  expect([bright[bright.length - 1], bright[0]]).toEqual([ground, paper]);
});

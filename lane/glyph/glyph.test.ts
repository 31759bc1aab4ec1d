/*
 * Small pictures written by hand go through the glyph code, from cutting a cell out of print to
 * scoring batches of crops, and exact results are compared. Cells are summed up by `drawn` as the
 * span of their columns and rows and the levels in them, so an expectation reads as a place rather
 * than 3072 bytes. Ink masks come from rows of text or a rule on x and y, badges from `block`, and
 * a fake model stands in for scoring.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { badgeCodeCell } from './badge.ts';
import { glyphCell } from './glyph-cell.ts';
import { scoreLargeCells } from './hi64.ts';
import { inkComponents, maxLineRun, otsuLevel, purgeWatermark } from './ink.ts';

/** Columns and rows of everything that isn't white, and the levels found there. */
function drawn(cell: Uint8Array | null) {
  if (!cell) return null;
  // One channel is enough to tell ink, as `paint` writes the same grey to all three.
  const pixels = Array.from({ length: 1024 }, (_, i) => i).filter((i) => cell[i * 3] < 255);
  const columns = pixels.map((i) => i % 32);
  const rows = pixels.map((i) => i >> 5);
  return {
    x: [Math.min(...columns), Math.max(...columns)],
    y: [Math.min(...rows), Math.max(...rows)],
    levels: [...new Set(pixels.map((i) => cell[i * 3]))],
  };
}

/** A mask from rows of text; "#" is ink. */
const mask = (...rows: string[]) => Uint8Array.from(rows.join(''), (c) => Number(c === '#'));

test('a glyph fills 20 pixels, centred, grey where ink covers a pixel partly', () => {
  const cellOf = (w: number, h: number, ink: ArrayLike<number>) =>
    drawn(glyphCell({ ink, w }, { x0: 0, x1: w - 1, y0: 0, y1: h - 1 }));
  // One pixel grows to 20, and (32 - 20) >> 1 leaves 6 white columns before it: 6 to 25.
  expect(cellOf(1, 1, [1])).toEqual({ x: [6, 25], y: [6, 25], levels: [0] });
  // Rows alternate between paper and ink. At scale 0.5 each drawn pixel covers 2 × 2 printed ones,
  // half of them ink, and 127.5 rounds to 128.
  const striped = Uint8Array.from({ length: 400 }, (_, i) => Math.floor(i / 40) % 2);
  expect(cellOf(40, 10, striped)).toEqual({ x: [6, 25], y: [13, 17], levels: [128] });
  // The scale is 20 / 7, so 3 columns become 8.57, rounded to 9, from (32 - 9) >> 1 = 11 on. The
  // last one would reach past the box; it is clipped there, or paper would turn it grey.
  expect(cellOf(3, 7, new Uint8Array(21).fill(1))).toEqual({
    x: [11, 19],
    y: [6, 25],
    levels: [0],
  });
});

test('ink is parted from paper at the first best level', () => {
  const counts = (levels: number[]) => Array.from({ length: 256 }, (_, i) => Number(levels.includes(i)));
  // Every level from 50 to 199 parts the two equally well, and the first is kept. With one level
  // or none there are no two sides to compare, so the starting value 128 stays.
  expect([[50, 200], [7], []].map((levels) => otsuLevel(counts(levels)))).toEqual([50, 128, 128]);
});

// Pixels are numbered through the rows. In the third case 2 and 6 would seem to touch if the empty
// row between them weren't heeded. In the last, two arms start as separate runs and are joined by
// the third row, whose pixels then follow theirs in one list.
test.each([
  ['a corner only is two components', ['##.', '..#'], false, [[0, 1], [5]]],
  ['a corner is one where corners count', ['##.', '..#'], true, [[0, 1, 5]]],
  ['the edges of two rows is apart', ['..#', '...', '#..'], true, [[2], [6]]],
  [
    'a bow below is one',
    ['#.#.#', '#.#.#', '###.#'],
    false,
    [
      [0, 2, 5, 7, 10, 11, 12],
      [4, 9, 14],
    ],
  ],
])('ink that touches by %s', (_, rows, diagonal, components) => {
  const found = inkComponents(mask(...rows), rows[0].length, rows.length, diagonal);
  expect(found.map(({ pts }) => [...pts])).toEqual(components);
});

// Shares are of the width of 20: a stroke of 12 pixels gives 0.6. Columns aren't walked downwards,
// so a full one counts as a run of 1, which is 0.05.
test.each([
  ['a row', (_: number, y: number) => y === 3, 1],
  ['a column', (x: number) => x === 7, 0.05],
  ['a stroke down', (x: number, y: number) => x === y + 2 && y < 12, 0.6],
  ['a stroke up', (x: number, y: number) => x === 19 - y && y < 12, 0.6],
])('the longest run of %s', (_, ink, share) => {
  const pixels = Uint8Array.from({ length: 400 }, (_, i) => Number(ink(i % 20, Math.floor(i / 20))));
  expect(maxLineRun(pixels, 20, 20)).toBe(share);
});

test('specks and flat strokes are cleared, dots and short bars stay', () => {
  // Four pixels at the left are a speck, but those at the right hang on two more and reach six.
  // The block is 11 wide and three rows high, so it isn't flat.
  const rows = [
    '####..........####',
    '..............##..',
    '###########.......',
    '###########.......',
    '###########.......',
  ];
  // The empty row keeps the bar of 12 apart; joined to the block it would be too high to count as
  // flat.
  const ink = mask(...rows, '.'.repeat(18), '############......');
  purgeWatermark(ink, 18, 7);
  expect(ink).toEqual(
    mask('..............####', '..............##..', ...rows.slice(2), '.'.repeat(18), '.'.repeat(18)),
  );
});

/** A block of 40 × 30 pixels of `ground` with `glyph` drawn on it in `ink`. */
function block(ground: number, ink: number, glyph: (x: number, y: number) => boolean) {
  const rgb = new Uint8Array(40 * 30 * 3).fill(ground);
  for (let i = 0; i < 1200; i++) if (glyph(i % 40, Math.floor(i / 40))) rgb.fill(ink, i * 3, i * 3 + 3);
  // Real ink is never of one tone only, and the threshold relies on it.
  rgb.fill(ink + Math.sign(ground - ink) * 10, 0, 3);
  return badgeCodeCell(testContext(), { rgb, w: 40, h: 30 }, { x0: 0, x1: 39, y0: 0, y1: 29 });
}
/** An H of 10 × 10 pixels. */
const code = (x: number, y: number) =>
  x >= 10 && x < 20 && y >= 3 && y < 13 && (x < 12 || x > 17 || y === 7 || y === 8);
const quantity = (x: number, y: number) => y > 20 && y < 28 && x > 4 && x < 30;

test('a badge’s code is cut out above its quantity, light on dark or dark on light', () => {
  const light = block(60, 250, (x, y) => code(x, y) || quantity(x, y));
  expect(drawn(light)).toEqual({ x: [4, 27], y: [4, 27], levels: [0] });
  // The whole cell is compared, so no trace may remain of which side was lighter.
  expect(block(140, 0, (x, y) => code(x, y) || quantity(x, y))).toEqual(light);
});

test('a badge without a code gives nothing', () => {
  expect(block(60, 250, () => false)).toBeNull();
  const rule = (x: number, y: number) => x >= 10 && x < 30 && y >= 5 && y < 9;
  expect(block(60, 250, rule)).toBeNull();
  // A frame one pixel thick with nothing inside, as against the solid bar above.
  const emptyRing = (x: number, y: number) =>
    x >= 5 && x < 29 && y >= 2 && y < 14 && (x === 5 || x === 28 || y === 2 || y === 13);
  expect(block(60, 250, emptyRing)).toBeNull();
});

test.each([
  [2048, undefined, [2048]],
  [2049, undefined, [512, 512, 512, 512, 1]],
  [2049, '0', [512, 512, 512, 512, 1]],
  [2049, '2000', [2000, 49]],
  [0, undefined, []],
])('%i crops with chunk %s run as %j', async (count, chunk, expected) => {
  const sizes: number[] = [];
  const model = {
    async run({ img }: Record<string, { data: Float32Array; dims: readonly number[] }>) {
      const n = img.dims[0];
      sizes.push(n);
      // Each run fills its scores with its own number, so the last score tells how many runs there
      // were and that they were joined in order.
      const of = (classes: number) => ({
        data: new Float32Array(n * classes).fill(sizes.length),
        dims: [n, classes],
      });
      return { letter: of(16), num: of(100), len: of(2) };
    },
  };
  const crop = new Uint8Array(64 * 64 * 3);
  const scores = await scoreLargeCells(testContext({ LEG_HI_CHUNK: chunk }), model, Array(count).fill(crop));
  expect(sizes).toEqual(expected);
  expect(scores.letters).toHaveLength(count * 16);
  expect(scores.letters.at(-1)).toBe(expected.length || undefined);
  // The model gives no "blank", hence null. Without crops there is no run that could lack it, and
  // the result is an empty list instead.
  expect(scores.blank).toEqual(count ? null : new Float32Array());
});

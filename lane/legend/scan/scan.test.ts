/*
 * Checks scanLegend end to end on drawn pictures, with a fake reader in place of a model. Each
 * block carries a black bar whose width the fake turns into a code, so an expected code such as
 * A12 tells which block was cropped and read. The helper paints the blocks, runs the scan with the
 * settings that a test gives and returns the codes in item order. Each test compares two runs that
 * differ in a single setting.
 */
import { expect, test } from 'vitest';
import { LETTER_CLASSES, NUMBER_CLASSES } from '../../cells/model.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { testContext } from '../../core/testing.ts';
import { scanLegend } from './scan.ts';
import type { LegendScanOptions } from './state.ts';

const W = 420;
const H = 200;
const loc = { originX: 0, originY: 0, pitchX: 10, pitchY: 10, cols: 1, rows: 1 };

/** Reads a black bar as "A" and its width in pixels; a cell without one as empty. */
const barReader = (widthOf = (columns: number) => columns): ModelSession => ({
  run: async ({ img: { data, dims } }) => {
    const [n, , h, w] = dims;
    const letter = new Float32Array(n * LETTER_CLASSES);
    const num = new Float32Array(n * NUMBER_CLASSES);
    const blank = new Float32Array(2 * n);
    for (let cell = 0; cell < n; cell++) {
      // Looks at the first of a cell's three colour planes only; one dark pixel is enough for a
      // column to count.
      const isInked = (x: number) =>
        Array.from({ length: h }, (_, y) => data[(3 * cell * h + y) * w + x]).some((level) => level < 0.1);
      const columns = Array.from({ length: w }, (_, x) => x).filter(isInked).length;
      letter[cell * LETTER_CLASSES] = 9;
      num[cell * NUMBER_CLASSES + widthOf(columns)] = 9;
      // An inked cell scores at index 0 of its pair, an empty one at index 1, since Number(!0) is
      // 1.
      blank[2 * cell + Number(!columns)] = 9;
    }
    const tensor = (values: Float32Array) => ({ data: values, dims: [n, values.length / n] });
    return {
      letter: tensor(letter),
      num: tensor(num),
      len: tensor(new Float32Array(2 * n)),
      blank: tensor(blank),
    };
  },
});

/** Blocks of 40 × 30 pixels, 60 apart, each with a bar of its own width. */
type Block = readonly [column: number, row: number, bar: number, colour: Rgb];

async function scan(blocks: readonly Block[], env: Record<string, string>, options: LegendScanOptions = {}) {
  const rgb = new Uint8Array(W * H * 3).fill(255);
  const fill = (x0: number, y0: number, w: number, h: number, colour: Rgb) => {
    for (let y = y0; y < y0 + h; y++) for (let x = x0; x < x0 + w; x++) rgb.set(colour, (y * W + x) * 3);
  };
  for (const [column, row, bar, colour] of blocks) {
    fill(20 + column * 60, 30 + row * 50, 40, 30, colour);
    // The bar starts 10 pixels inside a block 40 wide, so it must stay narrower than 30 to keep
    // block colour on both sides.
    fill(30 + column * 60, 40 + row * 50, bar, 10, [0, 0, 0]);
  }
  const found = await scanLegend(
    testContext(env),
    { codes: barReader(), grid: null },
    { rgb, w: W, h: H },
    { loc, codes: [] },
    { region: { y0: 0, y1: H }, ...options },
  );
  return found?.itemsArr?.map(({ ocr }) => ocr);
}

const GREY: Rgb = [150, 150, 150];
/** Too near to paper to be found as a block. */
const PALE: Rgb = [252, 240, 240];
const fullRow = [0, 1, 2, 3, 4].map((column): Block => [column, 0, 5 + column, GREY]);

test('a row with one visible block has the others where a full row has them', async () => {
  // Columns 2 and 4 stay empty and must yield no item. The pale blocks' sum, 252 + 240 + 240 =
  // 732, is just under the 743 from which lookInto counts a pixel as paper.
  const sparse: Block[] = [
    [0, 1, 11, GREY],
    [1, 1, 12, PALE],
    [3, 1, 14, PALE],
  ];
  const full = ['A5', 'A6', 'A7', 'A8', 'A9'];
  expect(await scan([...fullRow, ...sparse], { LCB_OFF: '1' })).toEqual([...full, 'A11']);
  const withSlots = await scan([...fullRow, ...sparse], { LCB_OFF: '1', LEG_XSLOT: '1' });
  expect(withSlots).toEqual([...full, 'A11', 'A12', 'A14']);
});

test('a closer reading that most crops agree on replaces a code', async () => {
  const closer = barReader(() => 20);
  const env = { LCB_OFF: '1', LEG_SCAN64: '0' };
  // Without a watermark or LEG_HIREAD_ALL no confirmation runs, and LEG_SCAN64 at 0 keeps the
  // closer reader from voting.
  expect(await scan(fullRow.slice(0, 3), env, { sessHi: closer })).toEqual(['A5', 'A6', 'A7']);
  const again = await scan(fullRow.slice(0, 3), { ...env, LEG_HIREAD_ALL: '1' }, { sessHi: closer });
  // Confirmation comes after duplicates were resolved, so three blocks can end up sharing one
  // code.
  expect(again).toEqual(['A20', 'A20', 'A20']);
});

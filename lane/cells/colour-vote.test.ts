import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import { testContext } from '../core/testing.ts';
import { recognizeCells } from './read.ts';
import { inkedCell, readingModel } from './testing.ts';

const F19: Rgb = [193, 68, 74];
const F13: Rgb = [243, 87, 68];

/** Ten cells that read F19, and one that the model reads as F13. */
async function readWith(margin: number, colour: Rgb) {
  const cells = Array.from({ length: 11 }, (_, i) => inkedCell(i, i < 10 ? F19 : colour));
  const model = readingModel((i) => (i < 10 ? { code: 'F19', margin: 3 } : { code: 'F13', margin }));
  return (await recognizeCells(testContext(), cells, { cell: model })).codes[10];
}

test('a cell in doubt takes the code of the beads that share its colour', async () => {
  expect(await readWith(2, F19)).toBe('F19');
  expect(await readWith(2, F13)).toBe('F13');
  expect(await readWith(9, F19)).toBe('F13');
});

test('where print leaves open which of two codes it is, the bead’s colour decides', async () => {
  const cells = Array.from({ length: 12 }, (_, i) => inkedCell(i, [193, 68, 74]));
  const read = async (margin: number) =>
    (await recognizeCells(testContext(), cells, { cell: readingModel(() => ({ code: 'P19', margin })) }))
      .codes[0];
  expect(await read(1)).toBe('F19');
  expect(await read(9)).toBe('P19');
});

test('so it does where all print was misread', async () => {
  const cells = Array.from({ length: 12 }, (_, i) => inkedCell(i, F19));
  const model = readingModel(() => ({ code: 'P19', margin: 3 }));
  expect((await recognizeCells(testContext(), cells, { cell: model })).codes[0]).toBe('F19');
});

test.each([
  ['M7', 'the palette’s own colours tell that', 0],
  ['A7', 'nothing tells that where colours are off', 12],
])('a print clearly misread is %s: %s', async (code, _, off) => {
  const beads = ['B16', 'F15', 'H19', 'R28', 'M7'];
  const cells = beads.flatMap((bead, i) => {
    const [red, green, blue] = MARD.get(bead) as Rgb;
    return Array.from({ length: 4 }, (_, k) => inkedCell(4 * i + k, [red - off, green, blue - off]));
  });
  const model = readingModel((i) => ({ code: i < 16 ? beads[Math.floor(i / 4)] : 'A7', margin: 9 }));
  const { codes } = await recognizeCells(testContext(), cells, { cell: model });
  expect(codes).toEqual([...beads.slice(0, 4), code].flatMap((each) => Array(4).fill(each)));
});

test('black beads are no white ones, also where colours are off and print is read as these', async () => {
  const beads = ['B16', 'F15', 'H19', 'R28', 'H7'];
  const cells = Array.from({ length: 20 }, (_, i) => {
    const [red, green, blue] = MARD.get(beads[i % 5]) as Rgb;
    return inkedCell(i, [Math.max(0, red - 12), green, Math.max(0, blue - 12)]);
  });
  const model = readingModel((i) => ({ code: i % 5 < 4 ? beads[i % 5] : 'H17', margin: 9 }));
  expect((await recognizeCells(testContext(), cells, { cell: model })).codes.slice(0, 5)).toEqual(beads);
});

test('codes on bare paper don’t outvote each other', async () => {
  const cells = Array.from({ length: 30 }, (_, i) => inkedCell(i, [255, 255, 255]));
  const codeOf = (i: number) => (i % 3 ? 'G16' : 'G18');
  const model = readingModel((i) => ({ code: codeOf(i), margin: i < 20 ? 9 : 3 }));
  const { codes } = await recognizeCells(testContext(), cells, { cell: model });
  expect(codes).toEqual(cells.map((_, i) => codeOf(i)));
});

test('a black bead of which white letters and gaps leave little keeps its code', async () => {
  const beads = ['B16', 'F15', 'H19', 'R28', 'H16'];
  const cells = Array.from({ length: 20 }, (_, i) => {
    const cell = inkedCell(i, MARD.get(beads[i % 5]) as Rgb);
    const row = 32 * 3;
    // Half of the last one's pixels are darker than a grey that hardly any has.
    return i % 5 < 4 ? cell : cell.fill(255, 17 * row).fill(95, 15 * row, 17 * row);
  });
  const model = readingModel((i) => ({ code: beads[i % 5], margin: 9 }));
  expect((await recognizeCells(testContext(), cells, { cell: model })).codes.slice(0, 5)).toEqual(beads);
});

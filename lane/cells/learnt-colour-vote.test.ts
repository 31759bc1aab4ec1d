import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { testContext } from '../core/testing.ts';
import { expectedBy, voteByMeanLooks } from './learnt-colour-vote.ts';
import { recognizeCells } from './read.ts';
import { inkedCell, readingModel } from './testing.ts';

/** What a dim, warm photograph makes of a colour. */
const photographed = ([red, green, blue]: Rgb): Rgb => [0.6 * red + 30, 0.5 * green + 30, 0.4 * blue + 30];

const F19: Rgb = [193, 68, 74];
const PAPER: Rgb = [255, 255, 255];
const CLEAR: Record<string, Rgb> = {
  A5: [244, 215, 56],
  B8: [28, 156, 79],
  C8: [15, 84, 192],
  H7: [0, 0, 0],
};

/** Reads a chart with clear beads, twelve empty cells and twelve more of one colour, in which F19 or P19 may stand. */
async function readPhoto(colour: Rgb, margin: number, blank: number) {
  const colours = [...Array(12).fill(colour), ...Object.values(CLEAR), ...Array(12).fill(PAPER)];
  const codes = Object.keys(CLEAR);
  const cells = colours.map((own, i) => inkedCell(i, photographed(own)));
  const model = readingModel((i) => {
    if (i < 12) return { code: 'P19', margin, blank };
    return i < 16 ? { code: codes[i - 12], margin: 14 } : { code: 'A1', blank: 0.99 };
  });
  return (await recognizeCells(testContext(), cells, { cell: model }, { isPhoto: true })).codes[0];
}

test('where print leaves open which of two codes it is, a bead’s colour in the photograph decides', async () => {
  expect(await readPhoto(F19, 1, 0.001)).toBe('F19');
  expect(await readPhoto(F19, 13, 0.001)).toBe('P19');
});

test('a chart of few colours in dim light isn’t taken for one in strange light', async () => {
  const beads: Record<string, Rgb> = {
    G13: [183, 113, 74],
    R25: [201, 103, 94],
    R26: [210, 147, 190],
    R27: [234, 140, 177],
  };
  const shown = Object.keys(beads).flatMap((code) => Array<string>(20).fill(code));
  const dim = (code: string) => beads[code].map((value) => 0.5 * value + 25) as [number, number, number];
  const model = readingModel((i) =>
    shown[i] === 'G13' ? { code: 'D13', margin: 2 } : { code: shown[i], margin: 9 },
  );
  const cells = shown.map((code, i) => inkedCell(i, dim(code)));
  const { codes } = await recognizeCells(testContext(), cells, { cell: model }, { isPhoto: true });
  expect(codes).toEqual(shown);
});

test('small print of few colours is told by the palette’s own colours, where no camera changed them', async () => {
  const beads: Record<string, Rgb> = { G6: [233, 156, 23], G7: [157, 91, 62], G8: [117, 56, 50] };
  const shown = ['G6', 'G7', 'G7', 'G7', 'G7', 'G8', 'G8'].flatMap((code) => Array<string>(12).fill(code));
  const model = readingModel((i) =>
    shown[i] === 'G7' ? { code: 'D7', margin: 4 } : { code: shown[i], margin: 9 },
  );
  const cells = shown.map((code, i) => inkedCell(i, beads[code]));
  const { codes } = await recognizeCells(testContext(), cells, { cell: model }, { pitch: 16 });
  expect(codes).toEqual(shown);
});

test('cells of the paper’s colour in which hardly a code can be made out are empty', async () => {
  expect(await readPhoto(PAPER, 0.2, 0.45)).toBeNull();
  expect(await readPhoto(F19, 0.2, 0.45)).not.toBeNull();
  expect(await readPhoto(PAPER, 0.2, 0.001)).not.toBeNull();
});

test('a photograph without any code stays empty', async () => {
  const cells = Array.from({ length: 20 }, (_, i) => inkedCell(i, PAPER));
  const model = readingModel(() => ({ code: 'A1', blank: 0.8 }));
  const { codes } = await recognizeCells(testContext(), cells, { cell: model }, { isPhoto: true });
  expect(codes).toEqual(cells.map(() => null));
});

test.each([
  ['as pale rings', (own: Rgb): Rgb => [own[0] / 6 + 210, own[1] / 6 + 210, own[2] / 6 + 210]],
  ['on bare paper', () => PAPER],
  [
    'by a black-and-white printer',
    ([red, green, blue]: Rgb): Rgb => {
      const light = 0.3 * red + 0.59 * green + 0.11 * blue;
      return [light, light, light];
    },
  ],
])('codes printed %s stay what they were read as, whatever their beads’ colours', async (_, printed) => {
  const beads: Record<string, Rgb> = { ...CLEAR, E23: [147, 122, 141], H23: [154, 157, 148] };
  const each = Object.entries(beads).flatMap((bead) => Array<typeof bead>(10).fill(bead));
  const cells = each.map(([, own], i) => inkedCell(i, photographed(printed(own))));
  const model = readingModel((i) => ({ code: each[i][0], margin: 5 }));
  const { codes } = await recognizeCells(testContext(), cells, { cell: model }, { isPhoto: true });
  expect(codes).toEqual(each.map(([code]) => code));
});

test('codes that a screen’s own dots hide in each cell are read in the mean look of all of that colour', async () => {
  const beads: Record<string, Rgb> = { ...CLEAR, F19, F8: [188, 0, 40] };
  const shown = [...Object.keys(CLEAR), 'F19', 'F8'].flatMap((code) => Array<string>(12).fill(code));
  // Cells are known by their names, and so is their mean.
  const names: Record<string, number> = { F19: 110, F8: 150 };
  const cells = shown.map((code, i) =>
    inkedCell(
      names[code] ? names[code] + (i % 2 ? 10 : -10) : shown.indexOf(code),
      photographed(beads[code]),
    ),
  );
  const model = readingModel((name) => {
    if (name < 100) return { code: shown[name], margin: 9 };
    const [hidden] = Object.keys(names).filter((code) => names[code] === name);
    return hidden ? { code: hidden, margin: 9 } : { code: 'F25', margin: 4 };
  });
  const { codes } = await recognizeCells(testContext(), cells, { cell: model }, { isPhoto: true });
  expect(codes).toEqual(shown);
});

test('a cell without readable print is a bead where a chart has hardly any empty cells', async () => {
  const read = async (emptyCells: number) => {
    const beads = Object.entries(CLEAR).flatMap((bead) => Array<typeof bead>(60).fill(bead));
    const cells = [
      ...beads.map(([, own], i) => inkedCell(i, photographed(own))),
      ...Array.from({ length: emptyCells }, (_, i) => inkedCell(beads.length + i, photographed(PAPER))),
    ];
    const model = readingModel((i) => {
      const isHidden = i === 0 || i >= beads.length;
      return isHidden ? { code: 'A1', margin: 0, blank: 0.98 } : { code: beads[i][0], margin: 9 };
    });
    return (await recognizeCells(testContext(), cells, { cell: model }, { isPhoto: true })).codes[0];
  };
  expect(await read(0)).toBe('A5');
  expect(await read(200)).toBeNull();
});

const KEY = ['H7', 'A5', 'B8', 'C8', 'F19'];
const ALL_ALIKE = { H7: 'C8', A5: 'C8', B8: 'C8', F19: 'C8' };

test.each([
  ['a key names beads whose codes can hardly be read', KEY, { F19: 'F25' }, 4, 'F19'],
  [
    'codes that can be read stay, also where most of a key was missed',
    ['H2', 'F19'],
    { F19: 'F25' },
    9,
    'F25',
  ],
  ['a key’s colours and quantities tell beads whose codes all look alike', KEY, ALL_ALIKE, 4, 'F19'],
])('%s', async (_, named, misread: Record<string, string>, margin, last) => {
  const beads: Record<string, Rgb> = { ...CLEAR, F19 };
  const shown = Object.keys(beads).flatMap((code) => Array<string>(8).fill(code));
  const cells = shown.map((code, i) => inkedCell(i, beads[code]));
  const model = readingModel((i) => ({ code: misread[shown[i]] ?? shown[i], margin }));
  const read = await recognizeCells(testContext(), cells, { cell: model }, { isPhoto: true });
  const { codes, logits, colours: medians, asPrinted } = read;
  if (!asPrinted) throw new Error('Photographs keep what was printed.');
  const entries = named.map((code) => ({ code, colour: beads[code] ?? null, quantity: 8 }));
  const expected = expectedBy({ named: entries, unnamed: [] });
  await voteByMeanLooks(model, { codes, logits, medians, cols: 8 }, asPrinted, expected);
  expect(codes).toEqual(shown.map((code) => (code === 'F19' ? last : code)));
});

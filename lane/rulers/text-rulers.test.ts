/*
 * Tests number parsing, the fitting of a ruler and the whole path from margin texts to a lattice.
 * A made-up page lists the boxes of its numbers and codes, and two fake readers stand in for the
 * detector and the text reader. Both work from the same boxes, so no pixels or models are needed.
 */
import { expect, test } from 'vitest';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import { testContext } from '../core/testing.ts';
import type { Region, TextBox } from '../text/detect.ts';
import { arithFit, numberOnRuler } from './rail-fit.ts';
import type { TextRulerOptions } from './ruler-run.ts';
import { rulerGeoPP } from './text-rulers.ts';

test.each([
  ['O1', 1],
  ['l0', 10],
  ['1234', 123],
  ['颗', null],
])('"%s" on a ruler is %s', (text, number) => expect(numberOnRuler(text)).toBe(number));

test('misread numbers don’t bend a ruler, and seven are none', () => {
  // The fifth number reads 50 instead of 5, so 11 of 12 support the fit. Number 1 stands at 30,
  // the middle of its cell, which puts the origin half a pitch before it, at 20.
  const items = Array.from({ length: 12 }, (_, i) => ({
    value: i === 4 ? 50 : i + 1,
    place: 30 + 20 * i,
  }));
  expect(arithFit(items)).toMatchObject({
    count: 12,
    cover: 11,
    least: 1,
    pitch: expect.closeTo(20),
    origin: expect.closeTo(20),
  });
  expect(arithFit(items.slice(5))).toBeNull();
});

const CELL = 20;
const START = 40;

/** A picture whose detector and reader find the rulers of a grid of cols × rows cells, and codes in its first column. */
function rulersOf(cols: number, rows: number, pitchY = CELL) {
  const texts = new Map<string, string>();
  const add = (x: number, y: number, text: number | string) => {
    const box = { x0: x - 5, x1: x + 5, y0: y - 5, y1: y + 5 };
    texts.set(Object.values(box).join(), String(text));
    return box;
  };
  const size = { w: 2 * START + cols * CELL, h: 2 * START + rows * pitchY };
  const boxes = [
    ...Array.from({ length: cols }, (_, i) =>
      [START / 2, size.h - START / 2].map((y) => add(START + (i + 0.5) * CELL, y, i + 1)),
    ),
    ...Array.from({ length: rows }, (_, i) =>
      [START / 2, size.w - START / 2].map((x) => add(x, START + (i + 0.5) * pitchY, i + 1)),
    ),
    Array.from({ length: rows }, (_, i) =>
      add(START + CELL / 2, START + (i + 0.5) * pitchY, `H${3 + (i % 4)}`),
    ),
  ].flat();
  // The detector answers in coordinates of the region it was given, while the reader looks texts
  // up by their place on the page. A box that isn't shifted back exactly reads as empty.
  const nativeDet = async ([x0, y0, x1, y1]: Region): Promise<Region[]> =>
    boxes
      .filter((box) => box.x0 >= x0 && box.x1 < x1 && box.y0 >= y0 && box.y1 < y1)
      .map((box) => [box.x0 - x0, box.y0 - y0, box.x1 - x0, box.y1 - y0]);
  const nativeReadBoxes = async (asked: readonly TextBox[]) =>
    asked.map(({ x0, x1, y0, y1 }) => ({ text: texts.get([x0, x1, y0, y1].join()) ?? '', conf: 0.9 }));
  return { image: { ...size, rgb: new Uint8Array() }, readers: { nativeDet, nativeReadBoxes } };
}

/**
 * Sessions must be present or rulerGeoPP gives up at once, yet running one fails the test, which
 * shows that the native readers were used.
 */
const unused: ModelSession = { run: () => Promise.reject(new Error('not needed')) };
const models = { ppDet: unused, ppRec: unused, ppDict: [] } as unknown as ModelSessions;

test('a lattice is measured on its rulers, unless its cells aren’t square', async () => {
  const { image, readers } = rulersOf(30, 24);
  const found = await rulerGeoPP(testContext(), models, image, { ...readers, pHintX: CELL, pHintY: CELL });
  expect(found).toMatchObject({ cols: 30, rows: 24, sides: [30, 30, 24, 24] });
  expect([found?.originX, found?.pitchX]).toEqual([expect.closeTo(START), expect.closeTo(CELL)]);
  // Pitches of 20 and 22 differ by 10%, more than the 8% allowed between the axes.
  const long = rulersOf(30, 24, 22);
  expect(await rulerGeoPP(testContext(), models, long.image, long.readers)).toBeNull();
});

test('the codes beside a ruler aren’t read whole', async () => {
  const { image, readers } = rulersOf(30, 40);
  const profile: TextRulerOptions['profile'] = { sides: [] };
  const found = await rulerGeoPP(testContext(), models, image, {
    ...readers,
    profile,
    pHintX: CELL,
    pHintY: CELL,
  });
  expect(found).toMatchObject({ cols: 30, rows: 40 });
  const left = profile.sides.find(({ side }) => side === 'left');
  // Of a line of 40 texts every fifth is read first, 8 in all. If those don't count upwards the
  // other 32 stay unread, which is what should happen to the codes.
  expect(left?.cropsSkipped).toBeGreaterThan(30);
});

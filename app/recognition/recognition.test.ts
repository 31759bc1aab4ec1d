import { expect, test } from 'vitest';
import { editor } from '../canvas/state.ts';
import type { PixelData } from '../pattern/types.ts';
import { mapPoint } from '../shell/homography.ts';
import { readAnswer } from '../shell/native.ts';
import { RecognitionResult } from './answer.ts';
import { expectationsOf, patternOf } from './build-pattern.ts';
import { beadsToCheck } from './check-beads.ts';
import { bucketsOf, infoText, printedText, replaceBeads } from './colour-check/model.ts';
import { cellFixes, contextOfManual, readFailRecord } from './feedback/records.ts';
import { placesOf } from './lattice.ts';
import { advanceBar, BAR_START, stepOf } from './progress.ts';
import { failureText, noticeText, routeOf } from './route.ts';

const lattice = { grid: ['A1'], originX: 0, originY: 6, pitchX: 12, pitchY: 12 };
const unread = (listed: number, counted = listed) => ({
  cols: 20,
  rows: 20,
  unread: Array.from({ length: listed }, (_, cell) => cell),
  unreadN: counted,
});

test.each<[string, RecognitionResult | null, string]>([
  ['no answer', null, 'failed'],
  ['a sound reading', { ok: true, ...lattice }, 'check-grid'],
  ['a reading without a pitch', { ok: true, ...lattice, pitchY: 0 }, 'apply'],
  ['a list of colours', { ok: true, ...lattice, cols: 0, rows: 0, grid: [], route: 'strip' }, 'colour-list'],
  ['2 % unread', { ok: true, ...lattice, ...unread(8) }, 'check-grid'],
  ['more than 2 % unread', { ok: true, ...lattice, ...unread(9) }, 'read-fail'],
  ['unread cells that nobody can find', { ok: true, ...lattice, ...unread(2, 3) }, 'read-fail'],
  ['a failed reading', { ok: false, readFailed: true }, 'read-fail'],
  [
    'a failed reading that may be judged',
    { ok: false, readFailed: true, canReviewPartial: true },
    'partial-review',
  ],
  ['no lattice', { ok: false, reason: 'locate_failed' }, 'failed'],
])('%s goes on its way', (_, result, route) => {
  expect(routeOf(result)).toBe(route);
});

test('an answer of any recogniser is read as far as it can be used', () => {
  const answer = { ok: true, cols: 2, rows: 1, grid: ['A1', null], legend: { A1: null }, corners: null };
  const result = readAnswer(
    RecognitionResult,
    JSON.stringify({ ...answer, unread: 'many', consensus: { clusters: 9 } }),
  );
  expect(result).toMatchObject({ ...answer, corners: undefined, unread: undefined, consensus: true });
  expect(noticeText(result ?? {})).toContain('按颜色聚类推断');
  expect(readAnswer(RecognitionResult, '<html>')).toBeNull();
});

test('a failure is named in words', () => {
  expect(failureText({ reason: 'grid_too_large', message: '200×200' })).toBe(
    '自动识别失败：图纸格子数超过上限（160×160），超大图纸暂不支持自动识别 | 200×200\n可改用「上传图纸」手动流程',
  );
});

test('the bar hurries while the picture is sent and never fills by itself', () => {
  const shown: string[] = [];
  let bar = BAR_START;
  for (let tick = 1; tick <= 2000; tick++) {
    bar = advanceBar(bar);
    shown.push(bar.percent.toFixed(1));
  }
  expect(shown.slice(0, 6)).toEqual(['7.4', '12.8', '18.2', '23.6', '29.0', '30.4']);
  expect(Math.max(...shown.map(Number))).toBeLessThanOrEqual(92);
  expect(['prep', 'lane:locate', 'read', 'unheard of'].map(stepOf)).toEqual([0, 1, 4, -1]);
});

test('a chart keeps its codes, also with a small photo palette, and unlisted ones share one colour', () => {
  editor.activePalette = editor.activePalette.slice(0, 3);
  const pattern = patternOf(
    { cols: 3, rows: 2, ...lattice, scale: 0.5, pitchY: 0, grid: ['H07', 'H7', 'Z90', null, 'Q77', 'R11'] },
    'file:///chart.png',
  );
  expect(pattern?.pixelColors.flat().map((cell) => cell?.name)).toEqual([
    'H7',
    'H7',
    'Z90',
    undefined,
    'Q77',
    'R11',
  ]);
  expect([...(pattern?.colorMap.values() ?? [])].map(({ name, hex, count }) => [name, hex, count])).toEqual([
    ['H7', '#000000', 2],
    ['Z90', '#888888', 2],
    ['R11', '#FFEBFA', 1],
  ]);
  expect(pattern?.chart).toMatchObject({ img: 'file:///chart.png', firstX: 0, firstY: 12, cell: 24 });
  expect(patternOf({ cols: 3, rows: 2 }, null)).toBeNull();
});

test('the cells of a photograph lie on its leaning lattice', () => {
  const chart: RecognitionResult = { cols: 2, rows: 2, ...lattice, scale: 0.5 };
  const corners: RecognitionResult['corners'] = [
    [0, 6],
    [24, 12],
    [24, 36],
    [0, 30],
  ];
  const middleOf = (result: RecognitionResult) => mapPoint(placesOf(result) ?? [], 1, 1);
  expect(middleOf(chart)).toEqual({ x: expect.closeTo(24), y: expect.closeTo(36) });
  expect(middleOf({ ...chart, corners })).toEqual({ x: expect.closeTo(24), y: expect.closeTo(42) });
});

test('what the legend declares is told from what was only counted', () => {
  const { expected, unverified } = expectationsOf({
    legend: { A05: 10, B3: 0, C2: 4 },
    legendUnverified: ['C02'],
  });
  expect([...expected]).toEqual([['A5', 10]]);
  expect([...unverified]).toEqual(['C2']);
});

/** A pattern from codes, "?" for a cell that was not read. */
function underReview(codes: string[]): PixelData {
  const pattern = patternOf(
    {
      cols: codes.length,
      rows: 1,
      grid: codes.map((code) => (code === '?' || code === '' ? null : code)),
      unread: codes.flatMap((code, cell) => (code === '?' ? [cell] : [])),
      canReviewPartial: true,
    },
    null,
  ) as PixelData;
  editor.currentPixelData = pattern;
  return pattern;
}

test('what needs a judgement comes first, then the largest differences', () => {
  underReview(['A1', 'A1', 'A1', 'B2', 'C3', '?', '', '']);
  const expected = new Map([
    ['A1', 3],
    ['B2', 5],
    ['D4', 2],
  ]);
  const buckets = bucketsOf(beadsToCheck(), expected);
  expect(buckets.map(({ key, label }) => `${key} ${label}`)).toEqual([
    '? 待判1',
    'B2 少4',
    'D4 少2',
    'A1 一致',
    '空 空白',
    'C3 识别1',
  ]);
  const said = [...expected.keys(), 'C3', 'Z9'].map((code) => printedText(code, expected, new Set(['C3'])));
  expect(said.slice(-2)).toEqual(['图例数量未读出', '']);
  expect(said[0]).toBe(`图例 ${[...expected.values()][0]}`);
  expect(infoText(buckets, expected, new Set(['C3']))).toBe(
    '4 色 · 5 颗 · 1 格读不出，请在「?」桶对着原图手动判定 · 已对图例，2 色有差异请核对，1 色图例数量未读出只显颗数',
  );
});

test('two codes of one colour stay apart, and an emptied unread cell counts as judged', () => {
  const pattern = underReview(['Q4', 'Q4', '?']);
  const [first, , last] = beadsToCheck();
  replaceBeads(pattern, [first], { name: 'R11', hex: '#FFEBFA' });
  replaceBeads(pattern, [last], null);
  expect(beadsToCheck().map(({ key }) => key)).toEqual(['R11', 'Q4', '空']);
  expect(pattern.colorMap.get('#FFEBFA')?.count).toBe(2);
  pattern.reviewedBlank?.clear();
  expect(beadsToCheck()[2].key).toBe('?');
});

test('training records carry what was corrected, in pixels of the source picture', () => {
  const predicted = new Map([
    [0, 'Q4'],
    [1, '?'],
    [2, '?'],
  ]);
  underReview(['R11', 'A1', '']);
  expect(cellFixes(beadsToCheck(), predicted)).toEqual({
    unread: [1, 2],
    fixes: [
      { i: 0, f: 'Q4', t: 'R11' },
      { i: 1, f: '空', t: 'A1' },
    ],
  });
  const img = { width: 1000, height: 500 } as ImageBitmap;
  const fitted = { img, origW: 2000, origH: 1000, srcUri: null, cellImg: 10, gridOffsetX: 3, gridOffsetY: 4 };
  expect(contextOfManual(fitted, { L: 10.34, R: 90, T: 2, B: 90, cols: 79, rows: 44 }).grid).toEqual({
    offX: 206,
    offY: 28,
    cell: 20,
    cols: 79,
    rows: 44,
  });
  expect(readFailRecord({ ...lattice, scale: 2, cols: 3, rows: 4, unreadRatio: 0.123456 })).toMatchObject({
    reason: 'unread_limit',
    unreadRatio: 0.1235,
    grid: { offX: 0, offY: 3, cell: 6, cols: 3, rows: 4 },
    geomRaw: { originY: 6, pitchX: 12, scale: 2 },
  });
});

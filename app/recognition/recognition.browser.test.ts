import { beforeEach, expect, test, vi } from 'vitest';
import { drawnPicture, eventually, openApp } from '../shell/testing.ts';
import type { RecognitionResult } from './answer.ts';

const CODES = ['A1', 'A1', 'B2', null];
const COLOURS = { a: '#FAF4C8', b: '#5DE035', '.': '#FFFFFF' };
const picture = URL.createObjectURL(await drawnPicture(['aab.'], 24, COLOURS));
const READ: RecognitionResult = {
  ok: true,
  cols: 4,
  rows: 1,
  grid: CODES,
  originX: 0,
  originY: 0,
  pitchX: 24,
  pitchY: 24,
  legend: { A1: 3, B2: 1 },
};

let app: Window & typeof globalThis;
const find = <T extends HTMLElement>(selector: string) => app.document.querySelector(selector) as T;
const text = (selector: string) => find(selector).textContent;
const isOpen = (id: string) => find(`#${id}`).classList.contains('active');
const back = () => app.__appHandleBack?.();

/** Picks the chart from the album and lets the recogniser answer as recorded. */
async function recognise(result: RecognitionResult, uri = picture) {
  const records: Record<string, unknown>[] = [];
  app.openAlbumPicker = (callback) => callback(uri);
  app.RecognizeBridge = {
    isReady: () => true,
    uploadAndRecognize: (_uri, callback) =>
      void setTimeout(() => app[callback]?.(JSON.stringify(result) as never)),
    uploadFeedback: (sent, record, _credential, reply) => {
      records.push({ ...JSON.parse(record), sent });
      setTimeout(() => app[reply]?.({ ok: true, fileID: 'uploaded' } as never));
    },
  };
  find('#recognizePanel')?.click();
  find('[data-source=auto]').click();
  await eventually(() => expect(find('#loadingOverlay').className).not.toContain('active'));
  return records;
}

beforeEach(async () => {
  app = await openApp('recognition');
  vi.spyOn(app, 'alert').mockImplementation(() => {});
});

test('a chart is checked, corrected and kept when the user steps back and on again', async () => {
  const records = await recognise(READ);
  expect(text('#cgInfo')).toBe('4×1 网格 · 填充 0 格 · 2 色');
  const chart = find<HTMLCanvasElement>('#checkGridCanvas');
  await eventually(() => expect(chart.width).toBeGreaterThan(300));
  find('#cgConfirm').click();
  expect(chart.width).toBe(0); // nothing of it is shown with the next one
  expect(text('#ccInfo')).toContain('1 色有差异请核对');
  expect(text('#ccBkStats')).toBe('少1 · 2 颗');

  find('.tile').click();
  find('#ccAssignBtn').click();
  find<HTMLInputElement>('#ccAssignSearch').value = ' b02 ';
  find('#ccAssignSearch').dispatchEvent(new Event('input'));
  find('#ccAssignBody .swatches button').click();
  expect(text('#ccBkStats')).toBe('少2 · 1 颗');

  back();
  expect(isOpen('checkGridPage')).toBe(true);
  find('#cgConfirm').click();
  expect(text('#ccBkStats')).toBe('少2 · 1 颗');
  await new Promise((resolve) => setTimeout(resolve, 10));
  find('#ccDone').click();
  // The picture goes along once.
  expect(records).toMatchObject([
    { kind: 'gridcrop', sent: picture },
    { kind: 'cellfix', sent: '', fileID: 'uploaded', fixes: [{ i: 0, f: 'A1', t: 'B2' }] },
  ]);
  expect(text('#statSize')).toBe('4×1 (14px)');
});

test('unread cells hold up the end until each is judged, and an undone judgement comes back', async () => {
  await recognise({ ...READ, ok: false, readFailed: true, canReviewPartial: true, unread: [3], unreadN: 1 });
  await eventually(() => {
    find('#cgConfirm').click();
    expect(isOpen('colorCheckPage')).toBe(true);
  });
  find('#ccDone').click();
  expect(isOpen('colorCheckPage')).toBe(true);
  find('.tile').click();
  find('#ccChips button').click();
  expect(text('#ccInfo')).not.toContain('读不出');
  find('#retainBtn').click();
  expect(text('#ccInfo')).toContain('1 格读不出');
  find('.bucket.unread').click();
  find('.tile').click();
  find('#ccChips button').click();
  find('#ccDone').click();
  expect(isOpen('colorCheckPage')).toBe(false);
});

test('a review that was left goes on where it was, from the drawings', async () => {
  const unread = { unread: [2, 3], unreadN: 2, grid: ['A1', 'A1', null, null] };
  const doubted = { ok: false, readFailed: true, canReviewPartial: true, sizeDoubted: true };
  await recognise({ ...READ, ...unread, ...doubted });
  expect(text('#cgInfo')).toContain('行列数没把握');
  await eventually(() => {
    find('#cgConfirm').click();
    expect(isOpen('colorCheckPage')).toBe(true);
  });
  find('.tile').click();
  find('#ccChips button:nth-child(2)').click();
  back();
  back();
  find('[data-source=mine]').click();
  await eventually(() => find('#myDrawingsPage .work').click());
  await eventually(() => expect(isOpen('colorCheckPage')).toBe(true));
  expect(text('#ccInfo')).toContain('1 色 · 3 颗 · 1 格读不出');
  await eventually(() => expect(find('.tile').style.backgroundImage).toContain('url'));
});

test('a chart that could not be read says so, and a picture that is gone does not stop a good reading', async () => {
  const records = await recognise({ ...READ, unread: [], unreadN: 3 });
  expect(text('#rfStat')).toBe('4×1 共 4 格，其中 3 格（约 75%）读不出来');
  for (const _ of 'a double tap') find('#rfSubmit').click();
  await eventually(() => expect(text('#rfSubmit')).toBe('已回传，谢谢你 ✓'));
  expect(records).toMatchObject([{ sent: picture, unreadN: 3 }]);
  find('[data-tab=my]').click();
  expect(isOpen('readFailPage')).toBe(false);

  await recognise({ ok: false, reason: 'locate_failed', ver: '1' });
  expect(app.alert).toHaveBeenCalledWith('自动识别失败：未能定位到网格\n可改用「上传图纸」手动流程');
  expect(find('#bpSrcPhotoTip').hidden).toBe(false);
  await recognise({ ok: false, reason: '识别服务连接失败' });
  expect(find('#bpSrcPhotoTip').hidden).toBe(true);

  await recognise(READ, '/nowhere.png');
  await eventually(() => expect(isOpen('colorCheckPage')).toBe(true));
  back();
  await eventually(() => expect(isOpen('checkGridPage')).toBe(false));
  expect(isOpen('colorCheckPage')).toBe(false);
});

test('a picture of nothing but a colour list becomes a list of beads, compared with the stock', async () => {
  const list = { ...READ, cols: 0, rows: 0, grid: [], pitchX: 0, pitchY: 0, route: 'strip' };
  await recognise({ ...list, legend: { A1: 30, H07: 1 }, legendUnverified: ['H07'] });
  expect(app.alert).toHaveBeenCalledWith(expect.stringContaining('H07'));
  const lines = [...app.document.querySelectorAll('#bcPlan .bom .line:not(.head)')];
  const columns = lines.map((line) => [...line.children].map((column) => column.textContent?.trim()));
  expect(columns).toEqual([
    ['A1', '30', '0', '', '-30'],
    ['H7', '1', '0', '', '-1'],
  ]);
  expect(find('#bcStart').checkVisibility()).toBe(false);
  back();
  expect([isOpen('bcPage'), isOpen('bpSrcPage')]).toEqual([false, true]);
});

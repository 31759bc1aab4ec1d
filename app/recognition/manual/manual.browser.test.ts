/*
 * Drives the manual road through the app's real pages, from alignment to the colour check. Before
 * each test the app is opened afresh and brought to the alignment page with the same drawn chart,
 * so the tests don't depend on each other's steps. The engine's bridge is put in place only by the
 * test that needs its answers.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { drag, drawnPicture, eventually, inPage, openApp, touch } from '../../shell/testing.ts';

const COLOURS = { a: '#FF0000', b: '#0000FF' };
/**
 * Twenty rows of twenty cells in a chequered pattern, so both colours occur equally often.
 */
const rows = Array.from({ length: 20 }, (_, y) => (y % 2 ? 'ab' : 'ba').repeat(10));
const chart = URL.createObjectURL(await drawnPicture(rows, 30, COLOURS));

let app: Window & typeof globalThis;
let page: ReturnType<typeof inPage>;
const shown = () => [...app.document.querySelectorAll('.page.active')].map(({ id }) => id);
const back = () => app.__appHandleBack?.();
const text = (selector: string) => page.find(selector).textContent;

beforeEach(async () => {
  app = await openApp('manual');
  page = inPage(app);
  // Stands in for the picker and answers at once with the drawn chart.
  app.openAlbumPicker = (callback) => callback(chart);
  page.press('#hv2Perler');
  page.press('[data-source=local]');
  // Loading and shrinking the picture take time, so the page can't be expected at once.
  await eventually(() => expect(shown()).toEqual(['maPage']));
});

test('what was set stays when the user goes back, and another picture starts anew', async () => {
  const { top } = page.find('#manualAlignCanvas').getBoundingClientRect();
  // The blue crosshair of 5 × 5 cells of 31 pixels, from (118, 89) on.
  await drag([118 + 155, top + 89 + 155], [118 + 145, top + 89 + 145]);
  // At zoom 1 the pull of −10 and −10 is shared among 5 + 5 cells: 31 − 20 / 10 = 29.
  await eventually(() => expect(text('#maPitchVal')).toBe('29.0'));
  // Two fingers spread from 100 to 120 pixels apart. The pitch is kept in pixels of the picture,
  // so zooming must leave it at 29.0.
  await touch(
    [
      [100, top + 100],
      [200, top + 100],
    ] as never,
    [
      [90, top + 100],
      [210, top + 100],
    ] as never,
  );
  page.press('#maLockBtn');
  page.press('#maNext');
  expect(text('#mrTip')).toContain('当前网格：');
  page.press('#mrDone');
  expect(shown()).toEqual(['lgPage']);
  // The first step back leads from the legend to the region, the second to the alignment.
  back();
  back();
  expect(shown()).toEqual(['maPage']);
  expect([text('#maPitchVal'), text('#maLockTxt')]).toEqual(['29.0', '已锁定']);
  back();
  expect(shown()).toEqual([]);
  page.press('[data-source=local]');
  await eventually(() => expect(text('#maLockTxt')).toBe('锁定'));
});

test('the whole chart stays in sight when the phone is turned', () => {
  page.press('#maNext');
  Object.assign((app.frameElement as HTMLElement).style, { width: '844px', height: '390px' });
  const { height, bottom } = page.find('#mrStage').getBoundingClientRect();
  // The lower bound matters as well: a stage that had collapsed would also fit above the bottom
  // edge.
  expect(height).toBeGreaterThan(200);
  expect(bottom).toBeLessThan(390);
});

test('the engine reads the user’s cells; when it fails the page does, and a late answer changes nothing', async () => {
  // Requests are kept with their callbacks, so the test decides when each is answered, and can
  // answer one twice.
  const asked: { lattice: Record<string, number>; answer(reply: object): void }[] = [];
  app.RecognizeBridge = {
    isReady: () => true,
    uploadAndRecognizeAdj: (_uri, lattice, callback) =>
      asked.push({ lattice: JSON.parse(lattice), answer: (reply) => app[callback]?.(reply as never) }),
  };
  vi.spyOn(app, 'alert').mockImplementation(() => {});
  page.press('#maNext');
  page.press('#mrDone');
  // Skipping the legend leaves the cells as the only thing the engine is asked for.
  page.press('#lgSkip');
  await eventually(() => expect(asked).toHaveLength(1));
  expect(asked[0].lattice).toMatchObject({ pitchX: 31, pitchY: 31 });
  asked[0].answer({ ok: false, reason: 'offline' });
  await eventually(() => expect(shown()).toEqual(['colorCheckPage']));
  expect(text('#ccInfo')).toContain('2 色');
  // By now the page's reading is shown; this answer with a single cell must not replace its two
  // colours.
  asked[0].answer({ ok: true, cols: 1, rows: 1, grid: ['A1'] });
  expect(text('#ccInfo')).toContain('2 色');

  // What was aligned by hand is kept, also when the user leaves without a word.
  back();
  back();
  expect(text('.toast:last-of-type')).toBe('已自动存入草稿箱');
});

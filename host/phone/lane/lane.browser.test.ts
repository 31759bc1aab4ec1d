/*
 * Runs chart readings in a real browser against the local server, with a chart whose contents are
 * known. The tests go from the hidden page alone, through a reading that is cut short by the next,
 * to the choice between the phone's answer and the cloud's. The last one loads the lane's driver
 * into a bare frame and uses no hidden page.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { LanePage } from '../../../lane/page/page.ts';
import type { LanePrepareResult } from '../../../lane/phone/result.ts';
import { readChartHere } from '../chart-reader.ts';
import chart from './chart.png?url';
import { readOnPhone } from './read-on-phone.ts';

// One test puts a spy in the place of the window's fetch; the next needs the real one again.
afterEach(() => void vi.restoreAllMocks());

/**
 * The key counts 17 + 23 + 69 + 1 = 110 beads, the number that the incomplete chart below falls
 * short of.
 */
const CHART = { ok: true, cols: 16, rows: 14, legend: { E8: 17, E9: 23, H7: 69, H3: 1 } };

test('the hidden page reads a chart with the phone’s own models', async () => {
  const stages: object[] = [];
  const answer = await readOnPhone(
    'lane',
    chart,
    (event) => stages.push(event),
    new AbortController().signal,
  );
  expect(answer).toMatchObject({ ...CHART, unreadN: 0, readFailed: false, scale: 1 });
  expect(stages).toContainEqual({ stage: 'lane:pixels' });
}, 120_000);

// Starts the second reading from within the first one's progress, so that it is sure to come in
// the middle. The first must then answer that another chart was begun, and the second must finish
// without the cloud.
test('the next chart ends the reading of the last, and is read on the phone as well', async () => {
  let next: Promise<object> | undefined;
  const stages: string[] = [];
  // Only the second reading's stages are kept, as the missing fallback at the end is to be proved
  // for it.
  const onNext = (event: object) => stages.push((event as { stage: string }).stage);
  const last = await readChartHere('lane', chart, (event) => {
    // Its models are open by then.
    if ((event as { stage: string }).stage === 'lane:pixels') next ??= readChartHere('lane', chart, onNext);
  });
  expect(last).toMatchObject({ ok: false, reason: '已开始识别另一张图纸' });
  expect(await next).toMatchObject(CHART);
  expect(stages).not.toContain('fallback');
}, 120_000);

/** The chart without a few of the beads that its key counts. */
async function incomplete(): Promise<string> {
  const picture = await createImageBitmap(await (await fetch(chart)).blob());
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(picture, 0, 0);
  context.fillStyle = '#ffffff';
  // Paints six beads white, for columns 1 to 6: the squares start at x = 107, 139 and so on to
  // 267. They are 28 pixels wide at a step of 32, so a strip between them stays as it was.
  for (let column = 1; column < 7; column++) context.fillRect(75 + 32 * column, 311, 28, 28);
  return URL.createObjectURL(await canvas.convertToBlob());
}

test.each([
  ['the cloud’s reading counts', true],
  ['the phone’s own stands when the cloud can’t be reached', false],
])(
  'where beads are missing by a chart’s key, %s',
  async (_, isReached) => {
    const uri = await incomplete();
    const { fetch } = window;
    // Only requests to the recognition service fail, with the kind of error that fetch gives when
    // a network is down. Those to the phone go through, so its own reading still works.
    vi.spyOn(window, 'fetch').mockImplementation((to, init) =>
      isReached || !`${to}`.includes('/recognise') ? fetch(to, init) : Promise.reject(new TypeError()),
    );
    const answer = (await readChartHere('lane', uri, () => {})) as { ver: string };
    // 110 beads by the key less the six painted over leave 104, whoever has read the chart.
    expect(answer).toMatchObject({ ok: true, cols: 16, rows: 14, filled: 104 });
    // The version tells who answered: it begins with "lane" just when the phone's own reading
    // stood.
    expect(answer.ver.startsWith('lane')).toBe(!isReached);
  },
  120_000,
);

test('any page can prepare a chart with the models’ runtime for the web', async () => {
  const picture = await (await fetch(chart)).blob();
  // The picture has to be on the phone before the driver runs. The reply gives the decoded size,
  // which the driver is told along with the address.
  const written = await fetch('/api/phone/web/working-picture', { method: 'POST', body: picture });
  const { w, h } = await written.json();
  const frame = document.createElement('iframe');
  // A frame has no window until it is in the document, so this comes before the next line.
  document.body.append(frame);
  const page = frame.contentWindow as unknown as Window & LanePage;
  const answer = await new Promise<{ ok: boolean; message?: string; prepare?: LanePrepareResult }>(
    (resolve, reject) => {
      // The handler is in place before the driver loads, as the prepared record comes back through
      // it and settles the promise.
      page.messageHandlers = { TsLanePrepared: { post: (record) => resolve(record as { ok: boolean }) } };
      const driver = page.document.createElement('script');
      driver.src = '/api/phone/web/pages/lane/lane-driver.js';
      driver.onload = () =>
        page.TsLanePrepare?.run({ url: '/api/phone/web/working-picture', w, h, scale: 1 });
      driver.onerror = reject;
      page.document.head.append(driver);
    },
  );
  frame.remove();
  // Checked first so that a failed run shows its message rather than a mere mismatch.
  expect(answer.message).toBeUndefined();
  expect(answer.prepare).toMatchObject({ ...CHART, prepareOnly: true });
}, 240_000);

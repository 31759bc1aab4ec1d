/*
 * Drives the app in a browser against a projector box that the host serves, whose state and latest
 * frame are read back over HTTP. The tests share one app and one box and depend on their order:
 * each starts from the page, the stored connection and the box settings that the one before has
 * left. Light is judged by sampling the frame at the pixel that falls on each peg and comparing
 * the resulting text picture with an expected block.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import type { BoxState } from '../../host/projector-box/box.ts';
import { FRAME_H, FRAME_W, lightOnTable, pegboard, pixelOnPeg } from '../../host/projector-box/light.ts';
import { readableCanvas } from '../shell/picture.ts';
import { eventually, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('projector');
const BOX = '/api/projector-box/projector';
const { find, openPhoto } = inPage(app);
const isOpen = () => find('#pcPage').classList.contains('active');
const boxState = async (): Promise<BoxState> => (await fetch(BOX)).json();
const tellBox = (settings: object) =>
  fetch(`${BOX}/settings`, { method: 'PATCH', body: JSON.stringify(settings) });
const lastToast = () => [...app.document.querySelectorAll('.toast')].at(-1)?.textContent;

/**
 * Tried again until it succeeds, because the scanner opens some time after the press and `find`
 * gives null until then.
 */
const scan = (choice: 'box' | 'text' | '', text = '') =>
  eventually(() => {
    find<HTMLTextAreaElement>('#phoneScanner textarea').value = text;
    find(`#phoneScanner button[value="${choice}"]`).click();
  });

/** The pegs of a 52 × 52 board that get this much light, by rows. */
async function litPegs(brightness: number): Promise<string> {
  const picture = await createImageBitmap(await (await fetch(`${BOX}/frame`)).blob());
  const frame = readableCanvas(FRAME_W, FRAME_H);
  frame.drawImage(picture, 0, 0);
  const light = lightOnTable((await boxState()).picture, 'straight');
  const pegs: string[] = [];
  for (let row = 0; row < 52; row++) {
    let lit = '';
    for (let column = 0; column < 52; column++) {
      const { x, y } = pixelOnPeg(light, pegboard(52), column, row);
      // The brightest of red, green and blue decides, so a pure red bead counts as lit just as a
      // white one does.
      lit += Math.max(...frame.getImageData(x, y, 1, 1).data.slice(0, 3)) > brightness ? '#' : ' ';
    }
    pegs.push(lit.trimEnd());
  }
  // Trimming drops the empty rows above and the first row's indent, so only the later rows tell
  // the column, and nothing tells how far down the block lies. `block` trims alike: 2 columns, 2
  // rows and indent 3 give "##", then "   ##".
  return pegs.join('\n').trim();
}

/** What `litPegs` answers for a block of lit pegs, so many from the board's left edge. */
const block = (columns: number, rows: number, indent: number) =>
  Array(rows)
    .fill(' '.repeat(indent) + '#'.repeat(columns))
    .join('\n')
    .trim();

beforeAll(async () => {
  find<HTMLSelectElement>('#sizeSelect').value = '16';
  // Four quarters, scaled up to 16 × 16 beads: yellow is the upper right 8 × 8, red the rest.
  await openPhoto(['ry', 'rr']);
  const { services } = await app.eval(`import('/app/shell/services.ts')`);
  services.openBeadingPage({ boardSize: 52 });
});

test('from the guide through the code to the board: every bead is lit on its peg, and the remote goes on', async () => {
  find('#bdFlat').click();
  await scan('box');
  await eventually(() => expect(lastToast()).toBe('已投影'));
  // The pattern lies in the middle of the board: (52 - 16) / 2 = 18 free pegs on its left.
  expect(await litPegs(120)).toBe(block(16, 16, 18));

  const { frames } = await boxState();
  // Two steps down lead from the "all" entry past the first colour to the second, which OK then
  // ticks off.
  for (const key of ['down', 'down', 'ok']) await fetch(`${BOX}/press/${key}`, { method: 'POST' });
  await eventually(() => expect(lastToast()).toBe('已完成 1/2 色'));
  expect([...app.document.querySelectorAll('#pcPage .colours b')].map((code) => code.textContent)).toEqual([
    '全亮',
    expect.not.stringContaining('✓'),
    expect.stringContaining('✓'),
  ]);
  await eventually(async () => expect((await boxState()).frames).toBeGreaterThan(frames));
});

test('the light follows where the pattern is moved, mirrored and scaled to, and the menu starts it anew', async () => {
  const tap = (label: string) =>
    [...app.document.querySelectorAll<HTMLElement>('#pcPage button, #pcPage label.row')]
      .findLast((each) => each.textContent.trim().startsWith(label))
      ?.click();
  const isLit = (pegs: string) => eventually(async () => expect(await litPegs(120)).toBe(pegs));
  for (const row of ['first', 'last']) find(`#pcPage .colours button:${row}-child`).click();
  // Only the yellow quarter is lit now. It begins 8 beads into the pattern, at peg 18 + 8 = 26;
  // mirrored, it begins at 18, and with the pattern in the board's corner at 0.
  await isLit(block(8, 8, 26));
  tap('▦画面');
  tap('左右镜像');
  await isLit(block(8, 8, 18));
  tap('✥平移');
  tap('左上');
  await isLit(block(8, 8, 0));

  tap('⌖校准');
  tap('拉宽');
  tap('放大');
  // The box applies scale and stretch itself, so these show in its settings and not in the frame.
  await eventually(async () =>
    expect((await boxState()).picture).toMatchObject({ scale: 1.02, aspectx: 1.02 }),
  );
  tap('自定义');
  tap('保存版型');
  expect(lastToast()).toMatch(/^已保存版型/);
  tap('52×52');
  tap('完成，开始拼豆');
  expect(lastToast()).toBe('校准完成，开始拼豆');

  const choose = async (item: string, outcome: string) => {
    tap('投影···');
    tap(item);
    await eventually(() => expect(lastToast()).toBe(outcome));
  };
  await choose('重置投影画面', '投影已重置：旋转/缩放/平移/梯形校正全部归零');
  expect((await boxState()).picture).toMatchObject({ scale: 1, aspectx: 1 });
  await choose('清屏回待机', '已清屏，投影回待机');
  await choose('重新投影', '已重新投影');
  // The pattern is still at the left edge but no longer mirrored, so yellow is back at 0 + 8.
  await isLit(block(8, 8, 8));
});

test('a slow box loses no press of its remote', async () => {
  const lit = () => find('#pcPage .mid b').textContent;
  await tellBox({ delayMs: 300 });
  await new Promise((resolve) => setTimeout(resolve, 3000)); // polls that pile up are given up after two
  const before = lit();
  await fetch(`${BOX}/press/up`, { method: 'POST' });
  await eventually(() => expect(lit()).not.toBe(before));
  await tellBox({ delayMs: 0 });
});

test('a box that no longer takes the token is forgotten, and a scan given up opens nothing', async () => {
  find('#pcPage .back').click();
  // The page's farewell has to reach the box before it starts to refuse requests.
  await eventually(async () => expect((await boxState()).passthrough).toBe(false));
  await tellBox({ refusing: true });
  // Two presses must share one scanner: a single cancel has to leave none behind.
  for (const _impatient of [1, 2]) find('#bdFlat').click();
  await scan('');
  await eventually(() => expect(lastToast()).toBe('已取消扫码'));
  expect(isOpen()).toBe(false);
  expect(find('#phoneScanner')).toBe(null);
  expect(app.localStorage.getItem('zqlt_frame_url')).toBe(null);

  find('#bdFlat').click();
  await scan('box');
  await eventually(() => expect(lastToast()).toBe('连接投影失败：确认投影已开机且与手机同 Wi-Fi'));
  expect(isOpen()).toBe(false);
});

test('a code without addresses ends the wait, so a later scan opens only what it was made for', async () => {
  await tellBox({ refusing: false });
  app.localStorage.clear();
  const { services } = await app.eval(`import('/app/shell/services.ts')`);
  const proceed = vi.fn();
  services.connectProjector(proceed);
  // The first base names a host where an IPv4 address is expected, so the code is turned down.
  await scan('text', 'zq://activate?notify=http://box.local:80&frame=http://10.0.0.9:81&token=1');
  await eventually(() => expect(lastToast()).toBe('投影码缺少连接地址，请确认投影端已连上 WiFi'));

  find('#bdFlat').click();
  await scan('box');
  await eventually(() => expect(isOpen()).toBe(true));
  // The callback waiting for the failed scan must be gone. Asked again, it runs without a scan, as
  // the connection is stored by now.
  expect(proceed).not.toHaveBeenCalled();
  services.connectProjector(proceed);
  await eventually(() => expect(proceed).toHaveBeenCalledOnce());
});

test('who leaves the guide while a box is slow to answer is followed by no page', async () => {
  find('#pcPage .back').click();
  await tellBox({ delayMs: 300 });
  find('#bdFlat').click();
  find('#bdBack').click();
  // Far longer than the delay of 300 ms, so that a late answer would have had time to open the
  // page.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(isOpen()).toBe(false);
  await tellBox({ delayMs: 0 });
});

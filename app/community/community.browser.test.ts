/*
 * Drives the community screens from browsing to publishing, in one app that is opened once for all
 * tests. Calls to the gateway go through a replaced fetch, which records each request and replies
 * from `answers` if the operation has an entry there, or else passes the call on to the real
 * fetch. Prepared answers and toasts are cleared before each test, but the app's own state carries
 * over. The order of the tests therefore matters: the last one counts on the drawing saved by the
 * one before, and doesn't log in itself.
 */
import { beforeEach, expect, test } from 'vitest';
import type { GatewayReply } from '../shell/gateway.ts';
import { eventually, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('community');
const { find, press } = inPage(app);
const findAll = (selector: string) => [...app.document.querySelectorAll<HTMLElement>(selector)];
const textOf = (element: Element) => element.textContent.replace(/\s+/g, ' ').trim();
const text = (selector: string) => textOf(find(selector));
const back = () => app.__appHandleBack?.();
const open = () => findAll('.page.active, .mask.active').map(({ id }) => id);
const told = () => findAll('.toast').at(-1)?.textContent;
const pressText = (selector: string, label: string) =>
  findAll(selector)
    .find((each) => each.textContent.includes(label))
    ?.click();

/** What the cloud is made to answer, by operation; it answers all others itself. */
const answers: Record<string, GatewayReply | Promise<GatewayReply>> = {};
const requests: Record<string, never>[] = [];
/**
 * Kept before the replacement, which still needs it for whatever has no prepared answer.
 */
const realFetch = app.fetch;
app.fetch = async (address, options) => {
  if (!String(address).endsWith('/gateway')) return realFetch(address, options);
  const request = JSON.parse(String(options?.body));
  requests.push(request);
  const answer = answers[request.op];
  // A prepared answer may be a pending promise, which holds the reply back until the test resolves
  // it.
  return answer ? Response.json(await answer) : realFetch(address, options);
};

beforeEach(() => {
  // Emptied in place, because the replaced fetch reads this same object.
  for (const op of Object.keys(answers)) delete answers[op];
  for (const toast of findAll('.toast')) toast.remove();
});

test('a pattern of the library is found, looked at and taken to its beads', async () => {
  answers.list = { code: 500, message: '维护中' };
  press('[data-tab=discover]');
  await eventually(() => expect(text('#cmlState')).toBe('加载失败：维护中'));
  delete answers.list;
  // Leaving the tab and coming back has to load the list again after the failure.
  press('[data-tab=home]');
  press('[data-tab=discover]');
  await eventually(() => expect(findAll('#cmlFall button').length).toBeGreaterThan(3));

  pressText('#cmlThemes button', '人物');
  expect(findAll('#cmlFall button').map((card) => textOf(card))).toEqual(['草帽女孩 24×27 · 人物']);
  press('#cmlFall button');
  await eventually(() => expect(text('#cmldList')).toContain('豆子清单'));
  expect(text('#cmlDetailPage .figures')).toMatch(/^\d+色号数 \d+拼豆数 24×27/);
  press('#cmldGo');
  await eventually(() => expect(open()).toEqual(['bcPage']));
  back();
  expect(open()).toEqual([]);
});

test('who leaves while a pattern loads is left in peace', async () => {
  let arrive = (_: GatewayReply) => {};
  press('[data-tab=discover]');
  press('#cmlFall button');
  // The button stays disabled until the detail reply has brought the address of the pattern's
  // data.
  await eventually(() => expect(find<HTMLButtonElement>('#cmldGo').disabled).toBe(false));
  // The promise runs its function at once, so `arrive` is the real resolver before the button is
  // pressed.
  answers.grid = new Promise((resolve) => {
    arrive = resolve;
  });
  press('#cmldGo');
  expect([back(), open()]).toEqual([true, ['cmlPage']]);
  // The grid itself is valid, so only the user's leaving can keep the beading screen shut.
  arrive({ code: 0, data: { w: 1, h: 1, colorMap: {}, pixelGrid: [['']] } });
  // Nothing should change here, so there is no condition to wait for; the pause gives a late
  // opening time to show.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(open()).toEqual(['cmlPage']);
});

test('a report says of which pattern, why and by whom, and stays when it does not arrive', async () => {
  press('[data-tab=discover]');
  press('#cmlFall button');
  await eventually(() => expect(find<HTMLButtonElement>('#cmldGo').disabled).toBe(false));
  press('#cmldReport');
  pressText('#cmlrReasons button', '违法违规');
  find<HTMLTextAreaElement>('#cmlrDetail').value = ' 说明 ';
  answers.report = { code: 429, message: '操作太频繁，请稍后再试' };
  press('#cmlrSubmit');
  await eventually(() => expect(text('#cmlrErr')).toBe('操作太频繁，请稍后再试'));
  delete answers.report;
  press('#cmlrSubmit');
  await eventually(() => expect(told()).toContain('举报已提交，感谢反馈'));
  // The failed attempt was recorded too; the last request is the repeated one, with the blanks
  // around the detail trimmed.
  expect(requests.at(-1)).toMatchObject({ op: 'report', reason: 'illegal', detail: '说明', contact: '' });
  expect(open()).toEqual(['cmlPage', 'cmlDetailPage']);
  back();
});

async function savePattern(): Promise<void> {
  press('[data-tab=discover]');
  press('#cmlFall button');
  await eventually(() => expect(find<HTMLButtonElement>('#cmldSave').disabled).toBe(false));
  press('#cmldSave');
  await eventually(() => expect(told()).toBe('已保存到我的图纸'));
}

/**
 * `drawings` is the number of all drawings saved so far, including those of earlier tests.
 */
async function chooseAmong(drawings: number): Promise<void> {
  press('[data-tab=my]');
  press('#myCreatorCell');
  press('#creatorPublish');
  await eventually(() => expect(findAll('#bpkGrid button')).toHaveLength(drawings));
}

test('saved patterns are published one after another, each under its own name', async () => {
  await savePattern();
  await chooseAmong(1);
  press('#bpkGrid button');
  press('#bpkNext');
  press('#bfmGo');
  await eventually(() => expect(text('#bfmErr')).toBe('发布需先登录'));
  expect(open()).toContain('zqmemAuthMask');

  answers.login = { code: 0, data: { token: 'token', user: { phone: '13912345678' } } };
  find<HTMLInputElement>('#zqmemAuthPhone').value = ' 13912345678 ';
  find<HTMLInputElement>('#zqmemAuthPwd').value = 'beads123';
  press('#zqmemAuthGo');
  await eventually(() => expect(told()).toBe('登录成功'));
  press('#bfmGo');
  // Logging in doesn't publish by itself: the second press gets past the login check and stops at
  // the consent.
  await eventually(() => expect(text('#bfmErr')).toBe('请先勾选原创授权声明'));

  const name = find<HTMLInputElement>('#bfmItems input');
  name.value = ' 小礼物 ';
  // Setting a value from a script fires no input event, so it is sent by hand.
  name.dispatchEvent(new Event('input'));
  pressText('#bfmThemes button', '配饰');
  press('#bfmAgree');
  answers.submit = { code: 500 };
  press('#bfmGo');
  await eventually(() => expect(told()).toBe('发布完成：成功 0 张，失败 1 张，审核通过后上架'));
  // A failed upload leaves the typed name as it was, ready for another attempt.
  expect(name.value).toBe(' 小礼物 ');
  // Drops the failed upload, so that the filter below finds only those of the next attempt.
  requests.length = 0;
  answers.submit = { code: 0 };
  // The title's markup must show as plain letters, and an unknown status must read as under
  // review.
  answers.myUploads = { code: 0, data: { rows: [{ title: '<b>小礼物', status: 'new state' }] } };
  // The loop goes through the characters of the string, so the button is pressed 12 times, and
  // still only one upload may go out.
  for (const _ of 'a double tap') press('#bfmGo');
  await eventually(() => expect(told()).toBe('发布完成：成功 1 张，审核通过后上架'));
  await eventually(() => expect(text('#cmluList')).toBe('<b>小礼物审核中'));
  const [upload, ...again] = requests.filter(({ op }) => op === 'submit');
  expect(again).toEqual([]);
  expect(upload).toMatchObject({ title: '小礼物', theme: 'accessory', token: 'token', nick: '' });
  expect(upload?.previewPng).toMatch(/^data:image\/png/);
  expect([back(), back(), open()]).toEqual([true, true, ['myPage']]);
});

test('whoever goes back after a partly failed publishing finds only the rest picked', async () => {
  await savePattern();
  await chooseAmong(2);
  for (const drawing of findAll('#bpkGrid button')) drawing.click();
  press('#bpkNext');
  press('#bfmAgree');
  const codes = [0, 500];
  answers.submit = {
    // Turning the reply into JSON reads `code` once per request, so the first upload gets 0, the
    // second 500 and later ones 0.
    get code() {
      return codes.shift() ?? 0;
    },
  };
  press('#bfmGo');
  await eventually(() => expect(told()).toContain('成功 1 张，失败 1 张'));
  back();
  // Of the two picked drawings one was published, so 1 is left.
  expect(text('#bpkNext')).toBe('下一步：填资料（1）');
});

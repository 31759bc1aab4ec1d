/*
 * Drives the opened app through its own page and checks what people get to see of their account.
 * One app serves all tests, so stored data, the login and the variables `answer` and `asked` carry
 * over from one test to the next. A test puts the cloud's reply into `answer`, presses buttons,
 * waits with `eventually` where a request is under way, and reads what was sent from `asked`.
 * Tests that sign in need a signed-out start, because the same button signs out while somebody is
 * logged in.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { GatewayReply } from '../shell/gateway.ts';
import { eventually, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('account');
const { find, press, load } = inPage(app);
const { openOutside } = await load<typeof import('./outside.ts')>('/app/account/outside.ts');
const storage = app.localStorage;
const text = (selector: string) => find(selector).textContent.replace(/\s+/g, ' ').trim();
const told = () => [...app.document.querySelectorAll('.toast')].at(-1)?.textContent;
const field = (id: string) => find<HTMLInputElement>(`#zqmemAuth${id}`);
/**
 * Takes the first button in the sheet whose label contains the text. A missing button is passed
 * over without an error and shows only in a later expectation.
 */
const pressText = (label: string) =>
  [...app.document.querySelectorAll<HTMLElement>('#mySheet button')]
    .find((button) => button.textContent.includes(label))
    ?.click();

let answer: GatewayReply = { code: 0 };
let asked: Record<string, unknown> = {};
const realFetch = app.fetch;
// The reply is looked up when the request comes, so a test sets `answer` before it presses.
// `asked` holds just the latest account request.
app.fetch = async (address, options) => {
  const request = options?.body ? JSON.parse(String(options.body)) : {};
  if (request.action !== 'auth') return realFetch(address, options); // the home screen's banners
  asked = request;
  return Response.json(answer);
};

beforeEach(() => {
  // A toast left by the test before could fulfil a wait on `told()` too early.
  for (const toast of app.document.querySelectorAll('.toast')) toast.remove();
  press('[data-tab=my]');
});

async function signIn(): Promise<void> {
  answer = { code: 0, data: { token: 'token', user: { phone: '13912345678' } } };
  press('#myAuthBtn');
  field('Phone').value = '13912345678';
  field('Pwd').value = 'beads123';
  press('#zqmemAuthGo');
  await eventually(() => expect(text('#myAuthBtn')).toBe('退出账号'));
}

test('signing in says what is wrong, and goes on without text messages', async () => {
  press('#myAuthBtn');
  press('#zqmemAuthRegister');
  // The second digit must lie between 3 and 9, so 129… is refused and 139… passes.
  field('Phone').value = '12912345678';
  press('#zqmemAuthGo');
  expect(text('#zqmemAuthErr')).toBe('手机号格式不正确');
  field('Phone').value = '13912345678';
  field('Pwd').value = '12345';
  press('#zqmemAuthGo');
  expect(text('#zqmemAuthErr')).toBe('密码需 6-32 位');
  // Still the object from the start, as both faults were found before a request was made. An
  // earlier test that calls the cloud would break this.
  expect(asked).toEqual({});

  // Hides the code field for as long as this app runs, also for the tests below.
  answer = { code: 503 };
  press('#zqmemAuthSendCode');
  await eventually(() => expect(told()).toBe('短信服务未开通，请用密码'));
  expect(field('Code').checkVisibility()).toBe(false);
  // A token without a user isn't accepted as a login, so code 0 still ends in the general fault.
  answer = { code: 0, data: { token: 'token' } };
  field('Pwd').value = 'beads123';
  press('#zqmemAuthGo');
  await eventually(() => expect(text('#zqmemAuthErr')).toBe('操作失败'));
  expect(asked).toEqual({ action: 'auth', op: 'register', phone: '13912345678', password: 'beads123' });
  expect(text('#myAuthBtn')).toBe('登录');
  press('#zqmemAuthClose');
});

test('a picture of the album becomes the portrait once it is saved', async () => {
  await signIn();
  const portrait = () => find<HTMLImageElement>('#myAvatar img').src;
  const before = portrait();
  press('#myAvatar');
  pressText('从图库选择');
  await eventually(() => find('#phoneAlbum [alt="cat.jpg"]').click());
  await eventually(() => expect(find<HTMLImageElement>('#mySheet img').src).toMatch(/^data:image\/jpeg/));
  // Until it is saved, the new picture lives in the sheet alone.
  expect(portrait()).toBe(before);
  pressText('保存');
  expect(portrait()).toMatch(/^data:image\/jpeg/);
  press('#myAvatar');
  pressText('恢复默认头像');
  pressText('保存');
  expect(portrait()).toBe(before);
  // Signing out asks first; the mocked answer lets it go through and leaves the next test signed
  // out.
  vi.spyOn(app, 'confirm').mockReturnValue(true);
  press('#myAuthBtn');
});

test('favourites are opened, removed one by one and all at once', () => {
  const openUrl = vi.fn();
  app.VezivBridge = { openUrl };
  const board = { title: '豆板', url: 'https://muvo.example/board', price: '19.9' };
  // The bare string is dropped and missing fields become empty texts, so three of the four entries
  // are listed.
  storage.setItem(
    'zqlt_favorites',
    JSON.stringify([board, 'damaged', { title: '熨斗' }, { title: '收纳盒' }]),
  );
  press('#statFavs');
  expect(text('#mySheet .body')).toMatch(/豆板¥19.9.*熨斗.*收纳盒/);
  pressText('打开');
  expect(openUrl).toHaveBeenCalledWith(board.url);
  // Meets the first row, which leaves two favourites.
  pressText('移除');
  expect([text('#mySheet .body'), text('#statFavs b')]).toEqual([expect.not.stringContaining('豆板'), '2']);
  app.__appHandleBack?.();
  press('#mySettings');
  pressText('清除我的收藏');
  expect([told(), text('#statFavs b')]).toEqual(['已清空收藏', '0']);
  app.__appHandleBack?.();
});

test('the documents are there to be read, also where they are published', () => {
  const openUrl = vi.fn();
  app.VezivBridge = { openUrl };
  press('#mySettings');
  pressText('用户协议');
  expect([text('#webdocTitle'), text('#webdocBody').length > 500]).toEqual(['用户协议', true]);
  press('#webdocSource');
  expect(openUrl).toHaveBeenCalledWith('https://muvo.example/terms');
  press('#webdocClose');
  expect(find('#webdocMask').className).not.toContain('active');
});

test('signing out leaves no password behind, and keeps what people have made', async () => {
  await signIn();
  press('#myNickname');
  const name = find<HTMLInputElement>('#mySheet input');
  // The angle brackets must come out as text and not as markup.
  name.value = '<i>阿柚';
  // Setting the value from a script fires no event, and the sheet learns the name from this one.
  name.dispatchEvent(new Event('input'));
  pressText('保存');
  expect(text('#myNickname')).toBe('<i>阿柚');

  const { points } = JSON.parse(storage.getItem('zqlt_points') ?? '');
  vi.spyOn(app, 'confirm').mockReturnValue(true);
  press('#myAuthBtn');
  expect([text('#myAuthBtn'), text('#myNickname')]).toEqual(['登录', '拼豆爱好者']);
  expect([field('Pwd').value, text('#statPoints b')]).toEqual(['', String(points)]);
});

test('a new password ends the login on this phone too', async () => {
  await signIn();
  press('#mySettings');
  pressText('修改密码');
  answer = { code: 0 };
  // The phone number is still in its field from signing in. It matches the login on this phone,
  // which is why the reset ends that too.
  field('Pwd').value = 'beads456';
  field('Code').value = '123456';
  press('#zqmemAuthGo');
  await eventually(() => expect(told()).toBe('密码已重置，请重新登录'));
  expect([asked.op, text('#myAuthBtn')]).toEqual(['resetPwd', '登录']);
});

test('an account is deleted only with its password', async () => {
  await signIn();
  press('#mySettings');
  pressText('注销账号');
  answer = { code: 400, message: '手机号或密码不正确' };
  find<HTMLInputElement>('#zqDelPwd').value = 'wrong';
  pressText('确认注销');
  await eventually(() => expect(text('#zqDelErr')).toBe('手机号或密码不正确'));
  // The refusal left the sheet open with its password, so the second try sends 'wrong' again; only
  // the cloud's answer differs.
  answer = { code: 0 };
  pressText('确认注销');
  await eventually(() => expect(told()).toBe('账号已注销'));
  expect(asked).toMatchObject({ op: 'deleteAccount', token: 'token', password: 'wrong' });
  expect(text('#myAuthBtn')).toBe('登录');
});

test('a full storage is told, and damaged points are set aside', () => {
  press('#myNickname');
  // Replaced on the prototype, since a property set on localStorage itself would become a stored
  // entry.
  const full = vi.spyOn(app.Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  pressText('保存');
  expect(told()).toBe('保存失败，手机存储空间不足');
  expect(find('#myOverlay').className).toContain('active');
  // Has to come before the `setItem` below, which would throw as well.
  full.mockRestore();
  expect(app.__appHandleBack?.()).toBe(true);

  // JSON that breaks off can't be read, so the text is kept under another key and the points start
  // again at the gift of 100.
  storage.setItem('zqlt_points', '{"points": 260');
  press('#statPoints');
  expect([text('#ptcPoints'), storage.getItem('zqlt_points_damaged1')]).toEqual(['100', '{"points": 260']);
  app.__appHandleBack?.();
});

test('links lead out of the app, never into it', () => {
  const openUrl = vi.fn();
  app.VezivBridge = { openUrl };
  // URL parsing drops leading blanks and line breaks and lowers the scheme, so the second link
  // counts as `javascript:`. The last one is no full address at all.
  for (const link of [
    'javascript:alert(1)',
    ' JAVA\nscript:alert(1)',
    'data:text/html,x',
    'file:///etc',
    'x',
  ]) {
    openOutside(link);
  }
  expect(openUrl).not.toHaveBeenCalled();
  openOutside('https://muvo.example/shop');
  expect(openUrl).toHaveBeenCalledWith('https://muvo.example/shop');
});

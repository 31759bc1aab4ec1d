import { afterAll, expect, test, vi } from 'vitest';
import { decodePNG } from '../../lane/node/png.ts';
import { dataFolder } from '../data-folder.ts';
import { createCloud } from './cloud.ts';
import { openDatabase } from './database.ts';
import { review } from './review.ts';

const PHONE = '13912345678';
const PNG =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';
const RED = { hex: '#E7002F', name: 'F5', count: 99 };
const UPLOAD = {
  title: ' 小红点 ',
  theme: 'text',
  w: 2,
  h: 1,
  gridData: { w: 2, h: 1, colorMap: { '#E7002F': RED }, pixelGrid: [['', '#E7002F']] },
  previewPng: PNG,
  nick: '豆子',
};

const database = await openDatabase(dataFolder());
const cloud = createCloud(database);
afterAll(() => database.close());

async function ask(action: string, op: string, fields: object = {}, address = '10.0.0.1') {
  const reply = await cloud.request(
    '/gateway',
    { method: 'POST', body: JSON.stringify({ action, op, ...fields }) },
    { incoming: { socket: { remoteAddress: address } } },
  );
  return reply.json();
}

/** The code that the console shows, as the phone's owner would read it. */
async function codeFor(scene: string, phone = PHONE): Promise<string> {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  expect(await ask('auth', 'sendCode', { phone, scene })).toEqual({ code: 0 });
  const [line] = log.mock.lastCall as [string];
  log.mockRestore();
  return /(\d+)$/.exec(line)?.[1] ?? '';
}

async function register(phone: string): Promise<string> {
  const code = await codeFor('register', phone);
  return (await ask('auth', 'register', { phone, password: 'beads123', code })).data.token;
}

test('an account lives from its first code to its end', async () => {
  const code = await codeFor('register');
  const account = { phone: PHONE, password: 'beads123' };
  expect(await ask('auth', 'register', { ...account, code: 'wrong' })).toMatchObject({ code: 400 });
  expect(await ask('auth', 'resetPwd', { phone: PHONE, newPassword: 'stolen1', code })).toMatchObject({
    code: 400,
  });
  expect(await ask('auth', 'register', { ...account, code })).toMatchObject({
    code: 0,
    data: { token: expect.any(String), user: { phone: PHONE } },
  });
  expect(await ask('auth', 'login', { phone: PHONE, code })).toMatchObject({ code: 400 });
  expect(await ask('auth', 'login', { phone: PHONE, password: 'beads124' })).toMatchObject({ code: 400 });
  const { token } = (await ask('auth', 'login', account)).data;
  expect(await ask('community', 'myStats', { token })).toMatchObject({ code: 0 });

  const reset = { phone: PHONE, newPassword: 'new-beads', code: await codeFor('reset') };
  expect(await ask('auth', 'resetPwd', reset)).toEqual({ code: 0 });
  expect(await ask('community', 'myStats', { token })).toMatchObject({ code: 401 });

  const signedIn = (await ask('auth', 'login', { phone: PHONE, code: await codeFor('login') })).data;
  await ask('community', 'submit', { ...UPLOAD, token: signedIn.token });
  expect(await ask('auth', 'deleteAccount', { ...signedIn, password: 'beads123' })).toMatchObject({
    code: 400,
  });
  expect(await ask('auth', 'deleteAccount', { ...signedIn, password: 'new-beads' })).toEqual({ code: 0 });
  expect(await ask('community', 'myUploads', signedIn)).toMatchObject({ code: 401 });
  expect(await review(database, [])).toContain('Waiting: 0');
});

test('nothing that lets somebody in is stored as it is', async () => {
  const token = await register('13800000001');
  await codeFor('login', '13800000001');
  const tables = await Promise.all(
    ['accounts', 'tokens', 'codes'].map((table) => database.execute(`select * from ${table}`)),
  );
  const stored = JSON.stringify(tables.map(({ rows }) => rows));
  expect(stored).not.toContain('beads123');
  expect(stored).not.toContain(token);
  expect(stored).not.toMatch(/"\d{6}"/);
});

test('passwords and codes can be tried a few times only, whatever the address', async () => {
  await register('13800000002');
  const guess = (nr: number) =>
    ask('auth', 'login', { phone: '13800000002', password: `guess${nr}` }, `10.0.1.${nr}`);
  for (let nr = 1; nr <= 10; nr++) expect(await guess(nr)).toMatchObject({ code: 400 });
  expect(await guess(11)).toMatchObject({ code: 429 });
});

test('without text messages people register with a password, and nobody resets one', async () => {
  vi.stubEnv('SMS', 'off');
  const phone = '13800000003';
  expect(await ask('auth', 'sendCode', { phone, scene: 'register' })).toMatchObject({ code: 503 });
  expect(await ask('auth', 'register', { phone, password: 'beads123' })).toMatchObject({ code: 0 });
  expect(await ask('auth', 'resetPwd', { phone, newPassword: 'stolen1', code: '' })).toMatchObject({
    code: 503,
  });
  vi.unstubAllEnvs();
});

test('an upload is shown to all once it is approved, until it is taken down', async () => {
  const token = await register('13800000004');
  const listed = async () =>
    (await ask('community', 'list')).data.list.map(({ title }: { title: string }) => title);
  expect(await ask('community', 'submit', { ...UPLOAD, token })).toEqual({ code: 0 });
  expect(await listed()).not.toContain('小红点');
  const id = /(\w+) {2}小红点/.exec(await review(database, []))?.[1] ?? '';
  expect(await ask('community', 'grid', { id })).toMatchObject({ code: 404 });

  await review(database, ['reject', id, '太小了']);
  // Its answer was lost on the way, so the phone sends it again.
  expect(await ask('community', 'submit', { ...UPLOAD, token })).toEqual({ code: 0 });
  expect((await ask('community', 'myStats', { token })).data).toMatchObject({ total: 1, pend: 1 });

  await review(database, ['approve', id]);
  expect(await listed()).toContain('小红点');
  const { data } = await ask('community', 'detail', { id });
  expect(data).toMatchObject({ title: '小红点', authorName: '豆子', colorCount: 1, beadCount: 1 });
  const beads = await (await cloud.request(data.dataUrl)).json();
  expect(beads).toEqual((await ask('community', 'grid', { id })).data);
  expect(beads.colorMap['#E7002F']).toEqual({ ...RED, count: 1 });
  await ask('community', 'grid', { id });
  expect((await ask('community', 'detail', { id })).data.hot).toBe(1);
  expect((await cloud.request(data.imgUrl)).headers.get('Content-Type')).toBe('image/svg+xml');

  const report = { id, reason: 'infringe', detail: '是我画的', contact: '' };
  expect(await ask('community', 'report', report)).toEqual({ code: 0 });
  expect(await review(database, [])).toContain('是我画的');
  await review(database, ['take-down', id, '侵权']);
  expect(await listed()).not.toContain('小红点');
  expect((await cloud.request(data.imgUrl)).status).toBe(404);
  expect((await ask('community', 'myUploads', { token })).data.rows).toEqual([
    { title: '小红点', status: 'taken_down', reviewNote: '侵权' },
  ]);
  expect((await ask('community', 'myStats', { token })).data).toEqual({
    total: 1,
    live: 0,
    pend: 0,
    rej: 0,
    down: 1,
  });
});

test('the picture of an upload shows its beads, whatever picture was sent', async () => {
  const token = await register('13800000006');
  const pixelGrid = [['', ...Array(99).fill('#E7002F')]];
  const gridData = { w: 100, h: 1, colorMap: { '#E7002F': RED }, pixelGrid };
  await ask('community', 'submit', { ...UPLOAD, title: '长条', w: 100, gridData, token });
  const { imgUrl } = (await ask('community', 'myUploads', { token })).data.rows[0];
  const { w, h, rgb } = decodePNG(new Uint8Array(await (await cloud.request(imgUrl)).arrayBuffer()), 2 ** 20);
  expect([w, h]).toEqual([700, 7]);
  const colourAt = (x: number) => [...rgb.slice(x * 3, x * 3 + 3)];
  expect([colourAt(6), colourAt(7)]).toEqual([
    [255, 255, 255],
    [231, 0, 47],
  ]);
});

test('an upload that the app could not have made is refused', async () => {
  const token = await register('13800000005');
  const { gridData } = UPLOAD;
  const script = '"/><script>';
  const faults: Record<string, object> = {
    'no title': { title: '  ' },
    'a title that shows nothing': { title: '\u200b\u202e' },
    'a long title': { title: '豆'.repeat(21) },
    'an unknown theme': { theme: 'x' },
    'another size than its beads': { w: 3 },
    'a row too short': { gridData: { ...gridData, pixelGrid: [['#E7002F']] } },
    'a colour without a bead': { gridData: { ...gridData, pixelGrid: [['', '#000000']] } },
    'markup for a colour': { gridData: { w: 1, h: 1, colorMap: { [script]: RED }, pixelGrid: [[script]] } },
    'no bead at all': { gridData: { ...gridData, pixelGrid: [['', '']] } },
    'a picture that is none': { previewPng: `data:image/png;base64,${btoa('<html>')}` },
  };
  for (const [fault, fields] of Object.entries(faults)) {
    expect(await ask('community', 'submit', { ...UPLOAD, ...fields, token }), fault).toMatchObject({
      code: 400,
    });
  }
  expect(await ask('community', 'submit', UPLOAD)).toMatchObject({ code: 401 });
});

test('the library is never empty', async () => {
  const { list } = (await ask('community', 'list')).data;
  expect(list.length).toBeGreaterThanOrEqual(12);
});

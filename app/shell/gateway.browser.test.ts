/*
 * Checks how the gateway calls turn replies, failures and delays into one form of answer, and how
 * a stored login joins the requests. A spy stands in for `fetch`, and each test begins without a
 * login and with a plain success as the reply.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authCall, communityCall } from './gateway.ts';
import { clearLogin, isLoggedIn, storeLogin } from './login.ts';

const fetching = vi.spyOn(window, 'fetch');
const sent = () => JSON.parse(String(fetching.mock.lastCall?.[1]?.body));

beforeEach(() => {
  clearLogin();
  fetching.mockImplementation(async () => Response.json({ code: 0 }));
});
afterEach(() => vi.useRealTimers());

test.each([
  ['a refusal with an error status', new Response('{"code":401}', { status: 500 }), { code: 401 }],
  ['an error page', new Response('<html>'), { code: -1, message: '网络错误' }],
  ['a number', new Response('5'), { code: -1, message: '网络错误' }],
  ['nothing', new Response('null'), { code: -1, message: '网络错误' }],
])('the cloud answers %s', async (_, reply, expected) => {
  // A body can be read only once, and both calls below read it, so each gets a clone.
  fetching.mockImplementation(async () => reply.clone());
  expect([await communityCall('list'), await authCall('login', {})]).toEqual([expected, expected]);
});

test('the library gets twelve seconds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  fetching.mockImplementation(
    (_, options) =>
      new Promise((_, reject) => {
        // Like the real `fetch`, this one rejects on abort; otherwise it never settles.
        options?.signal?.addEventListener('abort', () => reject(new Error('aborted')));
      }),
  );
  // Not awaited yet, since the clock has to move first. `post` turns the rejection into a network
  // error, which `communityCall` replaces with its own message because the signal is aborted.
  const reply = communityCall('list');
  await vi.advanceTimersByTimeAsync(12_000);
  expect(await reply).toEqual({ code: -1, message: '超时' });
});

test('a login goes along with every question, and never lies readable on the phone', async () => {
  await communityCall('list');
  const { deviceId, ...rest } = sent();
  // Without a login the request has no `token` field at all, not even a null one.
  expect(rest).toEqual({ action: 'community', op: 'list' });
  expect(deviceId).toMatch(/^w/);

  expect(await storeLogin({ token: 'secret-token', user: { phone: '13912345678' } })).toBe(true);
  expect(Object.values(localStorage).join()).not.toContain('secret-token');
  await communityCall('myStats');
  expect(sent()).toMatchObject({ token: 'secret-token', deviceId });

  // A token that was stored unsealed still has to be sent as it stands.
  localStorage.setItem('zqlt_auth_token', 'of-an-older-version');
  await communityCall('myStats');
  expect(sent().token).toBe('of-an-older-version');
});

test.each([[{ user: { phone: '13912345678' } }], [{ token: 'secret-token' }], [undefined]])(
  'half a login is none: %j',
  async (answered) => {
    expect([await storeLogin(answered), isLoggedIn(), localStorage.getItem('zqlt_auth_token')]).toEqual([
      false,
      false,
      null,
    ]);
  },
);

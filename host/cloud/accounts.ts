import { randomBytes } from 'node:crypto';
import type { Client } from '@libsql/client';
import * as v from 'valibot';
import { countAttempt } from './attempts.ts';
import { SCENES, sendCode, useCode } from './codes.ts';
import { type Caller, type Operation, operation, Refusal } from './gateway.ts';
import { hashSecret, hashToken, isSecret, newToken } from './secrets.ts';

const DAY_MS = 86_400_000;
const TOKEN_LASTS_MS = 90 * DAY_MS;

const Phone = v.pipe(v.string(), v.regex(/^1[3-9]\d{9}$/, '手机号格式不正确'));
const Password = v.pipe(v.string(), v.minLength(6, '密码需 6-32 位'), v.maxLength(32, '密码需 6-32 位'));
const Typed = v.optional(v.pipe(v.string(), v.maxLength(32)), '');

/** The account that a token belongs to, as long as the token lasts. */
export async function accountOf(database: Client, token: unknown): Promise<number> {
  const { rows } = await database.execute({
    sql: 'select account from tokens where hash = ? and until > ?',
    args: [hashToken(String(token)), Date.now()],
  });
  if (!rows.length) throw new Refusal(401, '登录已失效，请重新登录');
  return Number(rows[0].account);
}

async function checkPassword(
  database: Client,
  phone: string,
  password: string,
  { address }: Caller,
): Promise<void> {
  await countAttempt(database, `password of ${phone}`, 10, 15);
  await countAttempt(database, `password from ${address}`, 100, 15);
  const { rows } = await database.execute({
    sql: 'select password from accounts where phone = ?',
    args: [phone],
  });
  if (!(await isSecret(password, rows[0]?.password as string | undefined))) {
    throw new Refusal(400, '手机号或密码不正确');
  }
}

async function signIn(database: Client, phone: string): Promise<object> {
  const token = newToken();
  const now = Date.now();
  const [, { rowsAffected }] = await database.batch(
    [
      { sql: 'delete from tokens where until < ?', args: [now] },
      {
        sql: 'insert into tokens (hash, account, until) select ?, id, ? from accounts where phone = ?',
        args: [hashToken(token), now + TOKEN_LASTS_MS, phone],
      },
    ],
    'write',
  );
  if (!rowsAffected) throw new Refusal(404, '该手机号还没有注册');
  return { token, user: { phone } };
}

export function accountOperations(database: Client): Record<string, Operation> {
  return {
    sendCode: operation(
      v.object({ phone: Phone, scene: v.picklist(SCENES) }),
      async ({ phone, scene }, caller) => {
        await sendCode(database, phone, scene, caller);
      },
    ),

    register: operation(
      v.object({ phone: Phone, password: Password, code: Typed }),
      async ({ phone, password, code }, { address }) => {
        await countAttempt(database, `register from ${address}`, 50, 60);
        if (process.env.SMS !== 'off') await useCode(database, phone, 'register', code);
        const { rowsAffected } = await database.execute({
          sql: 'insert into accounts (phone, password, author, created) values (?, ?, ?, ?) on conflict do nothing',
          args: [phone, await hashSecret(password), randomBytes(8).toString('hex'), Date.now()],
        });
        if (!rowsAffected) throw new Refusal(409, '该手机号已注册，请直接登录');
        return signIn(database, phone);
      },
    ),

    login: operation(
      v.object({ phone: Phone, password: Typed, code: Typed }),
      async ({ phone, password, code }, caller) => {
        if (password) await checkPassword(database, phone, password, caller);
        else await useCode(database, phone, 'login', code);
        return signIn(database, phone);
      },
    ),

    /** Whoever had the old password is signed out everywhere. */
    resetPwd: operation(
      v.object({ phone: Phone, newPassword: Password, code: Typed }),
      async ({ phone, newPassword, code }) => {
        await useCode(database, phone, 'reset', code);
        const [{ rowsAffected }] = await database.batch(
          [
            {
              sql: 'update accounts set password = ? where phone = ?',
              args: [await hashSecret(newPassword), phone],
            },
            {
              sql: 'delete from tokens where account = (select id from accounts where phone = ?)',
              args: [phone],
            },
          ],
          'write',
        );
        if (!rowsAffected) throw new Refusal(404, '该手机号还没有注册');
      },
    ),

    /** What the account has published goes with it. */
    deleteAccount: operation(
      v.object({ token: v.string(), password: Typed }),
      async ({ token, password }, caller) => {
        const account = await accountOf(database, token);
        const { rows } = await database.execute({
          sql: 'select phone from accounts where id = ?',
          args: [account],
        });
        await checkPassword(database, String(rows[0]?.phone), password, caller);
        await database.batch(
          [
            { sql: 'delete from patterns where account = ?', args: [account] },
            { sql: 'delete from tokens where account = ?', args: [account] },
            { sql: 'delete from accounts where id = ?', args: [account] },
          ],
          'write',
        );
      },
    ),
  };
}

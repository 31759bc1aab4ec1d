/*
 * Makes six-digit codes for a phone and checks them when they come back. Sending stores a salted
 * hash under phone and scene; using looks up the hash that hasn't expired, compares, and deletes
 * it. Both count the attempt before they touch the codes, so wrong guesses count too.
 */
import { randomInt } from 'node:crypto';
import type { Client } from '@libsql/client';
import { countAttempt } from './attempts.ts';
import { type Caller, Refusal } from './gateway.ts';
import { hashSecret, isSecret } from './secrets.ts';

const CODE_LASTS_MS = 5 * 60_000;

export const SCENES = ['register', 'reset', 'login'] as const;
type Scene = (typeof SCENES)[number];

/** SMS=off plays a cloud whose text messages aren't paid for yet. */
const requireSms = () => {
  if (process.env.SMS === 'off') throw new Refusal(503, '短信服务未开通');
};

/** Sends a phone the code that proves whose it is. */
export async function sendCode(
  database: Client,
  phone: string,
  scene: Scene,
  { address }: Caller,
): Promise<void> {
  requireSms();
  await countAttempt(database, `send to ${phone}`, 5, 60);
  await countAttempt(database, `send for ${address}`, 50, 60);
  // randomInt leaves out its upper bound, so 999999 is the highest code; 42 becomes "000042".
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const now = Date.now();
  // Phone and scene are the table's primary key, so a new code replaces the one sent before for
  // the same scene, and just the latest works.
  await database.batch(
    [
      { sql: 'delete from codes where until < ?', args: [now] },
      {
        sql: 'insert or replace into codes (phone, scene, hash, until) values (?, ?, ?, ?)',
        args: [phone, scene, await hashSecret(code), now + CODE_LASTS_MS],
      },
    ],
    'write',
  );
  console.log(`[短信] ${phone} 的验证码：${code}`);
}

/** A code is good for one use, and for what it was sent for. */
export async function useCode(database: Client, phone: string, scene: Scene, code: string): Promise<void> {
  requireSms();
  await countAttempt(database, `code of ${phone}`, 10, 15);
  const { rows } = await database.execute({
    sql: 'select hash from codes where phone = ? and scene = ? and until > ?',
    args: [phone, scene, Date.now()],
  });
  const hash = rows[0]?.hash as string | undefined;
  const isRight = await isSecret(code, hash);
  // The delete decides, not the comparison: when two requests bring the same right code at once,
  // one removes the row and the other affects none and is refused.
  const { rowsAffected } = isRight
    ? await database.execute({ sql: 'delete from codes where hash = ?', args: [hash as string] })
    : { rowsAffected: 0 };
  if (!rowsAffected) throw new Refusal(400, '验证码不正确或已过期');
}

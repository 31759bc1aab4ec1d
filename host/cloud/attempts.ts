import type { Client } from '@libsql/client';
import { Refusal } from './gateway.ts';

/** Counts one more attempt under this name, and refuses those beyond `most` in so many minutes. */
export async function countAttempt(
  database: Client,
  name: string,
  most: number,
  minutes: number,
): Promise<void> {
  if ((await count(database, name, minutes)) > most) throw new Refusal(429, '操作太频繁，请稍后再试');
}

/** Whether nothing was counted under this name for so many minutes. */
export const isFirst = async (database: Client, name: string, minutes: number): Promise<boolean> =>
  (await count(database, name, minutes)) === 1;

async function count(database: Client, name: string, minutes: number): Promise<number> {
  const now = Date.now();
  const [, counted] = await database.batch(
    [
      { sql: 'delete from attempts where until < ?', args: [now] },
      {
        sql: `insert into attempts (name, count, until) values (?, 1, ?)
          on conflict do update set count = count + 1 returning count`,
        args: [name, now + minutes * 60_000],
      },
    ],
    'write',
  );
  return Number(counted.rows[0].count);
}

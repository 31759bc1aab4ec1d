import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { Client, Row } from '@libsql/client';
import { Packed } from './gateway.ts';

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;

export const PUBLISHED = `select p.id, title, theme, w, h, colours, beads, nick, hot, submitted, approved, author
  from patterns p left join accounts a on a.id = account where status = 'approved'`;

/** A published pattern as the app knows it. */
export const itemOf = (row: Row, cloud: string) => ({
  id: row.id,
  title: row.title,
  theme: row.theme,
  w: row.w,
  h: row.h,
  imgUrl: `${cloud}patterns/${row.id}/picture`,
  authorName: row.nick || undefined,
  authorKey: row.author ?? undefined,
  hot: row.hot,
  ts: row.submitted,
  approvedAt: row.approved,
  colorCount: row.colours,
  beadCount: row.beads,
});

/** Phones read a long text several times as fast when it is plain ASCII. */
const asciiJson = (value: object): string =>
  JSON.stringify(value).replace(
    /[\u0080-\uffff]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

/**
 * The reply that lists the library, which every phone asks for. It is kept ready to send: made anew when a pattern comes
 * or goes, and each minute, since what people liked leads and new patterns get their chance.
 */
export function createListReply(database: Client) {
  let kept: { state: string; madeAt: number; reply: Promise<Packed> } | undefined;

  async function make(cloud: string): Promise<Packed> {
    const { rows } = await database.execute({
      sql: `${PUBLISHED} order by (hot + 1.0) / (2 + cast((? - approved) / ${DAY_MS} as int)) desc, p.rowid`,
      args: [Date.now()],
    });
    const list = rows.map((row) => itemOf(row, cloud));
    return new Packed(await promisify(gzip)(asciiJson({ code: 0, data: { list } })));
  }

  return async (cloud: string): Promise<Packed> => {
    const { rows } = await database.execute(
      `select count(*) as count, max(approved) as latest from patterns where status = 'approved'`,
    );
    const state = [rows[0].count, rows[0].latest, cloud].join();
    const previous = kept;
    if (previous?.state === state && Date.now() - previous.madeAt < MINUTE_MS) return previous.reply;
    const reply = make(cloud);
    kept = { state, madeAt: Date.now(), reply };
    reply.catch(() => {
      kept = undefined;
    });
    // Nobody waits for another order of the same patterns.
    return previous?.state === state ? previous.reply : reply;
  };
}

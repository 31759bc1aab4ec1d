/*
 * Defines what the app can ask of the library: listing and opening published patterns, uploading,
 * following one's own uploads, and reporting. Requests pass through a schema before an operation
 * sees them, and those for signed-in people first have their token resolved to an account. An
 * upload is stored as pending and stays out of the list, detail and grid operations until its
 * status becomes approved.
 */
import { createHash } from 'node:crypto';
import type { Client } from '@libsql/client';
import * as v from 'valibot';
import { decodePNG } from '../../lane/node/png.ts';
import { accountOf } from './accounts.ts';
import { countAttempt, isFirst } from './attempts.ts';
import { type Caller, line, type Operation, operation, Refusal } from './gateway.ts';
import { GridData } from './grid.ts';
import { createListReply, itemOf, PUBLISHED } from './list.ts';
import { insertPattern, unpackGrid } from './patterns.ts';

const PNG_URL = 'data:image/png;base64,';
const MOST_PICTURE_BYTES = 2 ** 24;

/**
 * The size is sent twice, beside the grid and inside it. GridData has checked the inner one
 * against the rows, so comparing the two is enough for the outer one.
 */
const Upload = v.pipe(
  v.object({
    title: line(1, 20, '图纸名字需 1-20 字'),
    theme: v.picklist(['animal', 'person', 'accessory', 'text', 'dora', 'zoraa']),
    w: v.number(),
    h: v.number(),
    gridData: GridData,
    previewPng: v.pipe(v.string(), v.check(isPng, '预览图不是 PNG 图片')),
    nick: line(0, 12, '昵称最多 12 字'),
  }),
  v.check(({ w, h, gridData }) => w === gridData.w && h === gridData.h, '图纸尺寸不一致'),
);

const Report = v.object({
  id: v.string(),
  reason: v.picklist(['infringe', 'illegal', 'other']),
  detail: line(0, 200, '补充说明最多 200 字'),
  contact: line(0, 64, '联系方式最多 64 字'),
});

/** Whether a text is a picture, and one that phones can open. */
function isPng(dataUrl: string): boolean {
  try {
    // Decoding comes first and throws on what isn't a readable PNG, which the catch turns into
    // false. The slice cuts by length alone, so the prefix itself still has to be compared
    // afterwards.
    decodePNG(Buffer.from(dataUrl.slice(PNG_URL.length), 'base64'), MOST_PICTURE_BYTES);
    return dataUrl.startsWith(PNG_URL);
  } catch {
    return false;
  }
}

/** A phone that lost the answer sends its upload again: it is the same one. */
const uploadId = (account: number, title: string, grid: GridData): string =>
  createHash('sha256')
    .update(JSON.stringify([account, title, grid]))
    .digest('hex')
    .slice(0, 16);

export function libraryOperations(database: Client): Record<string, Operation> {
  // Made once for all requests, since the kept reply lives in its closure; one made for each
  // request would never find anything kept.
  const listReply = createListReply(database);

  /** An operation for people who are signed in. */
  const own =
    <Fields extends v.GenericSchema>(
      fields: Fields,
      run: (account: number, fields: v.InferOutput<Fields>, caller: Caller) => Promise<object | undefined>,
    ): Operation =>
    async (request, caller) => {
      // Read from the raw request: the schemas don't name the token, and v.object drops keys that
      // it doesn't know.
      const account = await accountOf(database, Object(request).token);
      return operation(fields, (checked) => run(account, checked, caller))(request, caller);
    };

  return {
    list: operation(v.object({}), (_, { cloud }) => listReply(cloud)),

    detail: operation(v.object({ id: v.string() }), async ({ id }, { cloud }) => {
      // PUBLISHED already ends in a where clause, so a further condition is added with `and`. The
      // id needs its `p.`, because accounts have an id as well.
      const { rows } = await database.execute({ sql: `${PUBLISHED} and p.id = ?`, args: [id] });
      if (!rows.length) throw new Refusal(404, '图纸不存在或已下架');
      return { ...itemOf(rows[0], cloud), dataUrl: `${cloud}patterns/${id}/grid` };
    }),

    /** Whoever asks for the beads takes an interest: that makes a pattern hot, once a day for each of them. */
    grid: operation(v.object({ id: v.string() }), async ({ id }, { address }) => {
      const { rows } = await database.execute({
        sql: `select grid from patterns where id = ? and status = 'approved'`,
        args: [id],
      });
      if (!rows.length) throw new Refusal(404, '图纸不存在或已下架');
      // Stands after the 404, so that unknown ids leave no trace among the attempts. A second
      // request from the same address within the day still gets the grid, but adds nothing to
      // `hot`.
      if (await isFirst(database, `interest in ${id} from ${address}`, 24 * 60)) {
        await database.execute({ sql: 'update patterns set hot = hot + 1 where id = ?', args: [id] });
      }
      return unpackGrid(rows[0].grid);
    }),

    submit: own(Upload, async (account, { title, theme, nick, gridData: grid }) => {
      // Theme and nick aren't part of the id: the same title and grid sent with another theme
      // meets the stored row. insertPattern then leaves that row alone, or sets it back to pending
      // if it was rejected.
      const id = uploadId(account, title, grid);
      await database.execute(insertPattern({ id, title, theme, nick, grid, account }));
    }),

    myUploads: own(v.object({}), async (account, _, { cloud }) => {
      // The rowid puts uploads of the same millisecond in a steady order, newest first.
      const { rows } = await database.execute({
        sql: 'select id, title, status, note from patterns where account = ? order by submitted desc, rowid desc',
        args: [account],
      });
      return {
        rows: rows.map(({ id, title, status, note }) => ({
          title,
          status,
          reviewNote: note || undefined,
          imgUrl: status === 'taken_down' ? undefined : `${cloud}patterns/${id}/picture`,
        })),
      };
    }),

    myStats: own(v.object({}), async (account) => {
      const { rows } = await database.execute({
        sql: 'select status, count(*) as count from patterns where account = ? group by status',
        args: [account],
      });
      // States without patterns have no row, hence the zeros below. Two approved and one pending
      // give total 3, live 2, pend 1, rej 0 and down 0.
      const counts = Object.fromEntries(rows.map(({ status, count }) => [status, Number(count)]));
      const { approved: live = 0, pending: pend = 0, rejected: rej = 0, taken_down: down = 0 } = counts;
      return { total: live + pend + rej + down, live, pend, rej, down };
    }),

    report: operation(Report, async ({ id, reason, detail, contact }, { address }) => {
      await countAttempt(database, `report from ${address}`, 30, 60);
      // Selecting from patterns checks and inserts in one statement: an unknown id selects no row,
      // so nothing is inserted and rowsAffected is 0.
      const { rowsAffected } = await database.execute({
        sql: `insert into reports (pattern, reason, detail, contact, sent)
          select id, ?, ?, ?, ? from patterns where id = ?`,
        args: [reason, detail, contact, Date.now(), id],
      });
      if (!rowsAffected) throw new Refusal(404, '图纸不存在或已下架');
    }),
  };
}

/*
 * Turns the words of a command line into a decision about patterns, and answers with text to
 * print. Without a command it lists what is pending and what was reported; an unknown or
 * incomplete command gets the help text. A decision changes a pattern only from the states that
 * DECISIONS allows for it, so repeating one does no harm and is reported as nothing to do.
 */
import type { Client, Row } from '@libsql/client';

const HELP = `npm run review                         what waits for a decision, and what was reported
npm run review -- approve ID …         publishes these patterns
npm run review -- reject ID REASON     tells the author why
npm run review -- take-down ID REASON  removes a published pattern`;

/** Each decision: the state that it leads to, and the states that it is for. */
const DECISIONS: Record<string, { status: string; from: string }> = {
  approve: { status: 'approved', from: `'pending', 'rejected', 'taken_down'` },
  reject: { status: 'rejected', from: `'pending'` },
  'take-down': { status: 'taken_down', from: `'approved'` },
};

/** Runs one command of those who look after the library, and answers what to tell them. */
export async function review(database: Client, [command, ...words]: string[]): Promise<string> {
  if (!command) return listWaiting(database);
  // A plain lookup would also find inherited names such as "constructor"; hasOwn accepts the three
  // decisions alone.
  if (!Object.hasOwn(DECISIONS, command)) return HELP;
  const isApproval = command === 'approve';
  // Approving takes every word as an id. The others take one id and join the rest: `reject ab12
  // too small` gives the id ab12 and the note "too small".
  const ids = isApproval ? words : words.slice(0, 1);
  const note = isApproval ? '' : words.slice(1).join(' ');
  if (!ids.length || (!isApproval && !note)) return HELP;

  const { status, from } = DECISIONS[command];
  // Approving sets a new time and clears an earlier note, while the other decisions keep the time
  // of approval. `returning` yields a row just where the state allowed the change, and the results
  // come in the order of the ids, which the lines below rely on.
  const results = await database.batch(
    ids.map((id) => ({
      sql: `update patterns set status = ?, note = ?, approved = iif(? = 'approved', ?, approved)
        where id = ? and status in (${from}) returning title`,
      args: [status, note, status, Date.now(), id],
    })),
    'write',
  );
  return results
    .map(({ rows }, at) =>
      rows[0] ? `${ids[at]} ${rows[0].title}: ${status}` : `${ids[at]}: nothing to ${command}`,
    )
    .join('\n');
}

async function listWaiting(database: Client): Promise<string> {
  const waiting = await database.execute(
    `select id, title, theme, w, h, nick from patterns where status = 'pending' order by submitted`,
  );
  // Reports stay in their table, but show only while their pattern is approved, so taking it down
  // empties its entries from this list.
  const reports = await database.execute(
    `select pattern, title, reason, detail, contact from reports join patterns p on p.id = pattern
      where status = 'approved' order by sent`,
  );
  // The picture of a pattern that waits is served to whoever knows its id.
  const pictures = new URL('patterns/', process.env.CLOUD_ADDRESS ?? 'http://localhost:5173/api/');
  const pattern = ({ id, title, theme, w, h, nick }: Row) =>
    `${id}  ${title}  ${theme} ${w}×${h}  ${nick}\n  ${pictures}${id}/picture`;
  const report = ({ pattern, title, reason, detail, contact }: Row) =>
    `${pattern}  ${title}  ${reason}  ${detail}  ${contact}`;
  return [
    `Waiting: ${waiting.rows.length}`,
    ...waiting.rows.map(pattern),
    `Reported: ${reports.rows.length}`,
    ...reports.rows.map(report),
  ].join('\n');
}

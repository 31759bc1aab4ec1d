import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import type { ListTimes } from '../../app/community/list/list.measure.ts';
import { withApp } from '../../scripts/with-app.ts';
import { openDatabase } from './database.ts';
import { insertPattern, unpackGrid } from './patterns.ts';

const PATTERNS = 10_000;
const REQUESTS = 2000;
const AT_ONCE = 20;
const UPLOADS = 50;
const RUNS = 7;
const PORT = 5381;

/** A library of 10,000 patterns, asked for by many phones. */
export async function bench(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'cloud-'));
  process.env.DATA_DIR = folder;
  await fillLibrary(folder);
  const env = { ...process.env, PORT: String(PORT), SMS: 'off' };
  const server = spawn(process.execPath, ['--import', 'tsx', 'scripts/cloud.ts'], { env, stdio: 'pipe' });
  try {
    await once(server.stdout, 'data');
    await measureList();
    await measurePhone();
    await measureUploads();
  } finally {
    server.kill();
    rmSync(folder, { recursive: true });
  }
}

async function fillLibrary(folder: string): Promise<void> {
  const database = await openDatabase(folder);
  const { rows } = await database.execute('select id, title, theme, grid from patterns');
  const patterns = Array.from({ length: PATTERNS - rows.length }, (_, nr) => {
    const { id, title, theme, grid } = rows[nr % rows.length];
    return insertPattern({
      id: `${id}${nr}`,
      title: `${title} ${nr}`,
      theme: String(theme),
      nick: '豆子',
      grid: unpackGrid(grid),
    });
  });
  await database.batch(patterns, 'write');
  database.close();
}

async function ask(action: string, op: string, fields: object = {}) {
  const body = JSON.stringify({ action, op, ...fields });
  const reply = await fetch(`http://localhost:${PORT}/gateway`, { method: 'POST', body });
  return reply.json();
}

/** How long a phone waits for the list. Nothing is unpacked here, or the bench would measure itself. */
function timeList(): Promise<number> {
  const started = performance.now();
  return new Promise((resolve, reject) => {
    const options = { port: PORT, path: '/gateway', method: 'POST', headers: { 'Accept-Encoding': 'gzip' } };
    request(options, (reply) => {
      reply.resume().on('end', () => resolve(performance.now() - started));
    })
      .on('error', reject)
      .end('{"action":"community","op":"list"}');
  });
}

async function measureList(): Promise<void> {
  await timeList();
  const times: number[] = [];
  const askOften = async () => {
    while (times.length < REQUESTS) times.push(await timeList());
  };
  const started = performance.now();
  await Promise.all(Array.from({ length: AT_ONCE }, askOften));
  const aSecond = (times.length / (performance.now() - started)) * 1000;
  times.sort((one, other) => one - other);
  const slow = times[Math.floor(times.length * 0.99)];
  console.log(
    `  list of ${PATTERNS}: ${aSecond.toFixed(0)} a second for ${AT_ONCE} phones, slowest of a hundred ${slow.toFixed(0)} ms`,
  );
}

/** The list on a phone a quarter as fast as this computer, opened in so many runs of the app. */
async function measurePhone(): Promise<void> {
  const runs = await withApp(async (page) => {
    const devtools = await page.context().newCDPSession(page);
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    const times: ListTimes[] = [];
    while (times.length < RUNS) {
      await page.reload();
      times.push(
        await page.evaluate(
          `import('/app/community/list/list.measure.ts').then((module) => module.measure())`,
        ),
      );
    }
    return times;
  });
  const middle = (figure: keyof ListTimes) =>
    runs
      .map((run) => run[figure])
      .sort((one, other) => one - other)
      [(RUNS - 1) / 2].toFixed(0);
  console.log(
    `  on a phone: open after ${middle('opening')} ms, then a frame each ${middle('median')} ms, at worst ${middle('slow')} ms`,
  );
}

async function measureUploads(): Promise<void> {
  const { data } = await ask('auth', 'register', { phone: '13912345678', password: 'beads123' });
  const side = 50;
  const pixelGrid = Array.from({ length: side }, (_, y) =>
    Array.from({ length: side }, (_, x) => ((x * y) % 3 ? '#E7002F' : '#1D1414')),
  );
  const colorMap = Object.fromEntries(
    ['#E7002F', '#1D1414'].map((hex, nr) => [hex, { hex, name: `A${nr + 1}`, count: 0 }]),
  );
  const upload = {
    token: data.token,
    theme: 'text',
    w: side,
    h: side,
    gridData: { w: side, h: side, colorMap, pixelGrid },
    previewPng: createCanvas(700, 700).toDataURL('image/png'),
    nick: '',
  };
  const started = performance.now();
  const replies = await Promise.all(
    Array.from({ length: UPLOADS }, (_, nr) =>
      ask('community', 'submit', { ...upload, title: `图纸 ${nr}` }).catch(() => ({ code: -1 })),
    ),
  );
  const seconds = (performance.now() - started) / 1000;
  const accepted = replies.filter(({ code }) => code === 0).length;
  const { total } = (await ask('community', 'myStats', { token: data.token })).data;
  console.log(
    `  ${UPLOADS} uploads at once: ${accepted} accepted, ${total} arrived, all answered after ${seconds.toFixed(1)} s`,
  );
  if (accepted !== total) throw new Error('an upload was lost, or refused although it arrived');
}

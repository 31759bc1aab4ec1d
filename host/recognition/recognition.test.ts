import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { recognise, recognition } from './recognition.ts';

const CHART = readFileSync(new URL('../../lane/driver/heart.png', import.meta.url));

test('a picture posted to the server is answered with its grid; the next one waits its turn', async () => {
  const finished: string[] = [];
  const post = async (name: string, body: Uint8Array<ArrayBuffer>) => {
    const response = await recognition.request('/recognise', { method: 'POST', body });
    finished.push(name);
    return response.json();
  };
  const [chart, text] = await Promise.all([
    post('chart', CHART),
    post('text', new TextEncoder().encode('GIF89a')),
  ]);
  expect(chart).toMatchObject({ ok: true, cols: 20, rows: 18, unread: [], unreadN: 0, readFailed: false });
  expect(chart.grid[25]).toBe('H7');
  expect(text).toMatchObject({ ok: false, reason: expect.stringContaining('图片') });
  expect(finished).toEqual(['chart', 'text']);
});

test('whoever asks hears how far the engine is', async () => {
  const stages = new Set<string>();
  await recognise(CHART, ({ stage }) => stages.add(stage));
  expect([...stages]).toEqual(['prep', 'lane:locate', 'read']);
});

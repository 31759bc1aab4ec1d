import * as v from 'valibot';
import { beforeEach, expect, test, vi } from 'vitest';
import { changeRecord, examineRecord } from './storage.ts';

const counter = v.object({ count: v.number() });
const count = () => changeRecord('counter', counter, (record) => ({ count: (record?.count ?? 0) + 1 }));

let stored: Record<string, string>;
let refuses: (key: string, isWrite: boolean) => boolean;

beforeEach(() => {
  stored = {};
  refuses = () => false;
  const attempt = (key: string, isWrite: boolean) => {
    if (refuses(key, isWrite)) throw new Error('refused');
  };
  vi.stubGlobal('localStorage', {
    getItem(key: string) {
      attempt(key, false);
      return stored[key] ?? null;
    },
    setItem(key: string, text: string) {
      attempt(key, true);
      stored[key] = text;
    },
  });
});

test('a record that storage refuses to read or write stays as it is', () => {
  expect([count(), count(), stored.counter]).toEqual([true, true, '{"count":2}']);
  for (const isRefused of [false, true]) {
    refuses = (_, isWrite) => isWrite === isRefused;
    expect(count()).toBe(false);
  }
  refuses = () => true;
  expect(examineRecord('counter', counter).trouble).toBe('unreadable');
  expect(stored).toEqual({ counter: '{"count":2}' });
});

test('a damaged record is replaced only once it has been set aside, each one under a key of its own', () => {
  stored.counter = '{"count":';
  refuses = (key, isWrite) => isWrite && key !== 'counter';
  expect([count(), stored.counter]).toEqual([false, '{"count":']);

  refuses = (key, isWrite) => isWrite && key === 'counter';
  expect([count(), count()]).toEqual([false, false]);
  refuses = () => false;
  expect(count()).toBe(true);
  stored.counter = 'other';
  count();
  expect(stored).toEqual({
    counter: '{"count":1}',
    counter_damaged1: '{"count":',
    counter_damaged2: 'other',
  });
});

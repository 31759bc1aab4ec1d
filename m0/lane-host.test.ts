/*
 * Runs the hosted page end to end in a stubbed window: a test decides what the lane does, sends
 * requests as JSON text and checks the results that come back. Native tasks and session resets go
 * into one shared list, so their order can be checked across both sides. The shared variables are
 * rebuilt before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';

type Result = { id: number; ok: boolean; reason?: string; message?: string; closeSessions?: object };

let page: Record<string, unknown>;
let results: Result[];
let tasks: string[];
let rasters: Record<string, unknown>;
let lane: () => Promise<void>;

/** The hidden page with a native side and a lane that do as told. */
beforeEach(async () => {
  results = [];
  tasks = [];
  rasters = { ok: true, path: 'picture', w: 2, h: 1, bytes: 8, sourceWidth: 4, sourceHeight: 2 };
  // Replies come in a microtask, so the callback runs after the native call has returned and a
  // second request can arrive while the first still waits.
  const answer = (reply: object, callback: string) =>
    queueMicrotask(() => (page[callback] as (text: string) => void)(JSON.stringify(reply)));
  page = {
    document: { getElementById: () => null },
    navigator: { userAgent: '' },
    ort: { __tsShim: true, __shimInfo: () => ({}) },
    TsLanePrepare: { run: () => lane(), resetSessions: () => tasks.push('resetSessions') },
    M0: {
      runTask(text: string, callback: string) {
        tasks.push(JSON.parse(text).kind);
        answer({ ok: true }, callback);
      },
      writeRgba: (_uri: string, callback: string) => answer(rasters, callback),
    },
    M0LaneHost: {
      onEvent(text: string) {
        const { kind, payload } = JSON.parse(text);
        if (kind === 'result') results.push(payload);
      },
    },
  };
  // The stub must stand before the import, because lane-host.ts takes window and hangs its
  // functions on it while loading. A freshly loaded module also starts with no run marked as
  // running.
  vi.stubGlobal('window', page);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.resetModules();
  await import(`./lane-host.ts?${Math.random()}`);
});

/**
 * Handlers are looked up when posting, since a run installs its own.
 */
const post = (kind: string, record: object) =>
  (page.messageHandlers as Record<string, { post(record: object): void }>)[kind].post(record);
const ask = (payload: string) => (page.__laneHostRun as (payload: string) => void)(payload);
const settled = (count: number) => vi.waitFor(() => expect(results).toHaveLength(count));

test('requests that can’t be run are refused at once, and the running one still ends', async () => {
  // The empty legend is needed: its keys are counted when the answer is taken, and without it the
  // run would end as an exception.
  lane = async () => post('TsLanePrepared', { ok: true, prepare: { legend: {} } });
  ask('{"id":1,"uri":"a"}');
  ask('{"id":2,"uri":"b"}');
  ask('no JSON');
  await settled(3);
  expect(results.map(({ id, ok, reason }) => [id, ok, reason])).toEqual([
    [2, false, 'busy'],
    [0, false, 'bad_payload'],
    [1, true, undefined],
  ]);
  // The first run is over, so this one is refused for its missing uri and not as busy, before the
  // call returns.
  ask('{"id":3}');
  expect(results[3]).toMatchObject({ id: 3, reason: 'no_uri' });
  expect(tasks).toEqual(['shimStats', 'shimStats', 'resetSessions', 'closeSessions', 'memSample']);
});

test('every failure is told as one, and closes the models', async () => {
  lane = async () => post('TsLanePrepared', { ok: false, message: '失败｜分段ms: {}' });
  ask('{"id":1,"uri":"a"}');
  await settled(1);
  expect(results[0]).toMatchObject({ ok: false, reason: 'lane_prepare_failed', message: '失败｜分段ms: {}' });
  expect(tasks.slice(-2)).toEqual(['resetSessions', 'closeSessions']);
  rasters = { ok: false, reason: 'unreadable' };
  ask('{"id":2,"uri":"a"}');
  // Results add up over a test, so the second run is awaited as a total of two.
  await settled(2);
  expect(results[1]).toMatchObject({ reason: 'writeRgba:unreadable', message: 'RGBA 落盘失败' });
});

test('a reader that the phone doesn’t have answers so, and holds nothing up', async () => {
  const answers: unknown[] = [];
  page.__tsLaneReadResolve = (...answer: unknown[]) => answers.push(answer);
  lane = async () => {
    post('TsLaneRead', { id: 4, boxes: [] });
    post('TsLanePrepared', { ok: true, prepare: { legend: {} } });
  };
  ask('{"id":1,"uri":"a"}');
  await settled(1);
  expect(answers).toEqual([[4, { ok: false, message: 'M0.laneRead 不存在' }]]);
});

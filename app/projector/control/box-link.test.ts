/*
 * Tests the link to the projector box: pushing frames, borrowing the remote and noticing a lost
 * connection. Each test gets a fresh simulated box, and fetch is replaced so that requests end
 * there. Through its settings the box can be slow, refuse or fall silent. The clock is a fake one
 * that moves only when a test moves it, so many seconds of waiting pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { boxNearby } from '../../../host/projector-box/testing.ts';
import { fetchWithTimeout } from '../../shell/http.ts';
import { ProjectorBoxProtocol } from '../protocol.ts';
import { createLivenessProbe } from './liveness.ts';
import { createPassthrough } from './passthrough.ts';
import { createFramePush } from './push.ts';

/**
 * The async variant lets promises settle between timers, which the awaited requests here need.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
let nearby: ReturnType<typeof boxNearby>;

beforeEach(() => {
  // The fake clock comes first, so that whatever the box sets up already runs on it.
  vi.useFakeTimers();
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  nearby = boxNearby();
  vi.stubGlobal('fetch', nearby.reach);
});
afterEach(() => {
  vi.useRealTimers();
});

/** Pushes numbered frames, and notes which of them the box had when. */
function pushNumbers() {
  const { connection } = nearby;
  const arrived: { frame: number; at: number }[] = [];
  const shown = vi.fn();
  const state = {
    frame: 0,
    arrived,
    shown,
    isWanted: true,
    encode: async () => btoa(String(state.frame)),
  };
  const push = createFramePush({
    isOpen: () => true,
    isWanted: () => state.isWanted,
    encode: () => state.encode(),
    post: async (body) => {
      // Notes the moment of sending, not of the answer, so that a slow box does not make a frame
      // look old.
      const sent = { frame: Number(atob(body)), at: Date.now() };
      const reply = await fetchWithTimeout(ProjectorBoxProtocol.frame(connection), 10_000, {
        method: 'POST',
        body,
      });
      if (reply.ok) arrived.push(sent);
      return reply.ok;
    },
    onSent: (taken) => taken && shown(),
  });
  // Puts the push functions onto state itself. A copy would break the tests, which set frame,
  // isWanted and encode on the result and count on the callbacks above seeing it.
  return Object.assign(state, push);
}

test('a slider dragged for two seconds sends only frames that were the newest at their moment', async () => {
  nearby.box.settings.delayMs = 100;
  const page = pushNumbers();
  const began = Date.now();
  for (let moved = 0; moved < 2000; moved += 16) {
    // A frame's number is the time at which it was drawn, so the moment of sending minus the
    // number gives its age.
    page.frame = Date.now() - began;
    page.pushFrame(false);
    await wait(16);
  }
  await wait(300);
  // The slider moves every 16 ms, so the newest frame is at most 16 ms old. The last one is left
  // out, as the number stands still once the slider does.
  for (const { frame, at } of page.arrived.slice(0, -1)) expect(at - began - frame).toBeLessThan(17);
  const gaps = page.arrived.slice(1).map(({ at }, i) => at - page.arrived[i].at);
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(140);
  // Two seconds with 140 ms between frames leave room for about 14, so the pushing may not be much
  // slower than the limit allows.
  expect(page.arrived.length).toBeGreaterThanOrEqual(14);
  expect(page.arrived.at(-1)?.frame).toBe(page.frame);
  expect(page.shown).toHaveBeenCalledTimes(page.arrived.length);
});

test('a box that refuses or falls silent holds nothing up, and is not said to show anything', async () => {
  const page = pushNumbers();
  nearby.box.settings.refusing = true;
  page.pushFrame(true);
  await wait(50);
  Object.assign(nearby.box.settings, { refusing: false, gone: true });
  page.pushFrame(true);
  page.frame = 2;
  page.pushFrame(true);
  // The request to the silent box has a timeout of 10 seconds, so it is still hanging here.
  await wait(9000);
  nearby.box.settings.gone = false;
  expect(page.shown).not.toHaveBeenCalled();
  // The timeout runs out within this wait, which frees the way for frame 2. Neither the refused
  // frame nor the unanswered one may count as shown.
  await wait(1100);
  expect(page.arrived.map(({ frame }) => frame)).toEqual([2]);
  expect(page.shown).toHaveBeenCalledOnce();
});

test('a frame that got lost is sent again, as it is by then', async () => {
  const page = pushNumbers();
  nearby.box.settings.refusing = true;
  page.pushFrame(true);
  await wait(5000);
  expect(nearby.box.requests.length).toBeLessThan(4); // calmly
  nearby.box.settings.refusing = false;
  // Changed without a push: the retry has to encode again, and so delivers 1 and not the 0 that
  // was refused.
  page.frame = 1;
  await wait(2000);
  expect(page.arrived.map(({ frame }) => frame)).toEqual([1]);

  nearby.box.settings.refusing = true;
  page.pushFrame(true);
  await wait(50);
  page.isWanted = false; // the page was closed
  nearby.box.settings.refusing = false;
  // The box would take a frame again, but a retry must not go out for a page that no longer wants
  // it.
  await wait(5000);
  expect(page.arrived).toHaveLength(1);
});

test('a frame that could not be drawn is drawn again soon', async () => {
  const page = pushNumbers();
  const { encode } = page;
  page.encode = () => Promise.reject(new Error('no picture'));
  page.pushFrame(true);
  await wait(100);
  // Nobody pushes again, so only a retry after the failed drawing can bring frame 0 to the box.
  page.encode = encode;
  await wait(2000);
  expect(page.arrived.map(({ frame }) => frame)).toEqual([0]);
});

test('the clearing frame arrives after the one on its way, unless a newer frame has been chosen meanwhile', async () => {
  nearby.box.settings.delayMs = 100;
  const page = pushNumbers();
  const clear = (frame: number) => {
    page.frame = frame;
    return page.pushLast(true);
  };
  page.pushFrame(true);
  page.frame = 1;
  page.pushFrame(true);
  // Frame 0 is on its way and 1 is waiting. The clearing frame takes the place of 1 but lets 0
  // finish, so the box gets 0 and then 2.
  const cleared = clear(2);
  await wait(500);
  expect(await cleared).toBe(true);
  expect(page.arrived.map(({ frame }) => frame)).toEqual([0, 2]);

  page.pushFrame(true);
  const outdated = clear(3);
  page.frame = 4;
  page.pushFrame(true);
  await wait(500);
  // Null tells that a newer frame overtook the clearing one, as opposed to true for one that
  // arrived.
  expect(await outdated).toBe(null);
  expect(page.arrived.at(-1)?.frame).toBe(4);
});

function borrowRemote() {
  const keys: string[] = [];
  const remote = createPassthrough({
    connection: nearby.connection,
    inCalibration: () => false,
    onKey: (key) => keys.push(key),
  });
  const press = async (key: string) => {
    nearby.box.press(key);
    await wait(100);
    // Empties the list while returning it, so each press reports only its own keys.
    return keys.splice(0);
  };
  return { ...remote, press };
}

test('the remote comes back to the app after a minute with the phone locked', async () => {
  const remote = borrowRemote();
  remote.startWatchdog();
  await wait(100);
  expect(await remote.press('down')).toEqual(['down']);

  // Moves the clock without firing the timers in between, so the box hears nothing for a minute
  // and ends the passthrough by itself.
  vi.setSystemTime(Date.now() + 60_000); // a locked phone runs no timers
  expect(nearby.box.state().passthrough).toBe(false);
  await wait(200);
  expect(await remote.press('ok')).toEqual(['ok']);
  expect(nearby.box.state().picture.rotate).toBe(0);
});

test('a page opened after the box missed the last good-bye has the remote again', async () => {
  const remote = borrowRemote();
  remote.startWatchdog();
  await wait(100);
  // Silent before the watchdog stops, so the message that gives the remote back gets lost.
  nearby.box.settings.gone = true;
  remote.stopWatchdog();
  await wait(4000);
  nearby.box.settings.gone = false;
  remote.startWatchdog();
  await wait(100);
  expect(await remote.press('up')).toEqual(['up']);
  remote.stopWatchdog();
  await wait(100);
  // This time the box could be reached, and has its remote back.
  expect(nearby.box.state().passthrough).toBe(false);
});

test('one missed sign of life changes nothing; two are a lost box, until it is back', async () => {
  const seen: boolean[] = [];
  const probe = createLivenessProbe(nearby.connection, (connected) => seen.push(connected));
  const { settings } = nearby.box;
  probe.startConnectionProbe();
  settings.gone = true;
  // Long enough for one missed answer but not for two.
  await wait(10_000);
  settings.gone = false;
  await wait(6000);
  // Not even the working connection was reported, as the probe tells only of changes.
  expect(seen).toEqual([]);
  settings.gone = true;
  await wait(18_000);
  expect(seen).toEqual([false]);
  settings.gone = false;
  await wait(6000);
  expect(seen).toEqual([false, true]);
  probe.stopConnectionProbe();
});

import { fetchWithTimeout } from '../../shell/http.ts';
import {
  CONTROL_TIMEOUT_MS,
  keysOf,
  ProjectorBoxProtocol,
  type ProjectorConnection,
  type RemoteKey,
} from '../protocol.ts';
import { notePassthrough } from '../records.ts';

const WATCH_MS = 2000;
const POLL_MS = 60;
const KEYS_TIMEOUT_MS = 2000;
/**
 * A browser keeps six connections to a host, and a slow box soon has a poll on each. Two are left to frames and
 * settings; polls that wait for a connection time out with the keys that they fetch.
 */
const MOST_POLLS = 4;
/** The box takes its remote back after so long without a sign of the app, for example while the phone is locked. */
const BOX_PATIENCE_MS = 6000;

interface RemoteUser {
  connection: ProjectorConnection;
  inCalibration(): boolean;
  onKey(key: RemoteKey): void;
}

/** Borrows the box's remote while the page is open: the box queues its keys, and they are fetched here. */
export function createPassthrough({ connection, inCalibration, onKey }: RemoteUser) {
  let passthroughState: 'on' | 'off' = 'off';
  let watching: ReturnType<typeof setInterval> | undefined;
  let polling: ReturnType<typeof setInterval> | undefined;
  let heardAt = 0; // by the clock on the wall: the other one stands still while a phone sleeps
  let latest = 0;
  let unanswered = 0;

  function setKeyPassthrough(on: boolean): void {
    passthroughState = on ? 'on' : 'off';
    notePassthrough(on, inCalibration());
    clearInterval(polling);
    if (!connection.frameUrl) return;
    void request(on);
    if (!on) return;
    heardAt = Date.now();
    polling = setInterval(() => void pollKeys(), POLL_MS);
  }

  async function request(on: boolean): Promise<void> {
    const number = ++latest;
    const line = `[pt] passthrough=${on ? 1 : 0}`;
    try {
      const reply = await fetchWithTimeout(
        ProjectorBoxProtocol.passthrough(connection, on),
        CONTROL_TIMEOUT_MS,
      );
      if (!reply.ok) throw new Error(`status ${reply.status}`);
      console.info(line, 'OK');
    } catch (error) {
      console.warn(line, 'FAIL', error);
      if (number === latest) passthroughState = on ? 'off' : 'on'; // the watchdog asks again
    }
  }

  async function pollKeys(): Promise<void> {
    if (passthroughState !== 'on' || unanswered >= MOST_POLLS) return;
    unanswered++;
    try {
      const reply = await fetchWithTimeout(ProjectorBoxProtocol.keys(connection), KEYS_TIMEOUT_MS, {
        cache: 'no-store', // else a browser holds each poll back until the one before it is answered
      });
      const keys = keysOf(await reply.json());
      if (passthroughState !== 'on') return; // the page was closed meanwhile
      const silence = Date.now() - heardAt;
      heardAt = Date.now();
      if (silence > BOX_PATIENCE_MS) setKeyPassthrough(true);
      for (const key of keys) onKey(key);
    } catch {
      // The next poll is already on its way.
    } finally {
      unanswered--;
    }
  }

  function watchdogTimer(): void {
    if (connection.frameUrl && passthroughState === 'off') setKeyPassthrough(true);
  }

  /** Whatever became of an earlier page's requests, a new one starts without the remote. */
  function startWatchdog(): void {
    clearInterval(watching);
    passthroughState = 'off';
    watchdogTimer();
    watching = setInterval(watchdogTimer, WATCH_MS);
  }

  function stopWatchdog(): void {
    clearInterval(watching);
    setKeyPassthrough(false);
  }

  return { startWatchdog, stopWatchdog, watchdogTimer, setKeyPassthrough };
}

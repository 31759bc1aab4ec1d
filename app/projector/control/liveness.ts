import { succeeds } from '../../shell/http.ts';
import { ProjectorBoxProtocol, type ProjectorConnection } from '../protocol.ts';

const PROBE_MS = 6000;
const PROBE_TIMEOUT_MS = 3000;
/** One unanswered probe may be the Wi-Fi; two are a lost box. */
const MISSES_FOR_LOST = 2;

/** Asks the box now and then whether it is still there, and tells when that changes. */
export function createLivenessProbe(connection: ProjectorConnection, onChange: (connected: boolean) => void) {
  let timer: ReturnType<typeof setInterval> | undefined;
  let probeFails = 0;

  async function probeConnection(): Promise<void> {
    const run = timer;
    const alive = await succeeds(ProjectorBoxProtocol.version(connection), PROBE_TIMEOUT_MS);
    if (run !== timer) return; // stopped meanwhile
    if (alive && probeFails >= MISSES_FOR_LOST) onChange(true);
    probeFails = alive ? 0 : probeFails + 1;
    if (probeFails === MISSES_FOR_LOST) onChange(false);
  }

  function stopConnectionProbe(): void {
    clearInterval(timer);
    timer = undefined;
  }

  function startConnectionProbe(): void {
    stopConnectionProbe();
    probeFails = 0;
    timer = setInterval(() => void probeConnection(), PROBE_MS);
  }

  return { startConnectionProbe, stopConnectionProbe };
}

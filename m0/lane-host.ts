/*
 * Takes requests as JSON text, lets one run at a time through to runOnce, and sends logs, stages
 * and results back as JSON events. A request that can't start is answered at once with a result
 * that carries a reason, so the caller hears of refusals and finished runs in the same way. One
 * flag, set for the length of a run, decides whether a new request is busy.
 */
import { type Emit, type HostPage, type LaneRequest, offeredReaders, runOnce } from './run.ts';

/** What the phone's side calls, and where it hears of everything that happens here. */
interface HostedPage extends HostPage {
  M0LaneHost?: { onEvent(event: string): void };
  __laneHostRun?: (payload: string) => void;
  __laneHostProbe?: () => object;
}

const page = window as unknown as HostedPage;

const show = (status: string): void => {
  const line = page.document.getElementById('st');
  if (line) line.textContent = status;
};

const emit: Emit = (kind, payload) => {
  if (kind === 'log') console.error(`[laneHost] ${(payload as { msg: string }).msg}`);
  try {
    page.M0LaneHost?.onEvent(JSON.stringify({ kind, payload }));
  } catch {
    // A listener's trouble is its own.
  }
};

const refuse = (id: unknown, reason: string, message: string): void =>
  emit('result', { id, ok: false, reason, message });

let isRunning = false;

/**
 * Runs synchronously up to its first await, so the flag is set before __laneHostRun returns and a
 * request right behind it is refused.
 */
async function run(request: LaneRequest): Promise<void> {
  isRunning = true;
  show('running');
  try {
    const result = (await runOnce(page, request, emit)) as { ok: boolean; ms: number; reason?: string };
    show(result.ok ? `ok ${Math.round(result.ms / 1000)}s` : `fail ${result.reason}`);
    // Cleared before the result is sent, so a listener that asks for the next chart from within
    // onEvent isn't told busy.
    isRunning = false;
    emit('result', result);
  } catch (error) {
    // runOnce turns a failed reading into a record itself; this catches what escapes it, such as
    // resetSessions throwing while a failure is tidied up.
    isRunning = false;
    refuse(request.id, 'host_exception', error instanceof Error ? error.message : String(error));
  }
}

function parse(payload: string): LaneRequest | null {
  try {
    const request = JSON.parse(payload);
    return request && typeof request === 'object' ? request : null;
  } catch {
    return null;
  }
}

page.__laneHostRun = (payload) => {
  // The order of the checks decides the reason: during a run, a request without a uri is told
  // busy.
  const request = parse(payload);
  if (!request) refuse(0, 'bad_payload', `laneHostRun 负载不是合法 JSON：${String(payload).slice(0, 200)}`);
  else if (isRunning) refuse(request.id, 'busy', '上一趟识别尚未结束，承载页一次只跑一趟');
  else if (!request.uri) refuse(request.id ?? 0, 'no_uri', '缺 uri');
  else void run(request);
};

page.__laneHostProbe = () => {
  const { M0, ort, TsLanePrepare } = page;
  return {
    shim: ort?.__tsShim === true,
    driver: typeof TsLanePrepare?.run === 'function',
    bridge: Boolean(M0?.runTask && M0.writeRgba),
    tensorFiles: Boolean(M0?.shimWriteChunk && M0.readFileB64 && M0.shimDeleteFile),
    laneDet: Boolean(M0?.laneDet),
    laneRead: Boolean(M0?.laneRead),
    visionOcr: Boolean(M0?.visionOcr),
    bridges: offeredReaders(page),
    shimInfo: ort?.__shimInfo?.() ?? null,
    ua: page.navigator.userAgent,
  };
};

show('lane host');
emit('log', { msg: 'lane-host 已加载' });

/*
 * Takes one chart through a run: checks that the page is ready, installs message handlers, has the
 * phone decode the picture, lets the lane read it and collects the answer that the lane posts. The
 * steps share one record, filled in place, so a failed run still returns what was found before it
 * stopped. Native failures carry a reason that ends up in the record. Sessions are reset and the
 * phone's models closed after success and failure alike.
 */
import type { LanePage } from '../lane/page/page.ts';
import type { LaneAnswer } from '../lane/phone/result.ts';
import { callNative, NativeError, type NativeReply } from './native.ts';
import type { Shim } from './ort-shim.ts';
import { threadsOf } from './session.ts';

/** What the phone's side asks for. */
export interface LaneRequest {
  /**
   * Handed back unchanged in the result, so the caller can match the two.
   */
  id?: unknown;
  uri?: string;
  /** These two hold for all later requests too. */
  threads?: number;
  digest?: boolean;
  /** Only true leaves the cells to the phone. */
  prepareOnly?: boolean;
  readAllOpposingRails?: boolean;
  jsChipCrops?: boolean;
}

export type HostPage = Window & LanePage & { ort?: Shim };

/** Tells the phone's side what happens; whether it listens is its own affair. */
export type Emit = (kind: 'log' | 'stage' | 'bridgeMissing' | 'result', payload: object) => void;

/**
 * What the lane posts when it is done; only `ok: true` together with `prepare` counts as success.
 */
interface Prepared {
  ok?: boolean;
  message?: string;
  prepare?: LaneAnswer;
  prepareMs?: number;
  pipelineMs?: number;
  stageMs?: object;
  nativeBoxReads?: object;
}

/** What the lane told while it ran. */
interface Heard {
  answer?: Prepared;
  stages: { stage: string; t: number }[];
}

/** The native operations that read for the engine, by the message that asks for each. */
const READERS = {
  TsLaneRead: { method: 'laneRead', resolve: '__tsLaneReadResolve' },
  TsLaneDet: { method: 'laneDet', resolve: '__tsLaneDetResolve' },
  TsLaneVision: { method: 'visionOcr', resolve: '__tsLaneVisionResolve' },
} as const;

const READER_NAMES = Object.keys(READERS) as (keyof typeof READERS)[];

/**
 * Names the messages whose native method exists now, for instance only TsLaneRead when M0 has
 * laneRead but neither laneDet nor visionOcr.
 */
export const offeredReaders = (page: HostPage): string[] =>
  READER_NAMES.filter((name) => page.M0?.[READERS[name].method]);

/** Passes the lane's messages on. Lines and colours have no native reader here, so the engine measures them itself. */
function installHandlers(page: HostPage, isPrepare: boolean, emit: Emit): Heard {
  // Made anew for a run, so an answer from an earlier one can't be taken for this one's.
  const heard: Heard = { stages: [] };
  const forward = (name: keyof typeof READERS) => (request: object) => {
    const { method, resolve } = READERS[name];
    const { id, handle } = request as { id: number; handle?: string };
    // Only reads of a prepare-only run that bring no handle get the extra flag; detection and
    // vision requests are passed on as they are.
    const isFree = isPrepare && name === 'TsLaneRead' && !handle;
    const M0 = page.M0;
    if (M0?.[method])
      return M0[method](JSON.stringify(isFree ? { ...request, iosNativeRec: true } : request));
    emit('bridgeMissing', { bridge: `M0.${method}`, id });
    // Unanswered, the request would hold up the run.
    page[resolve]?.(id, { ok: false, message: `M0.${method} 不存在` });
  };
  // Handlers already on the page are kept unless they bear one of the names below, which are
  // replaced for each run.
  page.messageHandlers = {
    ...page.messageHandlers,
    TsLanePrepared: {
      post: (answer) => {
        // If the lane posts more than once, the last answer counts.
        heard.answer = answer;
      },
    },
    TsLaneStage: {
      post: (record) => {
        const { stage = '' } = record as { stage?: string };
        heard.stages.push({ stage, t: Date.now() });
        emit('stage', { stage });
      },
    },
    ...Object.fromEntries(READER_NAMES.map((name) => [name, { post: forward(name) }])),
  };
  return heard;
}

const call = (method: 'runTask' | 'writeRgba', argument: string, timeoutMs: number): Promise<NativeReply> =>
  callNative({
    method,
    argument,
    timeoutMs,
    name: method,
    callback: '__lanehostcb',
    unreadable: `${method} 回包不是合法 JSON：`,
  });

/**
 * Takes seconds, while callNative wants milliseconds: 60 becomes 60000.
 */
const task = (record: object, seconds: number) => call('runTask', JSON.stringify(record), seconds * 1000);

/** Reads one chart. The record goes as far as the run got; the phone's models are closed in any case. */
export async function runOnce(page: HostPage, request: LaneRequest, emit: Emit): Promise<object> {
  const start = Date.now();
  const record: Record<string, unknown> = { id: request.id, uri: String(request.uri), startedAt: start };
  const log = (msg: string) => emit('log', { msg });
  /** Figures and tidying up: what fails there is noted, and changes nothing else. */
  const note = async (field: string, record_: object, seconds: number) => {
    // Only a rejection, such as a timeout or a missing bridge, lands in the Err field, for example
    // shimStatsErr. A reply that says `ok: false` is stored like any other.
    try {
      record[field] = await task(record_, seconds);
    } catch (error) {
      record[`${field}Err`] = (error as Error).message;
    }
  };
  try {
    await readChart(page, request, record, emit, log);
    // The figures are asked for before the sessions are closed, and the memory sample after, so
    // that it shows what remains once they are gone.
    await note('shimStats', { id: 'laneHostStatsGet', kind: 'shimStats' }, 60);
    page.TsLanePrepare?.resetSessions();
    await note('closeSessions', { id: 'laneHostClose', kind: 'closeSessions' }, 60);
    await note('memAfterClose', { id: 'laneHostMem', kind: 'memSample', tag: 'afterClose' }, 30);
    Object.assign(record, { ok: true, ms: Date.now() - start });
    log(`本趟总耗时 ${((Date.now() - start) / 1000).toFixed(1)} s（含落盘与收尾）`);
  } catch (error) {
    // Errors other than NativeError share the reason 'exception', and their message tells them
    // apart.
    const reason = error instanceof NativeError ? error.reason : 'exception';
    const message = error instanceof Error ? error.message : String(error);
    Object.assign(record, { ok: false, ms: Date.now() - start, reason, message });
    log(`❌ ${reason}：${message}`);
    page.TsLanePrepare?.resetSessions();
    // Models left open would hold gigabytes that the app itself needs.
    await task({ id: 'laneHostCloseFail', kind: 'closeSessions' }, 60).then(
      (reply) => {
        // Kept only when closing was answered. A failure to close is dropped, so that it doesn't
        // hide the reason for which the run failed.
        record.closeSessions = reply;
      },
      () => {},
    );
  }
  return record;
}

async function readChart(
  page: HostPage,
  request: LaneRequest,
  record: Record<string, unknown>,
  emit: Emit,
  log: (msg: string) => void,
): Promise<void> {
  const { ort, TsLanePrepare } = page;
  // Both checks come before any native call, so a page that isn't ready fails without a picture
  // being decoded.
  if (!ort?.__tsShim) throw new NativeError('shim_missing', 'ort-shim 未加载');
  if (!TsLanePrepare?.run) throw new NativeError('lane_driver_missing', 'lane-driver 未加载');
  // A model takes its threads when it is opened.
  if (typeof request.threads === 'number' && request.threads > 0) ort.__tsThreads = request.threads;
  if (request.digest === false) ort.__tsDigest = false;

  const prepareOnly = request.prepareOnly === true;
  const heard = installHandlers(page, prepareOnly, emit);
  // Read after the request's settings are applied, so the record shows what this run uses.
  const [threads, digest] = [threadsOf(ort), ort.__tsDigest !== false];
  // The handlers are installed by now, so Read, Det and Vision are listed even if M0 lacks their
  // methods; Lines and Color appear only if the page brought its own.
  const bridgesPresent = Object.keys(page.messageHandlers ?? {}).filter((name) =>
    /^TsLane(Read|Det|Vision|Lines|Color)$/.test(name),
  );
  Object.assign(record, { bridgesPresent, threads, digest, shimInfo: ort.__shimInfo() });
  const handlers = JSON.stringify(Object.keys(page.messageHandlers ?? {}));
  log(`承载页就位：桥壳 ${handlers}｜threads=${threads}｜digest=${digest}`);

  // The phone's side adds up what its models take.
  await task({ id: 'laneHostStatsReset', kind: 'shimStats', reset: true }, 30).catch((error) =>
    log(`⚠ 清零垫片耗时账失败（不影响本趟）：${error.message}`),
  );
  const raster = await writeRaster(String(request.uri), record, log);
  const start = performance.now();
  await TsLanePrepare.run({
    ...raster,
    scale: 1,
    prepareOnly,
    optimizePpRequests: prepareOnly,
    readAllOpposingRails: Boolean(request.readAllOpposingRails),
    jsChipCrops: Boolean(request.jsChipCrops),
  });
  // Covers the lane alone, without decoding, and stays unset if the lane throws.
  record.runMs = performance.now() - start;
  // The answer comes through the TsLanePrepared handler and not from run(), so it must have been
  // posted by the time run() resolves.
  takeAnswer(heard, record, log);
}

interface Raster extends NativeReply {
  w: number;
  h: number;
  bytes: number;
  path: string;
  sourceWidth: number;
  sourceHeight: number;
}

/** Has the phone's side decode the picture into a file that the lane reads. */
async function writeRaster(uri: string, record: Record<string, unknown>, log: (msg: string) => void) {
  const reply = (await call('writeRgba', uri, 180_000)) as Raster | null;
  // A reply can be null, since the JSON text "null" parses. The phone's own reason is kept behind
  // a prefix: 'unreadable' becomes 'writeRgba:unreadable'.
  if (!reply?.ok) {
    throw new NativeError(`writeRgba:${reply?.reason || 'unknown'}`, reply?.message || 'RGBA 落盘失败');
  }
  const { w, h, bytes, path, sourceWidth, sourceHeight } = reply;
  // Four bytes a pixel: a picture of 2×1 has 8. A mismatch is recorded and logged, and the run
  // goes on.
  const lengthMatches = bytes === w * h * 4;
  Object.assign(record, { rgba: reply, lengthMatches });
  const times = `解码 ${Math.round(Number(reply.decodeMs))}ms + 写盘 ${Math.round(Number(reply.writeMs))}ms`;
  log(
    `工作图 ${w}×${h} = ${bytes} B（${reply.byteOrder}） ${times} sha256₁₂=${reply.sha256Prefix12}｜字节数==w×h×4？${lengthMatches}`,
  );
  // True if either side differs, as when a source of 4×2 was decoded to 2×1.
  const analysisResized = sourceWidth !== w || sourceHeight !== h;
  if (analysisResized) log(`大图分析 ${sourceWidth}×${sourceHeight} → ${w}×${h}`);
  return { url: path, w, h, analysisResized };
}

function takeAnswer(
  { answer, stages }: Heard,
  record: Record<string, unknown>,
  log: (msg: string) => void,
): void {
  if (!answer) throw new NativeError('no_prepared', '车道跑完了却没有交回 TsLanePrepared');
  const { prepare, prepareMs, pipelineMs, stageMs = null, nativeBoxReads = null } = answer;
  // Stored before the answer is judged, so a failed run keeps its timings and stages too.
  Object.assign(record, { stageMs, prepareMs, pipelineMs, nativeBoxReads, stages });
  if (answer.ok !== true) {
    throw new NativeError('lane_prepare_failed', answer.message || 'lane 报 ok:false 但未给 message');
  }
  if (!prepare) throw new NativeError('no_prepare_payload', 'lanePrepared.ok=true 但没有 prepare 字段');
  record.prepare = prepare;
  const { cols, rows, route, laneVer, legend } = prepare;
  // Read through a cast and counted as 0 when absent; they serve only the log line.
  const { filled = 0, unreadN = 0 } = prepare as { filled?: number; unreadN?: number };
  const keys = Object.keys(legend).length;
  log(
    `lane 完成：${cols}×${rows} 填充 ${filled} 格，未识别 ${unreadN}，图例 ${keys} 键，route=${route} laneVer=${laneVer}`,
  );
}

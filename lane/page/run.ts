import type { PhoneEngine } from '../phone/engine.ts';
import type { PhoneSessions } from '../phone/options.ts';
import type { LaneLog } from './log.ts';
import { handlerOf, type LanePage, type LanePrepare, messageOf, type RunOptions } from './page.ts';
import { createNativeReaders } from './readers.ts';

/** The engine with its models, as long as they are loaded. */
export interface Bundle {
  engine: PhoneEngine;
  sessions: PhoneSessions;
}

interface Surroundings {
  log: LaneLog;
  ensureBundle(): Promise<Bundle>;
  resetSessions(): void;
  /** The bytes at an address of the page. */
  fetchBytes(address: string): Promise<Uint8Array>;
}

/** Milliseconds by stage, told to the native side as they go by. */
function createStages(page: LanePage) {
  const stageMs: Record<string, number> = {};
  let last = performance.now();
  const post = (label: string): void => {
    const [stage] = label.split(' ');
    const now = performance.now();
    stageMs[stage] = (stageMs[stage] ?? 0) + Math.round(now - last);
    last = now;
    try {
      handlerOf(page, 'TsLaneStage')?.post({ stage });
    } catch {
      // Nobody has to listen.
    }
  };
  return { stageMs, post };
}

/** What the native side calls: one chart at a time, and one answer for each. */
export function createLane(
  page: LanePage,
  { log, ensureBundle, resetSessions, fetchBytes }: Surroundings,
): LanePrepare {
  const readers = createNativeReaders(page);
  let isActive = false;

  async function read(options: RunOptions, { stageMs, post }: ReturnType<typeof createStages>) {
    const start = performance.now();
    post('prep');
    const { engine, sessions } = await ensureBundle();
    const [w, h] = [options.w | 0, options.h | 0];
    const rgb = withoutAlpha(await fetchBytes(options.url), w, h);
    post('pixels');
    const prepare = await engine.recognizeVozazo(null, {
      prepareOnly: options.prepareOnly !== false,
      analysisResized: options.analysisResized === true,
      optimizePpRequests: options.optimizePpRequests === true,
      readAllOpposingRails: options.readAllOpposingRails === true,
      jsChipCrops: options.jsChipCrops === true,
      sessions,
      rgb,
      w,
      h,
      ...(options.scale !== undefined && { scale: options.scale }),
      ...readers.startRun(),
      onStage: post,
    });
    if (!prepare) throw new Error('recognizeVozazo 返回空结果');
    post('done');
    const { calls, cells, ms } = readers.boxReads;
    return {
      ok: true,
      prepare,
      prepareMs: performance.now() - start,
      pipelineMs: prepare.ms,
      stageMs,
      nativeBoxReads: { calls, cells, ms: Math.round(ms) },
    };
  }

  return {
    async run(options) {
      if (isActive) return postAnswer(page, { ok: false, message: '本机车道正忙' });
      isActive = true;
      log.clear();
      const stages = createStages(page);
      const answer = await read(options, stages).catch((error) => ({
        ok: false,
        message: messageOf(error) + log.tail(stages.stageMs),
      }));
      postAnswer(page, answer);
      isActive = false;
    },
    resetSessions,
  };
}

function withoutAlpha(rgba: Uint8Array, w: number, h: number): Uint8Array {
  if (rgba.length !== w * h * 4) throw new Error(`工作图像素长度不符: ${rgba.length} != ${w}x${h}x4`);
  const rgb = new Uint8Array(w * h * 3);
  for (let from = 0, to = 0; from < rgba.length; from += 4) {
    rgb[to++] = rgba[from];
    rgb[to++] = rgba[from + 1];
    rgb[to++] = rgba[from + 2];
  }
  return rgb;
}

function postAnswer(page: LanePage, answer: object): void {
  const handler = handlerOf(page, 'TsLanePrepared');
  try {
    if (handler) handler.post(answer);
    else console.error('[TsLane] TsLanePrepared 桥不可用', JSON.stringify(answer).slice(0, 500));
  } catch (error) {
    console.error('[TsLane] TsLanePrepared', messageOf(error));
  }
}

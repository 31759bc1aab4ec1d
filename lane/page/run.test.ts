import { expect, test, vi } from 'vitest';
import type { LaneOptions } from '../phone/options.ts';
import type { LaneAnswer } from '../phone/result.ts';
import { createLaneLog } from './log.ts';
import { installTextHandlers, type LanePage } from './page.ts';
import { createLane } from './run.ts';

type Recognise = (options: LaneOptions, log: (line: string) => void) => Promise<object | null>;

/** A page whose engine does as told with a picture of two pixels, and what its native side hears. */
function laneWith(recognise: Recognise, handlers: LanePage['messageHandlers'] = {}, bytes = 8) {
  const heard: { stages: string[]; answers: Record<string, unknown>[] } = { stages: [], answers: [] };
  const page: LanePage = {
    messageHandlers: {
      TsLaneStage: { post: (record) => void heard.stages.push((record as { stage: string }).stage) },
      TsLanePrepared: { post: (answer) => void heard.answers.push(answer as Record<string, unknown>) },
      ...handlers,
    },
  };
  const log = createLaneLog();
  const engine = {
    recognizeVozazo: (_file: unknown, options: LaneOptions = {}) =>
      recognise(options, log.write) as Promise<LaneAnswer | null>,
  };
  const lane = createLane(page, {
    log,
    fetchBytes: async () => Uint8Array.from({ length: bytes }, (_, i) => i),
    ensureBundle: async () => ({ engine, sessions: {} as never }),
    resetSessions: () => {},
  });
  const run = () => lane.run({ url: 'working-picture', w: 2, h: 1 });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  return { page, heard, run };
}

test('a run tells its stages and answers once; another one meanwhile is refused', async () => {
  const { heard, run } = laneWith(async ({ rgb, prepareOnly, onStage, nativeReadBoxes }) => {
    onStage?.('locate');
    onStage?.('cellCache hit=1 miss=2');
    return { ms: 7, seen: [...(rgb ?? [])], prepareOnly, reads: nativeReadBoxes !== undefined };
  });
  await Promise.all([run(), run()]);
  expect(heard.stages).toEqual(['prep', 'pixels', 'locate', 'cellCache', 'done']);
  expect(heard.answers[0]).toEqual({ ok: false, message: '本机车道正忙' });
  expect(heard.answers[1]).toMatchObject({
    ok: true,
    pipelineMs: 7,
    prepare: { seen: [0, 1, 2, 4, 5, 6], prepareOnly: true, reads: false },
  });
  expect(heard.answers).toHaveLength(2);
});

test('a failure says where the run had come to, and the next run works', async () => {
  const { heard, run } = laneWith(async (_, log) => {
    log('[VOZAZO] null@locate');
    log('[PP_PROFILE] locate 12ms');
    return null;
  });
  await run();
  await run();
  expect(heard.answers).toHaveLength(2);
  expect(heard.answers[1].message).toMatch(
    /^recognizeVozazo 返回空结果｜闸口: \[VOZAZO\] null@locate｜分段ms: \{"prep":\d+,"pixels":\d+\}$/,
  );
});

test('a working picture of another length is refused before any reading', async () => {
  const { heard, run } = laneWith(async () => ({}), {}, 7);
  await run();
  expect(heard.answers[0].message).toMatch(/^工作图像素长度不符: 7 != 2x1x4｜分段ms: \{"prep":\d+\}$/);
});

test('native readers answer by number; one that never does is not asked again in the same run', async () => {
  vi.useFakeTimers();
  const requests: { id: number }[] = [];
  const box = { x0: 1, y0: 2, x1: 3, y1: 4 };
  const reads: unknown[] = [];
  const { page, heard, run } = laneWith(
    async ({ nativeReadBoxes, nativeDet }) => {
      reads.push(await nativeReadBoxes?.([]), await nativeReadBoxes?.([box]));
      for (let i = 0; i < 2; i++)
        await nativeDet?.([0, 0, 9, 9], 736).catch((error) => reads.push(error.message));
      return { ms: 0 };
    },
    {
      TsLaneRead: {
        post: (request) => {
          requests.push(request as { id: number });
          page.__tsLaneReadResolve?.(7, { ok: true, results: 'of nobody' });
          page.__tsLaneReadResolve?.(1, { ok: true, results: [{ text: 'H7', conf: 1 }] });
          page.__tsLaneReadResolve?.(1, { ok: false });
        },
      },
      TsLaneDet: { post: () => {} },
    },
  );
  const running = run();
  await vi.runAllTimersAsync();
  await running;
  vi.useRealTimers();
  expect(requests).toEqual([{ id: 1, boxes: [[1, 2, 3, 4]], handle: '', bilinear2x: false }]);
  expect(reads).toEqual([[], [{ text: 'H7', conf: 1 }], '原生 det 失败', '原生 det 桥不可用']);
  expect(heard.answers[0].nativeBoxReads).toMatchObject({ calls: 1, cells: 1 });
});

test('a shell that takes texts gets every kind of message that it names', () => {
  const post = vi.fn();
  const page: LanePage = { TsLaneHost: { kinds: () => 'TsLanePrepared, TsLaneStage', post } };
  installTextHandlers(page);
  page.messageHandlers?.TsLaneStage?.post({ stage: 'prep' });
  expect(Object.keys(page.messageHandlers ?? {})).toEqual(['TsLanePrepared', 'TsLaneStage']);
  expect(post).toHaveBeenCalledWith('TsLaneStage', '{"stage":"prep"}');
});

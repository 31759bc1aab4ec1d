/*
 * Runs sessions against a fake bridge on window and checks both directions: the tasks and file
 * pieces that go out, and the tensors, texts or errors that come back. A test sets reply before a
 * call, and the fake lays it over a plain success with handle h. The records are module state that
 * beforeEach renews, so no test sees another's.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createSession } from './session.ts';
import { Tensor, toBase64 } from './tensor.ts';

type Task = Record<string, unknown> & { kind: string; feeds?: { bytes?: number; b64?: string }[] };

let tasks: Task[];
let pieces: { length: number; isLast: boolean }[];
let reply: Record<string, unknown>;
let deleted: string[];

/** A native side that answers every task as `reply` says. */
beforeEach(() => {
  tasks = [];
  pieces = [];
  deleted = [];
  reply = {};
  const page: Record<string, unknown> = {
    M0: {
      // The page starts with M0 alone, so the callback has to be put there before the call. The
      // answer arrives before runTask returns.
      runTask(text: string, callback: string) {
        tasks.push(JSON.parse(text));
        (page[callback] as (text: string) => void)(JSON.stringify({ ok: true, handle: 'h', ...reply }));
      },
      shimWriteChunk(_file: string, _index: number, base64: string, isLast: boolean) {
        pieces.push({ length: atob(base64).length, isLast });
        return '{"ok":true}';
      },
      // Gives the same 8 bytes, two floats, whatever is asked, and calls that the end.
      readFileB64: () => JSON.stringify({ ok: true, b64: toBase64(new Uint8Array(8)), eof: true }),
      shimDeleteFile: (file: string) => {
        deleted.push(file);
        return '{"ok":true}';
      },
    },
  };
  vi.stubGlobal('window', page);
});

const open = (model: unknown = 'models/rec.onnx', options = {}) => createSession({}, model, options);
const output = (more: object) => ({ outputs: [{ name: 'y', dtype: 'FLOAT', dims: [2], ...more }] });

test.each([
  ['lane/models/rec.onnx?v=2#part', ['webgl', 'wasm'], 'rec.onnx', 'cpu'],
  ['rec.onnx', [{ name: 'NNAPI' }], 'rec.onnx', 'nnapi'],
])('%s on %j is opened as %s on %s', async (address, executionProviders, model, ep) => {
  // Neither webgl nor wasm is a provider that the session knows, so the first case falls back to
  // cpu.
  await open(address, { executionProviders });
  expect(tasks).toEqual([{ kind: 'ortCreate', model, ep, threads: 4 }]);
});

test('a large batch crosses in pieces, and only its texts come back', async () => {
  const model = await open();
  const reads = Array.from({ length: 54 }, () => ({ text: 'H7', conf: 1 }));
  reply = { results: reads };
  const crops = new Tensor('float32', new Float32Array(54 * 3 * 48 * 320), [54, 3, 48, 320]);
  expect(await model.runCtcBatch?.(crops)).toEqual(reads);
  // 54 × 3 × 48 × 320 floats are 9,953,280 bytes: 50 pieces of 196,608 and a last one of 122,880.
  expect(pieces).toHaveLength(51);
  expect(pieces[50]).toEqual({ length: 122_880, isLast: true });
  // Task 0 was the opening of the model.
  expect(tasks[1]).toMatchObject({ ctcOnly: true, outB64: false, feeds: [{ bytes: 9_953_280 }] });
});

test('outputs come as text or as files, which are removed once they are read', async () => {
  const model = await open();
  const x = new Tensor('float32', [1, 2]);
  reply = output({ b64: toBase64(new Uint8Array(Float32Array.of(1.5, -2).buffer)) });
  expect([...(await model.run({ x })).y.data]).toEqual([1.5, -2]);
  reply = output({ file: 'out.f32', bytes: 8 });
  expect((await model.run({ x })).y.size).toBe(2);
  expect(deleted).toEqual(['out.f32']);
  // 12 bytes are announced but 8 come, so the read fails before it gets to the deletion.
  reply = output({ file: 'short.f32', bytes: 12 });
  await expect(model.run({ x })).rejects.toThrow(/^shim_file_mismatch/);
  expect(deleted).toEqual(['out.f32']);
});

test('what can’t cross is refused by name', async () => {
  const model = await open();
  const x = new Tensor('float32', [1]);
  // The constructor throws at once instead of rejecting, hence the function around it.
  expect(() => new Tensor('int64', [1])).toThrow(/^shim_unsupported_dtype: int64/);
  await expect(open(new Uint8Array(3))).rejects.toThrow(/^shim_need_model_name/);
  await expect(model.run({})).rejects.toThrow(/^shim_empty_feeds/);
  reply = output({ unsupportedDtype: 'INT64' });
  await expect(model.run({ x })).rejects.toThrow(/^shim_unsupported_output_dtype/);
  reply = { ok: false, reason: 'no_session', message: 'closed' };
  await expect(model.run({ x })).rejects.toThrow('shim_no_session: closed');
  // Comes last because the calls above need the bridge.
  vi.stubGlobal('window', {});
  await expect(model.run({ x })).rejects.toThrow(/^shim_bridge_missing/);
});

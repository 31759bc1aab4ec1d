/**
 * Plays a phone's native side in the hidden page that reads charts. The page's address names the phone, and whoever
 * opened the page hears its events.
 */
import '../../../m0/native.ts';
import { fromBase64, toBase64 } from '../../../m0/tensor.ts';
import { readable } from '../readable-picture.ts';

/** In full: the lane takes shorter ones for files of its page. */
const phone = `${location.origin}/api/phone/${location.pathname.split('/')[3]}`;
const page = window as unknown as Record<string, (...values: unknown[]) => void>;

async function post(operation: string, body: BodyInit): Promise<Record<string, unknown>> {
  try {
    const response = await fetch(`${phone}/${operation}`, { method: 'POST', body });
    const { error, ...reply } = await response.json();
    return error ? { ...reply, reason: 'failed', message: error } : reply;
  } catch (error) {
    return { ok: false, reason: 'offline', message: String(error) };
  }
}

const ask = (operation: string, parameter: object) => post(operation, JSON.stringify([parameter]));

const answer = (callback: string) => (reply: object) => page[callback]?.(JSON.stringify(reply));

async function writePicture(uri: string): Promise<object> {
  const picture = await readable(await (await fetch(uri)).blob());
  return { path: `${phone}/working-picture`, ...(await post('working-picture', picture)) };
}

/** Tensors that cross in pieces: those that the page has written for its next task, and whole ones for it to read. */
const written = new Map<string, Uint8Array<ArrayBuffer>[]>();
const given = new Map<string, Uint8Array>();

function writePiece(file: string, index: number, base64: string): string {
  const pieces = written.get(file) ?? [];
  pieces[index] = fromBase64(base64);
  written.set(file, pieces);
  return '{"ok":true}';
}

function readPiece(file: string, offset: number, length: number): string {
  const whole = given.get(file);
  if (!whole) return JSON.stringify({ ok: false, reason: 'no_file', message: file });
  const piece = whole.subarray(offset, offset + length);
  return JSON.stringify({ ok: true, b64: toBase64(piece), eof: offset + length >= whole.length });
}

/** Has the phone's model runtime do a task. Its text may hold large tensors, so it goes on as it came. */
async function runTask(task: string): Promise<object> {
  const files = [...written];
  written.clear();
  for (const [file, pieces] of files) await post(`tensors/${file}`, new Blob(pieces));
  const reply: { outputs?: { file?: string }[] } = await post('runTask', `[${task}]`);
  for (const { file } of reply.outputs ?? []) {
    if (file) given.set(file, new Uint8Array(await (await fetch(`${phone}/tensors/${file}`)).arrayBuffer()));
  }
  return reply;
}

/** Readers are answered by the number of their request. */
const reader = (operation: string, resolver: string) => (text: string) => {
  const request = JSON.parse(text);
  void ask(operation, request).then((reply) => page[resolver]?.(request.id, reply));
};

window.M0 = {
  runTask: (task, callback) => void runTask(task).then(answer(callback)),
  writeRgba: (uri, callback) =>
    void writePicture(uri)
      .catch((error) => ({ ok: false, reason: 'unreadable', message: String(error) }))
      .then(answer(callback)),
  laneRead: reader('laneRead', '__tsLaneReadResolve'),
  laneDet: reader('laneDet', '__tsLaneDetResolve'),
  visionOcr: reader('visionOcr', '__tsLaneVisionResolve'),
  shimWriteChunk: writePiece,
  readFileB64: readPiece,
  shimDeleteFile: (file) => JSON.stringify({ ok: given.delete(file) }),
};

Object.assign(window, {
  M0LaneHost: {
    onEvent: (event: string) => parent.postMessage({ lane: JSON.parse(event) }, location.origin),
  },
});

/**
 * Plays a phone's native side in the hidden page that reads charts. The page's address names the phone, and whoever
 * opened the page hears its events.
 */
import '../../../m0/native.ts';
import { readable } from '../chart-reader.ts';

/** In full: the lane takes shorter ones for files of its page. */
const phone = `${location.origin}/api/phone/${location.pathname.split('/')[3]}`;
const page = window as unknown as Record<string, (...values: unknown[]) => void>;

function callNow(operation: string, ...parameters: unknown[]): string {
  const request = new XMLHttpRequest();
  request.open('POST', `${phone}/${operation}`, false);
  request.send(JSON.stringify(parameters));
  return request.responseText;
}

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

/** Readers are answered by the number of their request. */
const reader = (operation: string, resolver: string) => (text: string) => {
  const request = JSON.parse(text);
  void ask(operation, request).then((reply) => page[resolver]?.(request.id, reply));
};

window.M0 = {
  runTask: (task, callback) => void ask('runTask', JSON.parse(task)).then(answer(callback)),
  writeRgba: (uri, callback) =>
    void writePicture(uri)
      .catch((error) => ({ ok: false, reason: 'unreadable', message: String(error) }))
      .then(answer(callback)),
  laneRead: reader('laneRead', '__tsLaneReadResolve'),
  laneDet: reader('laneDet', '__tsLaneDetResolve'),
  visionOcr: reader('visionOcr', '__tsLaneVisionResolve'),
  shimWriteChunk: (...values) => callNow('shimWriteChunk', ...values),
  readFileB64: (...values) => callNow('readFileB64', ...values),
  shimDeleteFile: (file) => callNow('shimDeleteFile', file),
};

Object.assign(window, {
  M0LaneHost: {
    onEvent: (event: string) => parent.postMessage({ lane: JSON.parse(event) }, location.origin),
  },
});

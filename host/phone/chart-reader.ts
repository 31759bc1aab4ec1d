import { type OwnReading, readOnPhone } from './lane/read-on-phone.ts';
import { readable } from './readable-picture.ts';

let latest: AbortController | undefined;

/** Ends the reading that goes on, as nobody waits for it any more. */
export const stopReading = (): void => latest?.abort();

/** A phone reads one chart at a time: the next one ends the last. */
function startRequest(): AbortSignal {
  stopReading();
  latest = new AbortController();
  return latest.signal;
}

/** Reads a chart on the phone itself, or in the cloud when the phone can't or isn't sure. Never rejects. */
export async function readChartHere(
  phone: string,
  uri: string,
  onProgress: (event: object) => void,
): Promise<object> {
  const gone = startRequest();
  let own: OwnReading | null = null;
  try {
    own = await readOnPhone(phone, uri, onProgress, gone);
    if (!own.lowConfidence) return own;
  } catch (error) {
    if (gone.aborted) return { ok: false, reason: '已开始识别另一张图纸' };
    console.warn('[recognise]', error);
  }
  onProgress({ stage: 'fallback' });
  const answer = await readChart(uri, onProgress);
  return own && !('ok' in answer && answer.ok) ? own : answer;
}

/**
 * Sends a picture to the recognition engine, with the lattice that a person has fitted to it if there is one, and hears
 * how far it is. Never rejects: every request has one answer.
 */
export async function readChart(
  uri: string,
  onProgress: (event: object) => void,
  lattice?: string,
): Promise<object> {
  const signal = startRequest();
  try {
    const picture = await readable(await (await fetch(uri)).blob());
    const given = lattice ? `&lattice=${encodeURIComponent(lattice)}` : '';
    const reply = await fetch(`/api/recognise?progress${given}`, {
      method: 'POST',
      body: picture,
      signal,
    });
    let answer: object | undefined;
    for await (const line of linesOf(reply)) {
      const report = JSON.parse(line);
      if (report.progress) onProgress(report.progress);
      answer = report.answer ?? answer;
    }
    return answer ?? { ok: false, reason: '识别服务没有回答' };
  } catch (error) {
    console.warn('[recognise]', error);
    return { ok: false, reason: '识别服务连接失败' };
  }
}

/** Reads only the legend in a box that a person drew; both texts are JSON. Never rejects. */
export async function readLegend(uri: string, lattice: string, box: string): Promise<object> {
  try {
    const picture = await readable(await (await fetch(uri)).blob());
    const wish = new URLSearchParams({ lattice, box });
    const reply = await fetch(`/api/recognise-legend?${wish}`, { method: 'POST', body: picture });
    return await reply.json();
  } catch (error) {
    console.warn('[recognise]', error);
    return { ok: false, reason: '识别服务连接失败' };
  }
}

async function* linesOf(reply: Response): AsyncGenerator<string> {
  const reader = reply.body?.pipeThrough(new TextDecoderStream()).getReader();
  let rest = '';
  for (let chunk = await reader?.read(); chunk && !chunk.done; chunk = await reader?.read()) {
    const lines = (rest + chunk.value).split('\n');
    rest = lines.pop() ?? '';
    yield* lines;
  }
  if (rest) yield rest;
}

/** What the hidden page tells its native side. */
interface LaneEvent {
  kind: 'log' | 'stage' | 'bridgeMissing' | 'result';
  payload: { stage?: string; msg?: string };
}

type HiddenWindow = Window & { __laneHostRun?: (payload: string) => void };

const LOADED = 'lane-host 已加载';
/** Only a page that can't be loaded takes longer. */
const LOADING_MS = 30_000;

/** Has a hidden page read one chart, and answers what it says. Rejects when the page doesn't come up, or on `gone`. */
export async function runHiddenPage<Result>(
  phone: string,
  request: object,
  onStage: (stage: string) => void,
  gone: AbortSignal,
): Promise<Result> {
  const frame = document.createElement('iframe');
  frame.hidden = true;
  frame.src = `/api/phone/${phone}/pages/m0/lane-host.html`;
  const over = new AbortController();
  try {
    return await new Promise((resolve, reject) => {
      gone.throwIfAborted();
      gone.addEventListener('abort', () => reject(gone.reason), over);
      const late = setTimeout(() => reject(new Error('本机识别页没有启动')), LOADING_MS);
      const hear = ({ source, data }: MessageEvent) => {
        if (source !== frame.contentWindow || !data?.lane) return;
        const { kind, payload } = data.lane as LaneEvent;
        if (kind === 'stage' && payload.stage) onStage(payload.stage);
        if (kind === 'result') resolve(payload as Result);
        if (kind !== 'log' || payload.msg !== LOADED) return;
        clearTimeout(late);
        (frame.contentWindow as HiddenWindow).__laneHostRun?.(JSON.stringify(request));
      };
      window.addEventListener('message', hear, over);
      document.body.append(frame);
    });
  } finally {
    over.abort();
    frame.remove();
    // A page that was closed while it read has left its models open.
    if (gone.aborted) void closeModels(phone);
  }
}

const closeModels = (phone: string) =>
  fetch(`/api/phone/${phone}/runTask`, { method: 'POST', body: '[{"kind":"closeSessions"}]' }).catch(
    () => {},
  );

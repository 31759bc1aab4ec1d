/** What the hidden page tells its native side. */
interface LaneEvent {
  kind: 'log' | 'stage' | 'bridgeMissing' | 'result';
  payload: { id?: unknown; stage?: string; msg?: string };
}

type HiddenWindow = Window & { __laneHostRun?: (payload: string) => void };

const LOADED = 'lane-host 已加载';

let requests = 0;

/**
 * Opens the hidden page that reads charts on a phone, hands it one request and answers its result. A page that never
 * comes up, or is closed meanwhile, has no answer: `gone` ends the wait.
 */
export async function runHiddenPage(
  phone: string,
  request: object,
  onStage: (stage: string) => void,
  gone?: AbortSignal,
): Promise<object> {
  const frame = document.createElement('iframe');
  frame.hidden = true;
  frame.src = `/api/phone/${phone}/pages/m0/lane-host.html`;
  const id = ++requests;
  try {
    return await new Promise((resolve, reject) => {
      const hear = ({ source, data }: MessageEvent) => {
        if (source !== frame.contentWindow || !data?.lane) return;
        const { kind, payload } = data.lane as LaneEvent;
        if (kind === 'log' && payload.msg === LOADED) {
          (frame.contentWindow as HiddenWindow).__laneHostRun?.(JSON.stringify({ ...request, id }));
        }
        if (kind === 'stage' && payload.stage) onStage(payload.stage);
        if (kind === 'result') resolve(payload);
      };
      window.addEventListener('message', hear);
      gone?.addEventListener('abort', () => reject(gone.reason));
      document.body.append(frame);
    });
  } finally {
    frame.remove();
  }
}

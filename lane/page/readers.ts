import type { OcrRead } from '../core/sessions.ts';
import type { ColourRead, MeasuredLines, PhoneReaders } from '../phone/options.ts';
import type { Region } from '../text/detect.ts';
import { handlerOf, type LanePage, messageOf, type ReaderKind } from './page.ts';

/** Longer than a phone works on any request: then no answer will come. */
const NO_ANSWER_MS = 200_000;
const VISION_SCALE = 3;

type Reply = { ok: true; [field: string]: unknown };

/** One kind of request to the phone's native side, which answers each by its number. */
function createRequests(page: LanePage, kind: ReaderKind, name: string) {
  const waiting = new Map<number, (payload: unknown) => void>();
  let requests = 0;
  let isSilent = false;
  page[`__tsLane${kind}Resolve`] = (id, payload) => waiting.get(id)?.(payload);

  return {
    isOffered: () => handlerOf(page, `TsLane${kind}`) !== undefined,
    /** Whoever left one request unanswered is asked again in the next run only, or the waits would add up. */
    startRun() {
      isSilent = false;
    },
    ask(payload: object): Promise<Reply> {
      const handler = handlerOf(page, `TsLane${kind}`);
      if (!handler || isSilent) return Promise.reject(new Error(`${name}桥不可用`));
      const id = ++requests;
      return new Promise((resolve, reject) => {
        const settle = (answer: unknown) => {
          clearTimeout(timer);
          waiting.delete(id);
          const { ok, message } = (answer ?? {}) as { ok?: unknown; message?: string };
          if (ok === true) resolve(answer as Reply);
          else reject(new Error(message || `${name}失败`));
        };
        const timer = setTimeout(() => {
          isSilent = true;
          settle(null);
        }, NO_ANSWER_MS);
        waiting.set(id, settle);
        try {
          handler.post({ id, ...payload });
        } catch (error) {
          settle({ message: messageOf(error) });
        }
      });
    },
  };
}

/** The phone's native readers, and how much its reader of boxes has done since the page was opened. */
export function createNativeReaders(page: LanePage) {
  const boxes = createRequests(page, 'Read', '原生读格');
  const detector = createRequests(page, 'Det', '原生 det ');
  const vision = createRequests(page, 'Vision', '原生 vision ');
  const lines = createRequests(page, 'Lines', '原生 lines ');
  const colours = createRequests(page, 'Color', '原生 color ');
  const boxReads = { calls: 0, cells: 0, ms: 0 };

  const readers: Required<PhoneReaders> = {
    async nativeReadBoxes(wanted, handle = '', bilinear2x = false, batchSize, textWidth, scales) {
      if (!wanted.length) return [];
      const start = performance.now();
      const { results } = await boxes.ask({
        boxes: wanted.map(({ x0, y0, x1, y1 }) => [x0, y0, x1, y1]),
        handle,
        bilinear2x,
        ...(batchSize !== undefined && { batchSize }),
        ...(textWidth !== undefined && { textWidth }),
        ...(scales && { scales }),
      });
      boxReads.calls++;
      boxReads.cells += wanted.length;
      boxReads.ms += performance.now() - start;
      return results as OcrRead[];
    },
    async nativeDet(box, T) {
      return ((await detector.ask({ box, T })).boxes ?? []) as Region[];
    },
    async nativeVision(box, scale) {
      const { tokens } = await vision.ask({ box, scale: scale || VISION_SCALE });
      return (tokens ?? []) as [number, number, number, number, string, number][];
    },
    nativeLines: async (axis) => (await lines.ask({ axis })) as unknown as MeasuredLines,
    nativeColor: async ({ cols, rows, originX, originY, pitchX, pitchY }, palette) =>
      (await colours.ask({
        geometry: { cols, rows, originX, originY, pitchX, pitchY },
        palette,
      })) as unknown as ColourRead,
  };

  return {
    boxReads,
    /** The readers that the phone offers at this moment. */
    startRun(): PhoneReaders {
      const all = {
        nativeReadBoxes: boxes,
        nativeDet: detector,
        nativeVision: vision,
        nativeLines: lines,
        nativeColor: colours,
      };
      for (const requests of Object.values(all)) requests.startRun();
      return Object.fromEntries(
        Object.entries(readers).filter(([name]) => all[name as keyof typeof all].isOffered()),
      );
    },
  };
}
